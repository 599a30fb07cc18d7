import type { OrderPayment, RentalHistoryEntry, VirtualAccountRecord } from '@bridge/server'
import { dayOf, daysBetween } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import { textOf } from '@/core/text/text'
import type { AccountSentForOrder } from '../screens'
import { NEW_ACCOUNT } from './issue-rules'
import { accountKey, amountOf, hasKey, numberOf, stateOf } from './record'

/** Which virtual account pays which payment of a customer. */

const ACCOUNT = '가상계좌'

export const isPaid = (status: string | null | undefined): boolean =>
  ['납부', '입금', '완료'].includes(status ?? '')

/** A payment into a virtual account, of an order or of a rental's period. */
export interface AccountPayment {
  source: 'order' | 'rental'
  id: number
  memo: string
  amount: number
  /** "YYYY-MM-DD" */
  day: string
  status: string
}

const won = (amount: unknown) => Math.trunc(Number(amount)) || 0

export const orderAccountPayments = (payments: readonly OrderPayment[]): AccountPayment[] =>
  payments
    .filter(({ paymentType }) => paymentType === ACCOUNT)
    .map(({ id, memo, paymentAmount, paymentDate, created_at, paymentStatus }) => ({
      source: 'order',
      id,
      memo: textOf(memo),
      amount: won(paymentAmount),
      day: dayOf(paymentDate || created_at),
      status: paymentStatus || '대기',
    }))

export const rentalAccountPayments = (entries: readonly RentalHistoryEntry[]): AccountPayment[] =>
  entries
    .filter(({ payment_type, payment_amount }) => payment_type === ACCOUNT && won(payment_amount))
    .map(({ num, type, memo, payment_amount, date, created_at, payment_status }) => ({
      source: 'rental',
      id: num,
      memo: textOf(memo),
      amount: won(payment_amount),
      // The payment of an earlier extension has the date of that extension.
      day: dayOf((type === '결제' && created_at) || date || created_at),
      status: payment_status || '대기',
    }))

/** "가상계좌: 7901 (농협) #57": number, bank and key of the account. Staff may add words. */
const MEMO = /(가상계좌(?: 발송)?\s*:\s*)(신규생성|\d(?:[\d -]*\d)?)?(\s*\([^)]*\))?(?:\s*#(\w+))?\s*/
const keyIn = (memo: string) => MEMO.exec(memo)?.[4] ?? ''
export const accountNumberOf = ({ memo }: AccountPayment): string => digitsOf(MEMO.exec(memo)?.[2])
export const isPaidInto = ({ memo }: AccountPayment, row: VirtualAccountRecord): boolean =>
  hasKey(row, keyIn(memo))

/** `number`: "신규생성" while that of a new account is unknown. */
export const accountMemo = (label: '가상계좌' | '가상계좌 발송', number: string, bank: string): string =>
  `${label}: ${number} (${bank})`

/** The memo with the number and the key of the payment's account. A refused account keeps the number that was sent. */
const nameAccount = (memo: string, row: VirtualAccountRecord): string =>
  memo
    .replace(
      MEMO,
      (_, label: string, number = NEW_ACCOUNT, bank = '') =>
        `${label}${digitsOf(numberOf(row)) || number}${bank} #${accountKey(row)} `,
    )
    .trim()

/** `memo` with the account as `source` names it, if one of them has its key. */
export const withAccountOf = (memo: string, source: string): string => {
  const account = MEMO.exec(source)?.[0].trim()
  return account && (keyIn(memo) || keyIn(source)) ? memo.replace(MEMO, () => `${account} `).trim() : memo
}

/** Stored when an account was sent. An extension to be paid by virtual account may have none yet. */
export const isOfSentAccount = ({ memo }: Pick<AccountPayment, 'memo'>): boolean => MEMO.test(memo)

/** An open payment without a key: `matchAccounts` needs the customer's other payments to find its account. */
export const isUnidentified = ({ status, memo }: AccountPayment): boolean => !isPaid(status) && !keyIn(memo)

/** Between a payment and the registration of its account. Later accounts with the same number are for other payments. */
const REGISTERED_WITHIN_DAYS = 7
const daysTo = (day: string, { PAYMASDT, RCPSTARTDT, CREATED_AT }: VirtualAccountRecord) =>
  daysBetween(day, dayOf(PAYMASDT || RCPSTARTDT || CREATED_AT))

function mayPay(row: VirtualAccountRecord, payment: AccountPayment): boolean {
  const account = accountNumberOf(payment)
  const days = daysTo(payment.day, row)
  // Without an account in its memo, the payment may have been stored some days after the account was sent.
  const earliest = MEMO.test(payment.memo) ? 0 : -REGISTERED_WITHIN_DAYS
  return (
    amountOf(row) === payment.amount &&
    (!account || digitsOf(row.VANO) === account) &&
    days >= earliest &&
    days <= REGISTERED_WITHIN_DAYS
  )
}

/** The virtual accounts of a customer and what else they may pay. */
export interface CustomerAccounts {
  rows: readonly VirtualAccountRecord[]
  /** The customer's payments for other orders. */
  others: readonly AccountPayment[]
}

/**
 * The accounts of `payments`; one account pays one payment. A payment without a key takes a free account of its number, amount
 * and time: paid ones first, so that no deposit counts twice, then the oldest.
 */
export function matchAccounts(
  payments: readonly AccountPayment[],
  { rows, others }: CustomerAccounts,
): Map<AccountPayment, VirtualAccountRecord> {
  const all = [...payments, ...others]
  const free = new Set(rows)
  const accounts = new Map<AccountPayment, VirtualAccountRecord>()
  const take = (payment: AccountPayment, row: VirtualAccountRecord | undefined) => {
    if (row && free.delete(row) && payments.includes(payment)) accounts.set(payment, row)
  }
  for (const payment of all.filter(({ memo }) => keyIn(memo)))
    take(
      payment,
      rows.find((row) => isPaidInto(payment, row)),
    )

  const isSettled = ({ status }: AccountPayment) => Number(isPaid(status))
  const rest = all
    .filter(({ memo }) => !keyIn(memo))
    .sort(
      (one, other) =>
        isSettled(other) - isSettled(one) ||
        one.day.localeCompare(other.day) ||
        one.source.localeCompare(other.source) ||
        one.id - other.id,
    )
  while (rest.length) {
    const [payment] = rest
    const isSettledBy = (row: VirtualAccountRecord) =>
      Number(isPaid(payment.status) && stateOf(row) === '납부')
    const possible = [...free]
      .filter((row) => mayPay(row, payment))
      .sort(
        (one, other) =>
          isSettledBy(other) - isSettledBy(one) ||
          Math.abs(daysTo(payment.day, one)) - Math.abs(daysTo(payment.day, other)) ||
          Number(one.REGSEQ) - Number(other.REGSEQ) ||
          0,
      )
    const rivals = rest.filter((other) => possible.some((row) => mayPay(row, other)))
    rest.shift()
    // More accounts than payments: which of them were sent for something else is unknown.
    if (isPaid(payment.status) || possible.length <= rivals.length) take(payment, possible[0])
  }
  return accounts
}

/** The status of a payment by its account. A refused account can be requested again, so its payment waits. */
export function paymentStatusOf(row: VirtualAccountRecord): '대기' | '미납' | '납부' {
  const state = stateOf(row)
  return state === '납부' || state === '미납' ? state : '대기'
}

export interface AccountPaymentChange {
  payment: AccountPayment
  /** If missing, it does not change. */
  status?: string
  memo?: string
}

/** Changes that bring payments in line with their accounts. A paid payment stays paid. */
export const changesByAccounts = (
  payments: readonly AccountPayment[],
  customer: CustomerAccounts,
): AccountPaymentChange[] =>
  [...matchAccounts(payments, customer)].flatMap(([payment, row]) => {
    const status = paymentStatusOf(row)
    const memo = nameAccount(payment.memo, row)
    const isNews = !isPaid(payment.status) && status !== payment.status
    const isNamed = memo !== payment.memo
    return isNews || isNamed ? [{ payment, ...(isNews && { status }), ...(isNamed && { memo }) }] : []
  })

/** Adds the new account to the memo of its payment once the bank lists it. `read` reads the payments of the order. */
export async function identifyPayment(
  { paymentAmount, row }: Pick<AccountSentForOrder, 'paymentAmount' | 'row'>,
  read: () => Promise<readonly AccountPayment[]>,
): Promise<AccountPaymentChange[]> {
  const [stored] = (await read())
    .filter((payment) => payment.amount === paymentAmount && isUnidentified(payment))
    .sort((one, other) => other.id - one.id)
  const account = await row
  if (!stored || !account) return []
  // Its memo may have changed while the account was not listed.
  const payment = (await read()).find(({ id }) => id === stored.id)
  return payment ? [{ payment, memo: nameAccount(payment.memo, account) }] : []
}
