import type { VirtualAccountRecord } from '@bridge/server'
import { $format } from '@/core'
import { dayOf } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import { textOf } from '@/core/text/text'
import { CMS_FALLBACK_BANK_CODES } from '../bank-codes'

/** Facts about virtual accounts: owner, state, texts, and how lists show them. */

export type VirtualAccountState = '등록대기' | '등록실패' | '납부' | '미납'

export function stateOf({ RESULTCD, REGDT }: VirtualAccountRecord): VirtualAccountState {
  if (RESULTCD === null || RESULTCD === undefined) return '등록대기'
  if (RESULTCD !== 'D000') return '등록실패'
  return REGDT === null || REGDT === undefined ? '미납' : '납부'
}

/** The account number; "" after a refusal, because the bank may assign it to another customer. */
export const numberOf = (row: VirtualAccountRecord): string =>
  stateOf(row) === '등록실패' ? '' : textOf(row.VANO)

/** "2026-01-05 14:30:07", or "" if unpaid. */
const paidAt = ({ PAYDAY }: VirtualAccountRecord): string =>
  textOf(PAYDAY).replace(/^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)(\d\d)$/, '$1-$2-$3 $4:$5:$6')

/** Text below the state: time of payment, or reason of the refusal. */
export function stateNote(row: VirtualAccountRecord): string {
  const state = stateOf(row)
  if (state === '납부') return paidAt(row)
  return state === '등록실패' ? `[${row.RESULTCD}] ${row.RESULTMSG ?? ''}`.trim() : ''
}

/** Warning before the customer is notified again; `today` is "YYYY-MM-DD". */
export function resendWarning(row: VirtualAccountRecord, today: string): string {
  const state = stateOf(row)
  if (state === '납부') return '이미 납부한 계좌입니다.'
  // The number may belong to another customer.
  if (state === '등록실패')
    return '은행에 등록되지 않은 계좌입니다. 고객이 다른 사람의 계좌로 입금할 수 있으니 "계좌 재발송"을 이용해주세요.'
  const last = dayOf(row.RCPENDDT)
  return last && last < today ? '입금가능기간이 지난 계좌입니다.' : ''
}

/** Identifies an account; "" while it has no key. */
export const accountKey = ({ REGSEQ, TRNO }: VirtualAccountRecord): string => textOf(REGSEQ || TRNO)

/** A pending account may have only one of its two keys. */
export const hasKey = ({ REGSEQ, TRNO }: VirtualAccountRecord, key: string): boolean =>
  [REGSEQ, TRNO].some((number) => Boolean(number) && textOf(number) === key)

/** Keeps the first row of each account, and all rows without a key. */
export function uniqueAccounts(rows: readonly VirtualAccountRecord[]): VirtualAccountRecord[] {
  const seen = new Set<string>()
  return rows.filter((row) => {
    const key = accountKey(row)
    return !key || (!seen.has(key) && seen.add(key))
  })
}

export const amountOf = ({ PAYITEMAMT }: VirtualAccountRecord): number => Math.trunc(Number(PAYITEMAMT)) || 0

/** Distinguishes customers with the same name by phone number. */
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
 * Whether an account was opened for a customer. Phone and resident number distinguish customers with the same name; names
 * distinguish relatives who share a phone. The name alone counts only if neither number can be compared.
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

/** Newest first; within a day in the order of the server. */
export const newestFirst = (rows: readonly VirtualAccountRecord[]): VirtualAccountRecord[] =>
  rows
    .map((row) => ({ row, day: textOf(row.PAYMASDT) }))
    .sort((one, other) => (one.day < other.day ? 1 : one.day > other.day ? -1 : 0))
    .map(({ row }) => row)

/** "전체" excludes refused accounts. */
export const filterByState = (
  rows: readonly VirtualAccountRecord[],
  filter: StateFilter,
): readonly VirtualAccountRecord[] =>
  rows.filter((row) => (filter === '전체' ? stateOf(row) !== '등록실패' : stateOf(row) === filter))

/** Lists of this length or more have one row per customer. The detail shows the other accounts. */
const FOLDED_FROM = 15

/** The newest account of each customer, with the number of others. */
export function groupByCustomer(rows: readonly VirtualAccountRecord[]): Map<VirtualAccountRecord, number> {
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

/** Total amounts by state. */
export function sumsByState(rows: readonly VirtualAccountRecord[]): Record<VirtualAccountState, number> {
  const sums = { 등록대기: 0, 등록실패: 0, 납부: 0, 미납: 0 }
  for (const row of rows) sums[stateOf(row)] += amountOf(row)
  return sums
}

/** The bank of the company's virtual accounts. */
export const OWN_BANK = '농협'

export function formatBankName({ VANOBNKCD, BNKCD }: VirtualAccountRecord): string {
  const code = textOf(VANOBNKCD) || textOf(BNKCD)
  return code ? (CMS_FALLBACK_BANK_CODES[code.padStart(3, '0')] ?? code) : OWN_BANK
}

/** "2026-01-05 ~ 2099-12-31" */
export const depositPeriod = ({ RCPSTARTDT, RCPENDDT }: VirtualAccountRecord): string =>
  $format.period(dayOf(RCPSTARTDT), dayOf(RCPENDDT))

/** Text for a message. Dates and numbers keep the format of the bank. */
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
    ['입금금액', amount ? $format.won(amount) : ''],
    ['입금여부', stateOf(row)],
    ['비고', row.txt],
  ]
  return lines
    .map(([label, value]) => `${label}: ${value ?? ''}`)
    .join('\n')
    .trim()
}
