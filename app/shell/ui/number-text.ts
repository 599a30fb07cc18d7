import { digitsOf } from '@/core/digits'

/** Amounts as they are typed: whole numbers with thousands separators, and the caret where it was. */

/**
 * "1a2,34" gives "1,234"; a leading minus stays where it is allowed. Behind a point nothing counts, but it stays in sight
 * until the field is left: 1.5 must not become 15.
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

/** The number of a text; null when nothing has been typed. */
export function numberOf(text: string): number | null {
  const plain = text.replaceAll(',', '').replace(/\..*/, '')
  return plain === '' || plain === '-' ? null : Number(plain)
}

/** Where the caret belongs in the new text, so that as many digits stand to its right as before. */
export function caretAfter(digitsRight: number, text: string): number {
  let at = text.length
  for (let left = digitsRight; left > 0 && at > 0; at--) if (/\d/.test(text[at - 1])) left--
  return at
}
