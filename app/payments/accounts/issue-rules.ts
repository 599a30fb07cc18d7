import type { VirtualAccountIssueRequest, VirtualAccountRecord } from '@bridge/server'
import { $format, $globalState } from '@/core'
import { hasConcentrator, type ItemNames } from '@/core/order/oxygen-items'
import { AMOUNT_TOO_HIGH, MAX_WON } from '@/core/text/money'
import { amountOf, isAccountOf, stateOf } from './record'

/** Fields, checks and requests for opening a virtual account. */

/** Requests a new number from the bank. */
export const NEW_ACCOUNT = '신규생성'
export const PAY_ITEMS = ['본인부담금', '비급여', '수강료', '기타']
const LAST_DAY = '2099-12-31'
const MIN_AMOUNT = 500
export const AMOUNT_TOO_LOW = '입금금액은 최소 500원 이상이어야 합니다.'

export interface IssueFields {
  cusnm: string
  mobile: string
  vano: string
  /** "YYYY-MM-DD" */
  edate: string
  payitemnm: string
  payamt: number | null
  remark: string
}

export const issueFields = (customer: { name?: string; phone?: string } = {}): IssueFields => ({
  cusnm: customer.name ?? '',
  mobile: customer.phone ?? '',
  vano: NEW_ACCOUNT,
  edate: LAST_DAY,
  payitemnm: '',
  payamt: null,
  remark: '',
})

export const validateForm = ({ cusnm, mobile, payitemnm, payamt }: IssueFields) => ({
  cusnm: !cusnm.trim() && '고객명을 입력해주세요.',
  mobile: !mobile.trim() && '연락처를 입력해주세요.',
  payitemnm: !payitemnm.trim() && '항목명을 선택해주세요.',
  payamt: (payamt ?? 0) < MIN_AMOUNT ? AMOUNT_TOO_LOW : (payamt ?? 0) > MAX_WON && AMOUNT_TOO_HIGH,
})

/** The company and the user who sends the account. */
const sender = () => {
  const { thebill_id, company, id, user_name, bank_name, bank_username } = $globalState
  return { thebill_id, company, id, user_name, bank_name, bank_username }
}

export const issueRequest = ({ edate, payamt, ...fields }: IssueFields) => ({
  ...fields,
  ...sender(),
  content1: '',
  payamt: payamt ?? 0,
  payreceiptno: '',
  // The service expects the local start of the day as an ISO timestamp.
  edate: new Date(`${edate || LAST_DAY}T00:00:00`).toISOString(),
})

/** For an existing account: notifies the customer again, or requests it from the bank again. */
export const resendRequest = (
  row: VirtualAccountRecord,
): VirtualAccountIssueRequest & ReturnType<typeof sender> => ({
  ...sender(),
  cusnm: row.CUSNM ?? '',
  mobile: row.MOBILENO ?? '',
  vano: row.VANO ?? '',
  payitemnm: row.PAYITEMNM ?? '',
  payamt: amountOf(row),
  payreceiptno: row.RECEIPTNO ?? '',
  remark: row.txt ?? '',
  edate: row.RCPENDDT ?? '',
})

export interface PayableLine {
  name: string
  item: ItemNames
  trade: string
  quantity: number
  /** Price of one piece in won. */
  price: number
}

/** An oxygen patient pays a tenth, also of items ordered with the concentrator. */
export function amountOfLines(lines: readonly PayableLine[], isOxygenTherapy: boolean): number {
  const total = lines.reduce((sum, { price, quantity }) => sum + price * quantity, 0)
  return isOxygenTherapy && hasConcentrator(lines) ? Math.floor(total / 10) : total
}

type Wanted = Pick<IssueFields, 'cusnm' | 'mobile' | 'payamt' | 'vano'>

/** The customer's accounts for the same amount, in any state. */
export function accountsOfAmount(
  { cusnm, mobile, payamt, vano }: Wanted,
  rows: readonly VirtualAccountRecord[],
): VirtualAccountRecord[] {
  const customer = { name: cusnm, phone1: mobile, number: '' }
  return rows.filter((row) => amountOf(row) === payamt && (isAccountOf(row, customer) || row.VANO === vano))
}

/** Those that may be for the same payment: open, or created today ("YYYY-MM-DD"). */
export function possibleDuplicates(
  wanted: Wanted,
  rows: readonly VirtualAccountRecord[],
  today: string,
): VirtualAccountRecord[] {
  const day = today.replaceAll('-', '')
  return accountsOfAmount(wanted, rows).filter((row) => {
    const state = stateOf(row)
    const takesMoney = state !== '납부' && (row.RCPENDDT || day) >= day
    return state !== '등록실패' && (takesMoney || row.PAYMASDT === day)
  })
}

/** "김하늘 (010-1234-5678)" */
export const nameWithPhone = ({ CUSNM, MOBILENO }: VirtualAccountRecord): string =>
  `${CUSNM ?? ''} (${$format.phone(MOBILENO) || '번호 없음'})`
