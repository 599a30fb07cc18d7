import type { OrderPayment, VirtualAccountRecord } from '@bridge/server'
import { dayOf, daysBetween } from '@/core/days'
import { digitsOf } from '@/core/digits'
import { numberOf, textOf } from '../../shared/order-record'

/** Payments into virtual accounts: which of the bank's rows belongs to which payment of an order, and what it says. */

export const isPaid = (status: string | null | undefined): boolean =>
  ['납부', '입금', '완료'].includes(status ?? '')

/** The account that the memo of a payment names, as "가상계좌: 123 (은행)". */
const accountOf = ({ memo }: Pick<OrderPayment, 'memo'>) =>
  digitsOf(/가상계좌\s*:\s*([\d\s-]+)/.exec(textOf(memo))?.[1])
export const accountMemo = (account: string, bank?: string): string | null =>
  account ? `가상계좌: ${account}${bank ? ` (${bank})` : ''}` : null

const statusOf = ({ RESULTCD, REGDT }: VirtualAccountRecord) =>
  !RESULTCD ? '대기' : RESULTCD === 'D000' ? (REGDT ? '납부' : '미납') : null

/** The memo names it so until the number of a new account is known. */
const NEW_ACCOUNT = '신규생성'

/**
 * A customer may owe the same amount for another order, into the same account: of equal rows, that of the payment's day. Where
 * some of these are paid and not all are of this order, nobody can say whose money it was.
 */
function ownRow(
  payment: OrderPayment,
  rows: readonly VirtualAccountRecord[],
  payments: readonly OrderPayment[],
): VirtualAccountRecord | undefined {
  const day = dayOf(payment.paymentDate)
  const distance = ({ PAYMASDT }: VirtualAccountRecord) => Math.abs(daysBetween(day, dayOf(PAYMASDT))) || 0
  const least = Math.min(...rows.map(distance))
  const nearest = rows.filter((row) => distance(row) === least)
  const alike = payments.filter(
    (one) =>
      accountOf(one) === accountOf(payment) &&
      numberOf(one.paymentAmount) === numberOf(payment.paymentAmount) &&
      dayOf(one.paymentDate) === day,
  )
  if (nearest.length > alike.length && new Set(nearest.map(statusOf)).size > 1) return undefined
  const isAlike = (row: VirtualAccountRecord) => isPaid(statusOf(row)) === isPaid(payment.paymentStatus)
  return nearest.find(isAlike) ?? nearest[0]
}

interface PaymentChange {
  id: number
  /** Null: the account was never opened, so the payment goes. Missing: it stays as it is. */
  status?: string | null
  /** With the number that the new account has got: the next one over the same amount is another one. */
  memo?: string
}

/**
 * What the bank's rows change in an order's payments. A row belongs to the payment that names its account; one that was
 * requested without a number belongs to the only row of its amount from its day on. What is not certain changes nothing.
 */
export function changesByAccounts(
  payments: readonly OrderPayment[],
  rows: readonly VirtualAccountRecord[],
): PaymentChange[] {
  const waiting = payments.filter(({ paymentType }) => paymentType === '가상계좌')
  const free = new Set(rows)
  const changes: PaymentChange[] = []
  const settle = (payment: OrderPayment, row: VirtualAccountRecord | undefined) => {
    if (!row) return
    free.delete(row)
    const { id, paymentStatus, memo } = payment
    const status = statusOf(row)
    const numbered = textOf(memo).replace(NEW_ACCOUNT, digitsOf(row.VANO))
    // Money that was counted stays counted.
    const isNews = !isPaid(paymentStatus) && status !== paymentStatus
    const isNamed = !accountOf(payment) && accountOf({ memo: numbered }) && status !== null
    if (isNews || isNamed) changes.push({ id, ...(isNews && { status }), ...(isNamed && { memo: numbered }) })
  }

  for (const payment of waiting.filter(accountOf)) {
    const known = [...free].filter(({ VANO }) => digitsOf(VANO) === accountOf(payment))
    const ofAmount = known.filter(
      ({ PAYITEMAMT }) => numberOf(PAYITEMAMT) === numberOf(payment.paymentAmount),
    )
    settle(payment, ownRow(payment, ofAmount.length ? ofAmount : known, waiting))
  }
  for (const payment of waiting.filter((one) => !accountOf(one) && textOf(one.memo).includes(NEW_ACCOUNT))) {
    const since = dayOf(payment.paymentDate)
    const possible = [...free].filter(
      ({ PAYITEMAMT, PAYMASDT }) =>
        numberOf(PAYITEMAMT) === numberOf(payment.paymentAmount) &&
        Boolean(since) &&
        dayOf(PAYMASDT) >= since,
    )
    if (possible.length === 1) settle(payment, possible[0])
  }
  return changes
}
