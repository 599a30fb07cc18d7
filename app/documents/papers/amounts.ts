import { decimalOf } from '@bridge/imports/numbers'

const DIGITS = ['', '일', '이', '삼', '사', '오', '육', '칠', '팔', '구']
const PLACES = ['천', '백', '십', '']
const GROUPS = ['', '만', '억', '조']

/** 1234000 → "일백이십삼만사천원정". Negative amounts start with a minus. */
export function numberToKorean(amount: number): string {
  const words = GROUPS.map((unit, group) => {
    const digits = String(Math.floor(Math.abs(amount) / 10_000 ** group) % 10_000).padStart(4, '0')
    const text = [...digits].map((digit, at) => (digit === '0' ? '' : DIGITS[+digit] + PLACES[at])).join('')
    return text && text + unit
  })
  return (amount < 0 ? '-' : '') + (words.reverse().join('') || '영') + '원정'
}

/** The number of an editable cell, in any unit: "2박스" → 2. Returns 0 for other text. */
export const numberOfCell = (text: string): number => decimalOf(text.replace(/(?<=\d)[^\d)]+$/, '')) ?? 0

export const grouped = (amount: number): string => amount.toLocaleString('ko-KR')
