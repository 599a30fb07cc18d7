import { digitsOf } from '@/core/text/digits'

/**
 * "1a2,34" → "1,234"; keeps a leading minus if `signed`. Decimals do not count but stay visible until the field is
 * left, so that 1.5 does not become 15.
 */
export function groupDigits(text: string, signed = false): string {
  const point = text.indexOf('.')
  if (point >= 0) {
    return groupDigits(text.slice(0, point), signed) + '.' + digitsOf(text.slice(point))
  }
  const digits = digitsOf(text).replace(/^0+(?=\d)/, '')
  const sign = signed && text.trim().startsWith('-') ? '-' : ''
  return sign + digits.replace(/\B(?=(\d{3})+$)/g, ',')
}

/** Null if empty. `exact`: with decimals. */
export function numberOf(text: string, exact = false): number | null {
  const plain = text.replaceAll(',', '').replace(exact ? /\.$/ : /\..*/, '')
  return plain === '' || plain === '-' ? null : Number(plain)
}

/** Caret position that keeps the number of digits to its right. */
export function caretAfter(digitsRight: number, text: string): number {
  let at = text.length
  for (let left = digitsRight; left > 0 && at > 0; at--) if (/\d/.test(text[at - 1])) left--
  return at
}
