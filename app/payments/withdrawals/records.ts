import type { CmsWithdrawal } from '@bridge/server'

type Status = Pick<CmsWithdrawal, 'status'>
const hasStatus =
  (...codes: number[]) =>
  ({ status }: Status): boolean =>
    codes.includes(Number(status))

/** Pending or completed. */
export const isDue = hasStatus(0, 1)
/** Also one that is being cancelled, which may fail. */
export const takesMoney = hasStatus(0, 1, 3)
export const hasFailed = hasStatus(2)
/** Cancelled, or being cancelled. */
export const isCancelled = hasStatus(3, 4)

const orderOf = ({ withdraw_date, message_no }: CmsWithdrawal) => `${withdraw_date} ${message_no}`
/** Compares two withdrawals of one member. */
export const isLaterRecord = (one: CmsWithdrawal, other: CmsWithdrawal): boolean =>
  orderOf(one) > orderOf(other)
