/** "02-123-4567" → "021234567", "432,000원" → "432000" */
export const digitsOf = (text: unknown): string => String(text ?? '').replace(/\D/g, '')
