import type { CmsMember, CmsWithdrawal } from '@bridge/server'
import { addDays, isMonthEnd, monthEnd, monthStart } from '@/core/text/days'
import { toBankDate, toDashDate, withdrawDateForDay, type BankDay } from './bank-days'

const DRAFT_LOOKBACK_MONTHS = 3
/** Pending, completed, failed, being cancelled: the month counts as registered. */
const REGISTERED_WITHDRAWAL_STATUSES = [0, 1, 2, 3]
const CANCELLED_WITHDRAWAL_STATUSES = [3, 4]

const hasStatus = (statuses: readonly number[], { status }: CmsWithdrawal) =>
  statuses.includes(Number(status))
const isRegistered = (withdrawal: CmsWithdrawal) => hasStatus(REGISTERED_WITHDRAWAL_STATUSES, withdrawal)
const hasFailed = ({ status }: CmsWithdrawal) => Number(status) === 2
const isCancelled = (withdrawal: CmsWithdrawal) => hasStatus(CANCELLED_WITHDRAWAL_STATUSES, withdrawal)

const orderOf = ({ withdraw_date, message_no }: CmsWithdrawal) => `${withdraw_date} ${message_no}`
/** For two withdrawals of one member. */
export const isLaterRecord = (one: CmsWithdrawal, other: CmsWithdrawal) => orderOf(one) > orderOf(other)

/** Period of the withdrawals that a draft is based on. */
export const draftQueryRange = (month: string) => ({
  startDate: toBankDate(monthStart(`${month}-01`, -DRAFT_LOOKBACK_MONTHS)),
  endDate: toBankDate(monthEnd(`${month}-01`)),
})

export interface WithdrawalDraft {
  /** The withdrawals of each member before the month, newest first. */
  past: Map<string, CmsWithdrawal[]>
  /** Members with a withdrawal in the month. */
  registered: Set<string>
  /** Of these, members for whom a failed withdrawal may not have been repeated: they have paid one month less. */
  missed: Set<string>
  /** Members whose withdrawal of the month was cancelled. They are not preselected. */
  cancelled: Set<string>
}

export function buildDraft(withdrawals: readonly CmsWithdrawal[], month: string): WithdrawalDraft {
  const past = new Map<string, CmsWithdrawal[]>()
  const registered = new Set<string>()
  const cancelled = new Set<string>()
  /** Number of withdrawals of the month that have not failed. */
  const counts = new Map<string, number>()
  for (const one of withdrawals) {
    const id = one.member_id
    if (!id) continue
    if (one.withdraw_date.startsWith(toBankDate(month))) {
      const group = isRegistered(one) ? registered : cancelled
      group.add(id)
      if (isRegistered(one) && !hasFailed(one)) counts.set(id, (counts.get(id) ?? 0) + 1)
    } else if (!one.is_deleted) past.set(id, [...(past.get(id) ?? []), one])
  }
  for (const all of past.values()) all.sort((one, other) => (isLaterRecord(one, other) ? -1 : 1))
  const isMissed = (id: string) => {
    const last = past.get(id)?.find((one) => !isCancelled(one))
    return (counts.get(id) ?? 0) < (last && hasFailed(last) ? 2 : 1)
  }
  const missed = new Set([...registered].filter(isMissed))
  return { past, registered, missed, cancelled }
}

const dateOf = ({ withdraw_date }: CmsWithdrawal) => Number(withdraw_date.slice(6, 8)) || 0

const isWeekend = (day: string) => new Date(`${day}T00:00Z`).getUTCDay() % 6 === 0
/** A withdrawal that is more weekdays late was moved on purpose, not past a holiday. */
const MAX_HOLIDAYS = 2
/** The usual day of the month: that of an earlier withdrawal, if weekend or holidays have moved the last one. */
function usualDateOf(past: readonly CmsWithdrawal[]): number {
  const dates = past.map(dateOf)
  let usual = dates[0]
  let day = toDashDate(past[0].withdraw_date)
  let holidays = 0
  for (let date = usual - 1; date > 0; date--) {
    day = addDays(day, -1)
    if (!isWeekend(day) && ++holidays > MAX_HOLIDAYS) break
    if (dates.includes(date)) usual = date
  }
  return usual
}

/** The most common day of the month, of two the earlier one; 0 without past withdrawals. */
export function mostUsedWithdrawDay({ past }: WithdrawalDraft): number {
  const counts = new Map<number, number>()
  for (const date of [...past.values()].map(usualDateOf)) counts.set(date, (counts.get(date) ?? 0) + 1)
  const [first] = [...counts].sort(([date, count], [other, its]) => its - count || date - other)
  return first?.[0] ?? 0
}

/** A row of the draft. */
export interface DraftRow {
  memberId: string
  memberName: string
  /** "YYYY-MM-DD" or "". */
  withdrawDate: string
  reqAmt: number | null
  /** Shown in the member's bankbook: the month, unless edited. */
  accountDesc: string
  isDescTyped: boolean
  /** Date of the withdrawal that the amount comes from. */
  lastWithdrawDate: string
  lastCancelled: boolean
  /** Amount of the withdrawal before the last one, if it was another: two months may have been drawn at once. */
  otherAmount: number | null
  /** No rental is left for which the member would pay. */
  hasNoRental: boolean
}

export const monthOf = (day: string): string => day.slice(5, 7)

/**
 * A row for each member without a withdrawal in the month. `agreedDays` come before the usual day. `unneeded`: members without a
 * rental. Without a draft, a row has only the name.
 */
export function draftRows(
  members: readonly CmsMember[],
  draft: WithdrawalDraft | null,
  month: string,
  days: readonly BankDay[],
  agreedDays: ReadonlyMap<string, number> = new Map(),
  unneeded: ReadonlySet<string> = new Set(),
): DraftRow[] {
  const usual = draft ? withdrawDateForDay(days, month, mostUsedWithdrawDay(draft)) : ''
  return members
    .filter(({ member_id }) => !draft?.registered.has(member_id))
    .map(({ member_id, member_name }) => {
      const past = draft?.past.get(member_id) ?? []
      const last = past.at(0)
      const lastDay = toDashDate(last?.withdraw_date)
      const agreed = draft && agreedDays.get(member_id)
      const withdrawDate = agreed
        ? withdrawDateForDay(days, month, agreed)
        : last
          ? withdrawDateForDay(days, month, usualDateOf(past), isMonthEnd(lastDay))
          : usual
      const before = past.slice(1).find((one) => !isCancelled(one))
      const isOther = before && Number(before.req_amt) !== Number(last?.req_amt)
      return {
        memberId: member_id,
        memberName: member_name,
        withdrawDate,
        reqAmt: Number(last?.req_amt) || null,
        accountDesc: monthOf(withdrawDate),
        isDescTyped: false,
        lastWithdrawDate: lastDay,
        lastCancelled: !!draft?.cancelled.has(member_id) || (!!last && isCancelled(last)),
        otherAmount: isOther ? Number(before.req_amt) : null,
        hasNoRental: unneeded.has(member_id),
      }
    })
}

/** Preselected for registration. */
export const isProposed = ({ reqAmt, lastCancelled, hasNoRental }: DraftRow) =>
  !!reqAmt && !lastCancelled && !hasNoRental

export function buildDraftNotice(
  draft: WithdrawalDraft | null,
  rows: readonly DraftRow[],
  { knowsDays = true, hasAgreedDays = false } = {},
): string {
  if (!draft) return '지난 출금을 불러오지 못했습니다. 금액을 직접 입력해 주세요.'
  const { size } = draft.registered
  const left = size && `이번 달에 이미 등록된 ${size}명은 목록에서 뺐습니다.`
  // Without rows there are no amounts or dates to explain.
  if (!rows.length) return left || ''
  const filled = rows.filter(({ reqAmt }) => reqAmt).length
  const cancelled = rows.filter(({ lastCancelled }) => lastCancelled).length
  const unneeded = rows.filter(({ hasNoRental }) => hasNoRental).length
  const changed = rows.filter(({ otherAmount }) => otherAmount !== null).length
  const dates = new Set(rows.flatMap(({ withdrawDate }) => withdrawDate || [])).size
  return [
    filled
      ? `${filled}명의 금액을 지난 출금에서 가져왔습니다.`
      : `지난 ${DRAFT_LOOKBACK_MONTHS}개월간 등록된 출금이 없어 금액을 채우지 못했습니다.`,
    left,
    cancelled && `지난 출금을 취소한 ${cancelled}명은 체크를 꺼 두었습니다.`,
    unneeded && `대여가 남아 있지 않은 ${unneeded}명은 체크를 꺼 두었습니다.`,
    changed && `그 전 출금과 금액이 다른 ${changed}명은 금액을 확인해주세요.`,
    dates > 1 &&
      `출금일은 회원이 ${hasAgreedDays ? '신청서에 지정한 날이나 ' : ''}지난번에 걷던 날로 각각 채웠습니다(${dates}개 날짜).`,
    !dates &&
      `${knowsDays ? '이번 달에는 신청할 수 있는 출금일이 남아 있지 않습니다.' : '신청할 수 있는 출금일을 불러오지 못했습니다.'} 출금일을 직접 고르세요.`,
  ]
    .filter(Boolean)
    .join(' ')
}
