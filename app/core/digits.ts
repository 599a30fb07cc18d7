/** The digits of a number as people write it: "02-123-4567", "432,000원". */
export const digitsOf = (text: unknown): string => String(text ?? '').replace(/\D/g, '')
