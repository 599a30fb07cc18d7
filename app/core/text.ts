/** A value as trimmed text; nothing is the empty text. */
export const textOf = (value: unknown): string => String(value ?? '').trim()
