import { dayOfText } from './day'
import { amountOf, isCut, personNumber, phoneNumber, wonOf } from './numbers'

/** A field of a record, and the columns that can hold it. */
export interface Field<Value = unknown> {
  /** The template's header, then synonyms. */
  headers: readonly string[]
  /** The value of a cell; "" for none, undefined if unreadable. */
  read(text: string): Value | '' | undefined
  /** Error text for an unreadable cell. The header precedes it. */
  fault: string
  /** Rows that share its merged cell are refused. */
  isOwn?: boolean
  /** A column of other programs, which the template lacks. */
  isExtra?: boolean
}

const kind =
  <Value>(read: Field<Value>['read'], fault = '') =>
  (...headers: string[]): Field<Value> => ({ headers, read, fault })

export const own = <Value>(field: Field<Value>): Field<Value> => ({ ...field, isOwn: true })
export const extra = <Value>(field: Field<Value>): Field<Value> => ({ ...field, isExtra: true })

const CUT = '값의 뒷자리가 사라졌습니다. 셀 서식을 텍스트로 바꾼 뒤 다시 입력해주세요.'
const notCut = (read: (text: string) => string) => (text: string) =>
  text === '0' ? '' : isCut(text) ? undefined : read(text)

export const text = kind((written) => written)
/** The name of a person or an institution. Footers such as "작성: 김과장" have a colon. */
export const name = kind(
  (written) => (/^[^(]*[:：]/.test(written) ? undefined : written),
  '값이 이름이 아닙니다.',
)
export const phone = kind(notCut(phoneNumber), CUT)
export const person = kind(notCut(personNumber), CUT)
/** The resident number or telephone on a cash receipt. Ten digits can be either: "1023456789" is a telephone. */
export const payer = kind(
  notCut((text) => (phoneNumber(text).startsWith('010') ? text : personNumber(text))),
  CUT,
)
/** A barcode or item code. One without its last digits is dropped. */
export const code = kind((written) => (written === '0' || isCut(written) ? '' : written))
export const amount = kind((written) => amountOf(written) ?? undefined, '값이 숫자가 아닙니다.')
/** The total of an invoice or a receipt. */
export const total = kind(wonOf)
/** The pieces of one or several items: "2", "1,3"; see `piecesOf`. */
export const pieces = kind(
  (written) => ([[written], written.split(',')].some((list) => list.every(amountOf)) ? written : undefined),
  '값이 숫자가 아닙니다.',
)
/** "YYYY-MM-DD" */
export const day = kind((written) => dayOfText(written) ?? undefined, '의 날짜 형식이 올바르지 않습니다.')

/** A fixed set of values by spelling: `{ 대여: '대여', 렌탈: '대여' }`. */
export const choice = (words: Readonly<Record<string, string>>, ...headers: string[]) =>
  kind(
    (written) => words[written.replace(/\s/g, '').toUpperCase()],
    `값은 ${[...new Set(Object.values(words))].join(', ')} 중 하나여야 합니다.`,
  )(...headers)

/** "-", "없음" and "#N/A" count as blank. */
export const isBlank = (written: string): boolean => /^(-+|\.|없음|#?n\/a)?$/i.test(written)

/**
 * The pieces of `count` items: "1,003개" → [1003] for one, "1,3" → [1, 3] for two. Names can contain commas, so "1,003" is one
 * amount for two, too.
 */
export function piecesOf(written: string, count: number): number[] {
  const list = written.split(',')
  const isList = count > 1 && list.length === count && !list.some((part) => /^0\d/.test(part))
  return (isList ? list : [written]).map((part) => amountOf(part) ?? 0)
}
