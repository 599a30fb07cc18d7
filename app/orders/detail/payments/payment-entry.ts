import { isPaid } from './account-payments'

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
  setMemo: (memo: number, text: string) => Promise<boolean>
  remove: (payment: number) => unknown
}

export const PAYMENT_STATES = ['대기', '미납', '납부'] as const

export const paymentState = (status: string | null | undefined) =>
  isPaid(status) ? '납부' : status === '미납' ? '미납' : '대기'
