/** Trimmed; "" for null and undefined. */
export const textOf = (value: unknown): string => String(value ?? '').trim()
