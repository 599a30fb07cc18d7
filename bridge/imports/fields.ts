import { dayOfText } from './day'
import { amountOf, isCut, personNumber, phoneNumber } from './numbers'

/** A column of a workbook. */
export interface Field<Value = unknown> {
  /** The template's header, then other names of the column. */
  headers: readonly string[]
  /** What a cell means: "" nothing, undefined if it cannot be read. */
  read(text: string): Value | '' | undefined
  /** Why it cannot be read; the header stands before it. */
  fault: string
}

const kind =
  <Value>(read: Field<Value>['read'], fault = '') =>
  (...headers: string[]): Field<Value> => ({ headers, read, fault })

const CUT = '값의 뒷자리가 사라졌습니다. 셀 서식을 텍스트로 바꾼 뒤 다시 입력해주세요.'
const notCut = (read: (text: string) => string) => (text: string) =>
  text === '0' ? '' : isCut(text) ? undefined : read(text)

export const text = kind((written) => written)
export const phone = kind(notCut(phoneNumber), CUT)
export const person = kind(notCut(personNumber), CUT)
/** A barcode or an item code. Without its last digits it names nothing. */
export const code = kind((written) => (written === '0' || isCut(written) ? '' : written))
export const amount = kind((written) => {
  const number = amountOf(written)
  return Number.isNaN(number) ? undefined : number
}, '값이 숫자가 아닙니다.')
/** Pieces of goods, also of several: "2", "1,3"; see `piecesOf`. */
export const pieces = kind(
  (written) => ([[written], written.split(',')].some((list) => list.every(amountOf)) ? written : undefined),
  '값이 숫자가 아닙니다.',
)
/** "YYYY-MM-DD" */
export const day = kind((written) => dayOfText(written) ?? undefined, '의 날짜 형식이 올바르지 않습니다.')

/** One of several words, by each spelling: `{ 대여: '대여', 렌탈: '대여' }`. */
export const choice = (words: Readonly<Record<string, string>>, ...headers: string[]) =>
  kind(
    (written) => words[written.replace(/\s/g, '').toUpperCase()],
    `값은 ${[...new Set(Object.values(words))].join(', ')} 중 하나여야 합니다.`,
  )(...headers)

/** Cells that say that there is nothing. */
export const isBlank = (written: string): boolean => /^(-+|\.|없음|#?n\/a)?$/i.test(written)

/** How many pieces there are of each of `count` goods: "1,003개" of one is 1003, "1,3" of two are 1 and 3. */
export function piecesOf(written: string, count: number): number[] {
  const list = written.split(',').map(amountOf)
  return count > 1 && list.length === count ? list : [amountOf(written)]
}
