import type { OrderPayment } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { isPaid } from '@/payments'

/** A payment as it is shown, of an order or of a rental's period. */
export interface PaymentEntry {
  key: number
  position: number
  /** A day or a period, and what it is called. */
  when: string
  whenLabel: string
  type?: string | null
  amount?: number | null
  /** None where nothing is paid or expected. */
  status?: string | null
  /** What the status can be set to by hand. */
  choices: readonly string[]
  memos: readonly { key: number; text: string }[]
  canRemove: boolean
}

/** What can be done with one; false where it has failed, and the user knows. */
export interface PaymentChanges {
  setStatus: (payment: number, status: string) => Promise<boolean>
  /** `before`: the memo that the user has changed. Its virtual account may have been added to the stored one since. */
  setMemo: (memo: number, text: string, before: string) => Promise<boolean>
  remove: (payment: number) => unknown
}

export const PAYMENT_STATES = ['대기', '미납', '납부'] as const

export const paymentState = (status: string | null | undefined) =>
  isPaid(status) ? '납부' : status === '미납' ? '미납' : '대기'

/** What was paid for an order, the oldest first; those of one day in the order in which they were noted. */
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
      // Whether an account has been paid, the bank alone says.
      choices: PAYMENT_STATES.filter((state) => state !== '납부' || payment.paymentType !== '가상계좌'),
      memos: [{ key: payment.id, text: payment.memo ?? '' }],
    }))
