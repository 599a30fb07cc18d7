const DIGITS = ['', '일', '이', '삼', '사', '오', '육', '칠', '팔', '구']
const PLACES = ['천', '백', '십', '']
const GROUPS = ['', '만', '억', '조']

/** An amount of won in words, as papers have it: 1,234,000 is 일백이십삼만사천원정. Money given back has a minus. */
export function numberToKorean(amount: number): string {
  const words = GROUPS.map((unit, group) => {
    const digits = String(Math.floor(Math.abs(amount) / 10_000 ** group) % 10_000).padStart(4, '0')
    const text = [...digits].map((digit, at) => (digit === '0' ? '' : DIGITS[+digit] + PLACES[at])).join('')
    return text && text + unit
  })
  return (amount < 0 ? '-' : '') + (words.reverse().join('') || '영') + '원정'
}

/** What was typed into a cell; nothing that can be read is 0. */
export const parseAmount = (text: string): number => Number.parseFloat(text.replace(/[^\d.-]/g, '')) || 0

export const grouped = (amount: number): string => amount.toLocaleString('ko-KR')
