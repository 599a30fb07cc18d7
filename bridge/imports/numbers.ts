/** Parses telephone numbers, resident numbers and amounts as people write them. */

/** "02-123-4567" → "021234567", "432,000원" → "432000" */
export const digitsOf = (text: unknown): string => String(text ?? '').replace(/\D/g, '')

/** "8.80123E+12": a long number whose last digits the spreadsheet program has dropped. */
export const isCut = (text: string): boolean => /^\d(\.\d+)?e\+\d+$/i.test(text)

/**
 * "(02) 123-4567" → "021234567", "1012345678" → "01012345678", "+82 10-1234-5678" → "01012345678". Other texts stay
 * unchanged, such as "1588-1234", which has lost no zero.
 */
export function phoneNumber(text: string): string {
  if (!/^[\d\s().+-]+$/.test(text)) return text
  const digits = digitsOf(text).replace(/^(00)?82(?=0?[1-9]\d{7,})/, '')
  const number = digits.startsWith('0') ? digits : `0${digits}`
  return /^0(2\d{7,8}|[13-8]\d{8,9}|50\d{9})$/.test(number) ? number : text
}

/** "010-1234-5678 / 031-123-4567", "010-1234-5678 031-123-4567" → both numbers. */
export const phoneNumbers = (text: unknown): string[] =>
  String(text ?? '')
    .split(/[/,;·\n]|(?<=-\d{4})\s+(?=0\d+-)/)
    .map((part) => phoneNumber(part.trim()))
    .filter(Boolean)

const RESIDENT = /^\d\d(0[1-9]|1[0-2])(0[1-9]|[12]\d|3[01])\d{7}$/

/**
 * Restores the zeros that a resident number loses as a number: "503023123456" → "0503023123456". With ten digits left, it
 * belongs to somebody born from January to September 2000.
 */
export function personNumber(text: string): string {
  const restored = /^[1-9](\d{10,11}|\d\d[3478]\d{6})$/.test(text) ? text.padStart(13, '0') : ''
  return RESIDENT.test(restored) ? restored : text
}

/** The 13 digits of a resident number; "" for a masked one, also for one that ends in zeros. */
export function residentNumber(text: unknown): string {
  const digits = personNumber(String(text ?? '').replace(/[\s-]/g, ''))
  return RESIDENT.test(digits) && !digits.endsWith('000000') ? digits : ''
}

/** "L0011112222-101" → "0011112222"; "" for a resident number that has lost its zeros. */
export const careNumber = (text: unknown): string =>
  /^(?:L-?(\d{10})(?:-?\d{3})?|(\d{10})(?:-\d{3})?)$/i
    .exec(personNumber(String(text ?? '').replace(/\s/g, '')))
    ?.slice(1)
    .find(Boolean) ?? ''

/** "1.5개" → 1.5, "(12,000)" and "△12,000원" → -12000; null for a text that is no number. */
export function decimalOf(text: unknown): number | null {
  // Korean keyboards also type full-width characters: "￦１２,０００".
  const halfWidth = String(text ?? '').normalize('NFKC')
  const plain = halfWidth.replace(/[\s₩\\]|,(?=\d{3}(?!\d))|(원정?|개|일)$/g, '')
  const [, inBrackets] = /^\((.+)\)$/.exec(plain) ?? []
  const signed = inBrackets ? `-${inBrackets}` : plain.replace(/^[△▲−]/, '-')
  return /^-?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(signed) ? Number(signed) + 0 : null
}

/** "108,000원" → 108000, 107999.9999 → 108000, "-500" → -500; null for a text that is no amount. */
export function amountOf(text: unknown): number | null {
  const amount = decimalOf(text)
  return amount === null ? null : Math.round(amount) + 0
}

/** The amount of a text, or the whole number at its start; 0 without one. */
export const wonOf = (text: string): number =>
  amountOf(text) ?? (Number.parseInt(text.replaceAll(',', ''), 10) || 0)
