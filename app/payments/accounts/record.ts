import type { VirtualAccountRecord } from '@bridge/server'
import { $format } from '@/core'
import { dayOf } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import { textOf } from '@/core/text/text'
import { CMS_FALLBACK_BANK_CODES } from '../bank-codes'

/** What an issued account says: whose it is, how far it is, and which of them are listed. */

export type VirtualAccountState = '등록대기' | '등록실패' | '납부' | '미납'

export function stateOf({ RESULTCD, REGDT }: VirtualAccountRecord): VirtualAccountState {
  if (RESULTCD === null || RESULTCD === undefined) return '등록대기'
  if (RESULTCD !== 'D000') return '등록실패'
  return REGDT === null || REGDT === undefined ? '미납' : '납부'
}

/** The number that its customer pays into. One that the bank has refused is nobody's, and soon somebody else's. */
export const numberOf = (row: VirtualAccountRecord): string =>
  stateOf(row) === '등록실패' ? '' : textOf(row.VANO)

/** "2026-01-05 14:30:07"; empty where no money has come. */
const paidAt = ({ PAYDAY }: VirtualAccountRecord): string =>
  textOf(PAYDAY).replace(/^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)(\d\d)$/, '$1-$2-$3 $4:$5:$6')

/** What is said below the state: when the money came, or why the bank said no. */
export function stateNote(row: VirtualAccountRecord): string {
  const state = stateOf(row)
  if (state === '납부') return paidAt(row)
  return state === '등록실패' ? `[${row.RESULTCD}] ${row.RESULTMSG ?? ''}`.trim() : ''
}

/** Why its customer should perhaps not be told the number once more; `today` is "YYYY-MM-DD". */
export function noticeDoubt(row: VirtualAccountRecord, today: string): string {
  const state = stateOf(row)
  if (state === '납부') return '이미 납부한 계좌입니다.'
  // The number may be somebody else's.
  if (state === '등록실패')
    return '은행에 등록되지 않은 계좌입니다. 고객이 다른 사람의 계좌로 입금할 수 있으니 "계좌 재발송"을 이용해주세요.'
  const last = dayOf(row.RCPENDDT)
  return last && last < today ? '입금가능기간이 지난 계좌입니다.' : ''
}

/** Tells accounts apart; one that has neither number is alone. */
export const accountKey = ({ REGSEQ, TRNO }: VirtualAccountRecord): string => textOf(REGSEQ || TRNO)

/** An account that waits for the bank may have only one of its two numbers yet. */
export const hasKey = ({ REGSEQ, TRNO }: VirtualAccountRecord, key: string): boolean =>
  [REGSEQ, TRNO].some((number) => Boolean(number) && textOf(number) === key)

/** Each once, the first of them. */
export function withoutRepeats(rows: readonly VirtualAccountRecord[]): VirtualAccountRecord[] {
  const seen = new Set<string>()
  return rows.filter((row) => {
    const key = accountKey(row)
    return !key || (!seen.has(key) && seen.add(key))
  })
}

export const amountOf = ({ PAYITEMAMT }: VirtualAccountRecord): number => Math.trunc(Number(PAYITEMAMT)) || 0

/** Namesakes are two people: only the telephone tells them apart. */
export const customerKey = ({ CUSNM, MOBILENO }: VirtualAccountRecord): string =>
  `${textOf(CUSNM)} ${digitsOf(MOBILENO)}`
export const isSameCustomer = (one: VirtualAccountRecord, other: VirtualAccountRecord): boolean =>
  Boolean(textOf(one.CUSNM)) && customerKey(one) === customerKey(other)

export interface AccountHolder {
  name: string
  phone1: string
  number: string
}

/**
 * Whether an account was opened for a customer. Namesakes are told apart by telephone and resident number, relatives with one
 * telephone by their names; a name counts alone where the row has neither number.
 */
export function isAccountOf(row: VirtualAccountRecord, customer: AccountHolder): boolean {
  const [theirs, own] = [textOf(row.CUSNM), textOf(customer.name)]
  const isKnown = (...[one, other]: unknown[]) => Boolean(digitsOf(one) && digitsOf(other))
  const isSame = (one: unknown, other: unknown) => isKnown(one, other) && digitsOf(one) === digitsOf(other)
  if (isSame(row.RESIDNO, customer.number)) return true
  if (!theirs || !own) return false
  if (isKnown(row.MOBILENO, customer.phone1))
    return isSame(row.MOBILENO, customer.phone1) && (theirs.includes(own) || own.includes(theirs))
  return theirs === own && !isKnown(row.RESIDNO, customer.number)
}

export const ACCOUNT_STATES = ['전체', '납부', '미납', '등록실패'] as const
export type StateFilter = (typeof ACCOUNT_STATES)[number]

/** The newest first; those of one day in the order of the server. */
export const newestFirst = (rows: readonly VirtualAccountRecord[]): VirtualAccountRecord[] =>
  rows
    .map((row) => ({ row, day: textOf(row.PAYMASDT) }))
    .sort((one, other) => (one.day < other.day ? 1 : one.day > other.day ? -1 : 0))
    .map(({ row }) => row)

/** "전체" leaves out what the bank has refused. */
export const ofState = (
  rows: readonly VirtualAccountRecord[],
  filter: StateFilter,
): readonly VirtualAccountRecord[] =>
  rows.filter((row) => (filter === '전체' ? stateOf(row) !== '등록실패' : stateOf(row) === filter))

/** From so many on, a list has one row for each customer; the others stand in its detail. */
const FOLDED_FROM = 15

/** The newest account of each customer, with how many more there are. */
export function foldByCustomer(rows: readonly VirtualAccountRecord[]): Map<VirtualAccountRecord, number> {
  if (rows.length < FOLDED_FROM) return new Map(rows.map((row) => [row, 0]))
  const newest = new Map<string, VirtualAccountRecord>()
  const folded = new Map<VirtualAccountRecord, number>()
  for (const row of rows) {
    const key = customerKey(row)
    const first = newest.get(key)
    if (first) folded.set(first, folded.get(first)! + 1)
    else folded.set(newest.set(key, row).get(key)!, 0)
  }
  return folded
}

/** What all of them come to in each state. */
export function sumsByState(rows: readonly VirtualAccountRecord[]): Record<VirtualAccountState, number> {
  const sums = { 등록대기: 0, 등록실패: 0, 납부: 0, 미납: 0 }
  for (const row of rows) sums[stateOf(row)] += amountOf(row)
  return sums
}

/** The bank that gives the company its accounts. */
export const OWN_BANK = '농협'

export function formatBankName({ VANOBNKCD, BNKCD }: VirtualAccountRecord): string {
  const code = textOf(VANOBNKCD) || textOf(BNKCD)
  return code ? (CMS_FALLBACK_BANK_CODES[code.padStart(3, '0')] ?? code) : OWN_BANK
}

/** "2026-01-05 ~ 2099-12-31", as the bank has it. */
export const depositPeriod = ({ RCPSTARTDT, RCPENDDT }: VirtualAccountRecord): string =>
  $format.period(dayOf(RCPSTARTDT), dayOf(RCPENDDT))

/** For a message to the customer or a colleague; days and numbers as the bank has them. */
export function accountText(row: VirtualAccountRecord): string {
  const amount = amountOf(row)
  const lines = [
    ['등록일', row.PAYMASDT],
    ['고객명', row.CUSNM],
    ['인정번호', row.CONTENT1],
    ['연락처', row.MOBILENO],
    ['가상계좌은행', formatBankName(row)],
    ['가상계좌번호', row.VANO],
    ['입금가능기간', `${row.RCPSTARTDT ?? ''} ~ ${row.RCPENDDT ?? ''}`],
    ['항목명', row.PAYITEMNM],
    ['입금금액', amount ? `${$format.price(amount)}원` : ''],
    ['입금여부', stateOf(row)],
    ['비고', row.txt],
  ]
  return lines
    .map(([label, value]) => `${label}: ${value ?? ''}`)
    .join('\n')
    .trim()
}
