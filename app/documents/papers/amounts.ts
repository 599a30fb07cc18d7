import { decimalOf } from '@bridge/imports/numbers'

const DIGITS = ['', '일', '이', '삼', '사', '오', '육', '칠', '팔', '구']
const PLACES = ['천', '백', '십', '']
const GROUPS = ['', '만', '억', '조']

/** 1234000 → "일백이십삼만사천원정". Negative amounts start with a minus. "?" for NaN. */
export function numberToKorean(amount: number): string {
  if (Number.isNaN(amount)) return '?'
  const words = GROUPS.map((unit, group) => {
    const digits = String(Math.floor(Math.abs(amount) / 10_000 ** group) % 10_000).padStart(4, '0')
    const text = [...digits].map((digit, at) => (digit === '0' ? '' : DIGITS[+digit] + PLACES[at])).join('')
    return text && text + unit
  })
  return (amount < 0 ? '-' : '') + (words.reverse().join('') || '영') + '원정'
}

/**
 * The only number of an editable cell: "월 120,000(VAT 포함)" → 120000, "2박스" → 2. NaN for several, for "5만", and for the
 * "?" of an unknown amount; 0 for other text.
 */
export function numberOfCell(text: string): number {
  const whole = decimalOf(text)
  if (whole !== null) return whole
  const [number, ...others] = text.match(/((?<!\S)[-−△▲])?\d[\d.,]*\s*[십백천만억조]?|\?/g) ?? ['0']
  return others.length ? NaN : (decimalOf(number.replace(/[.,]$/, '')) ?? NaN)
}

/** "1,200"; "?" for NaN. */
export const grouped = (amount: number): string =>
  Number.isNaN(amount) ? '?' : amount.toLocaleString('ko-KR')
