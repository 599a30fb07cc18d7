import { decimalOf } from '@bridge/imports/numbers'

/** "0012,34" → "1,234" while digits are typed. Other text stays: "5만", "432,000원", "1.5". */
export const groupDigits = (text: string): string =>
  /^[\d,]+$/.test(text)
    ? text
        .replaceAll(',', '')
        .replace(/^0+(?=\d)/, '')
        .replace(/\B(?=(\d{3})+$)/g, ',')
    : text

/** "432,000원" → 432000; null if empty, NaN for a text such as "5만". */
export const numberOf = (text: string): number | null =>
  text.trim() ? (decimalOf(groupDigits(text.trim())) ?? NaN) : null

/** Caret position that keeps the number of characters to its right, without separators. */
export function caretAfter(charactersRight: number, text: string): number {
  let at = text.length
  for (let left = charactersRight; left > 0 && at > 0; at--) if (/[^-,]/.test(text[at - 1])) left--
  return at
}
