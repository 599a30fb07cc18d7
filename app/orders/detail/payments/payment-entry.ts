import type { OrderPayment } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { isPaid } from '@/payments'

/** A payment of an order or of a rental period, as displayed. */
export interface PaymentEntry {
  key: number
  /** Null for a payment that belongs to no rental period. */
  position: number | null
  /** A date or a period. */
  when: string
  whenLabel: string
  type?: string | null
  amount?: number | null
  /** Empty if no payment is expected. */
  status?: string | null
  /** Statuses that the user can set. */
  choices: readonly string[]
  memos: readonly { key: number; text: string }[]
  canRemove: boolean
  /** The user can add a payment. */
  canPay?: boolean
}

/** Each change returns false after a failure, which it has reported. */
export interface PaymentChanges {
  setStatus: (payment: number, status: string) => Promise<boolean>
  /** `before`: the memo before the user's edit. A virtual account may have been added to the stored memo since. */
  setMemo: (memo: number, text: string, before: string) => Promise<boolean>
  remove: (payment: number) => unknown
  pay?: (payment: number) => unknown
}

export const PAYMENT_STATES = ['대기', '미납', '납부'] as const

export const paymentState = (status: string | null | undefined) =>
  isPaid(status) ? '납부' : status === '미납' ? '미납' : '대기'

/** Payments of an order, oldest first; on the same day in the order of entry. */
export const entriesOf = (payments: readonly OrderPayment[]): PaymentEntry[] =>
  payments
    .map((payment) => ({ ...payment, day: dayOf(payment.paymentDate || payment.created_at) }))
    .sort((one, other) => one.day.localeCompare(other.day) || one.id - other.id)
    .map((payment, index) => ({
      key: payment.id,
      position: index + 1,
      when: payment.day,
      whenLabel: '결제일',
      canRemove: true,
      type: payment.paymentType,
      amount: payment.paymentAmount,
      status: payment.paymentStatus || '대기',
      // Only the bank can confirm a payment to a virtual account.
      choices: PAYMENT_STATES.filter((state) => state !== '납부' || payment.paymentType !== '가상계좌'),
      memos: [{ key: payment.id, text: payment.memo ?? '' }],
    }))
