import type { CmsMember, CmsWithdrawal } from '@bridge/server'
import { $format } from '@/core'
import { groupBy } from '@/core/group-by'
import { addDays, monthEnd, monthStart } from '@/core/text/days'
import { toBankDate, toDashDate, withdrawDateForDay, type BankDay } from './bank-days'
import { hasFailed, isCancelled, isDue, isLaterRecord } from './records'

export const DRAFT_LOOKBACK_MONTHS = 3

/** Period of the withdrawals that a draft is based on. */
export const draftQueryRange = (month: string) => ({
  startDate: toBankDate(monthStart(`${month}-01`, -DRAFT_LOOKBACK_MONTHS)),
  endDate: toBankDate(monthEnd(`${month}-01`)),
})

/** "2025-03", -1 → "202502", as the bank's dates begin. */
const monthKey = (month: string, offset = 0) => toBankDate(monthStart(`${month}-01`, offset)).slice(0, 6)
const inMonth = (withdrawals: readonly CmsWithdrawal[], key: string) =>
  withdrawals.filter(({ withdraw_date }) => withdraw_date.startsWith(key))
const sumOf = (withdrawals: readonly CmsWithdrawal[]) =>
  withdrawals.filter(isDue).reduce((sum, { req_amt }) => sum + Number(req_amt), 0)

export interface WithdrawalDraft {
  /** Each member's withdrawals, newest first. Cancelled ones only in months without others. */
  withdrawals: ReadonlyMap<string, readonly CmsWithdrawal[]>
  /** Members with a withdrawal in the month. */
  registered: Set<string>
  /** Of these, members whose withdrawals of the month are cancelled or lack the amount that failed in the month before. */
  underpaid: string[]
}

export function buildDraft(listed: readonly CmsWithdrawal[], month: string): WithdrawalDraft {
  const withdrawals = new Map(
    [...groupBy(listed, ({ member_id }) => member_id)].map(([id, theirs]) => {
      const months = groupBy(theirs, ({ withdraw_date }) => withdraw_date.slice(0, 6))
      const counted = [...months.values()].flatMap((all) =>
        all.every(isCancelled) ? all : all.filter((one) => !isCancelled(one)),
      )
      return [id, counted.sort((one, other) => (isLaterRecord(one, other) ? -1 : 1))]
    }),
  )
  const isRegistered = (all: readonly CmsWithdrawal[]) =>
    inMonth(all, monthKey(month)).some(({ status }) => Number(status) !== 4)
  const isUnderpaid = (all: readonly CmsWithdrawal[]) => {
    const [last] = inMonth(all, monthKey(month, -1))
    // The failed amount may contain earlier failures: the lowest amount is that of one month.
    const monthly = Math.min(...all.map(({ req_amt }) => Number(req_amt)))
    const owed = last && hasFailed(last) ? Number(last.req_amt) + monthly : 1
    return sumOf(inMonth(all, monthKey(month))) < owed
  }
  const registered = [...withdrawals].filter(([id, all]) => id && isRegistered(all))
  return {
    withdrawals,
    registered: new Set(registered.map(([id]) => id)),
    underpaid: registered.filter(([, all]) => isUnderpaid(all)).map(([id]) => id),
  }
}

/** A day of the month that stands for the end of any month. */
export const MONTH_END = 31

/** The day of the month. The last weekday of a month counts as its end. */
function dateOf({ withdraw_date }: CmsWithdrawal): number {
  const day = toDashDate(withdraw_date)
  const isFriday = new Date(`${day}T00:00Z`).getUTCDay() === 5
  const isLast = addDays(day, isFriday ? 3 : 1) > monthEnd(day)
  return isLast ? MONTH_END : Number(day.slice(8))
}

/** The most frequent day of the month, of two the earlier one; 0 without withdrawals. */
export function mostFrequentDate(withdrawals: readonly CmsWithdrawal[]): number {
  const [first] = [...groupBy(withdrawals, dateOf)].sort(
    ([date, all], [other, its]) => its.length - all.length || date - other,
  )
  return first?.[0] ?? 0
}

/** What was drawn from a member in an earlier month. */
interface PastMonth {
  /** 1 to 12. */
  number: number
  amount: number
  /** The amount, or why there is none. */
  text: string
}

/** The months before the draft, oldest first, from the member's first withdrawal on. */
function pastMonths(withdrawals: readonly CmsWithdrawal[], month: string): PastMonth[] {
  const months = Array.from({ length: DRAFT_LOOKBACK_MONTHS }, (_, index) => {
    const key = monthKey(month, index - DRAFT_LOOKBACK_MONTHS)
    const drawn = inMonth(withdrawals, key)
    const amount = sumOf(drawn)
    const reason = drawn.some(hasFailed) ? '실패' : drawn.length ? '취소' : '없음'
    return { number: Number(key.slice(4)), amount, text: amount ? $format.won(amount) : reason, drawn }
  })
  const first = months.findIndex(({ drawn }) => drawn.length)
  return first < 0 ? [] : months.slice(first)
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
  past: readonly PastMonth[]
  /** "11-19 회수" */
  collected: readonly string[]
}

export const monthOf = (day: string): string => day.slice(5, 7)

/**
 * A row for each member without a withdrawal in the month. Without a draft, a row has only the name. By member ID: `agreedDays` of
 * members without withdrawals, and texts for `collected` rentals.
 */
export function draftRows(
  members: readonly CmsMember[],
  draft: WithdrawalDraft | null,
  month: string,
  days: readonly BankDay[],
  agreedDays: ReadonlyMap<string, number> = new Map(),
  collected: ReadonlyMap<string, string[]> = new Map(),
): DraftRow[] {
  const beforeMonth = (withdrawals: readonly CmsWithdrawal[]) =>
    withdrawals.filter(({ withdraw_date }) => withdraw_date < monthKey(month))
  const usual = mostFrequentDate(beforeMonth([...(draft?.withdrawals.values() ?? [])].flat()))
  return members
    .filter(({ member_id }) => !draft?.registered.has(member_id))
    .map(({ member_id, member_name }) => {
      const theirs = draft?.withdrawals.get(member_id) ?? []
      const last = theirs.at(0)
      const date = mostFrequentDate(beforeMonth(theirs)) || agreedDays.get(member_id) || usual
      const withdrawDate = draft ? withdrawDateForDay(days, month, date) : ''
      return {
        memberId: member_id,
        memberName: member_name,
        withdrawDate,
        reqAmt: Number(last?.req_amt) || null,
        accountDesc: monthOf(withdrawDate),
        isDescTyped: false,
        lastWithdrawDate: toDashDate(last?.withdraw_date),
        lastCancelled: !!last && isCancelled(last),
        past: pastMonths(theirs, month),
        collected: collected.get(member_id) ?? [],
      }
    })
}

/** Preselected for registration. */
export const isProposed = ({ reqAmt, lastCancelled }: DraftRow): boolean => !!reqAmt && !lastCancelled

/** Months with another amount than the one to be drawn, and collected rentals: "10·11월 52,000원, 12월 실패, 11-19 회수". */
export function remarkOf({ reqAmt, past, collected }: DraftRow): string {
  if (!reqAmt) return ''
  const others = groupBy(
    past.filter(({ amount }) => amount !== reqAmt),
    ({ text }) => text,
  )
  const months = [...others].map(([text, all]) => `${all.map(({ number }) => number).join('·')}월 ${text}`)
  return [...months, ...collected].join(', ')
}

const MAX_NAMES = 5
/** Names, or the number of members if there are many. */
const nameSome = (names: readonly string[]): string =>
  names.length > MAX_NAMES ? `${names.length}명` : names.join(', ')

/** The remarks of rows with their members, small groups first. */
export function groupRemarks(rows: readonly DraftRow[], nameOf: (row: DraftRow) => string): string[] {
  const groups = groupBy(rows, remarkOf)
  groups.delete('')
  return [...groups]
    .sort(([, one], [, other]) => one.length - other.length)
    .map(([remark, all]) => `${remark}: ${nameSome(all.map(nameOf))}`)
}

export function buildDraftNotice(
  draft: WithdrawalDraft | null,
  rows: readonly DraftRow[],
  knowsDays = true,
): string {
  if (!draft) return '지난 출금을 불러오지 못했습니다. 금액을 직접 입력해 주세요.'
  const { size } = draft.registered
  const left = size && `이번 달에 이미 등록된 ${size}명은 목록에서 뺐습니다.`
  // Without rows there are no amounts or dates to explain.
  if (!rows.length) return left || ''
  const blank = rows.filter(({ reqAmt }) => !reqAmt)
  const filled = rows.length - blank.length
  const cancelled = rows.filter(({ lastCancelled }) => lastCancelled).length
  const dates = new Set(rows.flatMap(({ withdrawDate }) => withdrawDate || [])).size
  return [
    filled
      ? `${filled}명의 금액을 지난 출금에서 가져왔습니다.`
      : `지난 ${DRAFT_LOOKBACK_MONTHS}개월간 등록된 출금이 없어 금액을 채우지 못했습니다.`,
    filled &&
      blank.length &&
      `지난 출금이 없는 회원은 금액을 입력해주세요: ${nameSome(blank.map(({ memberName, memberId }) => `${memberName}(${memberId})`))}.`,
    left,
    cancelled && `지난 출금을 취소한 ${cancelled}명은 체크를 꺼 두었습니다.`,
    dates > 1 && `출금일은 회원이 지난번에 걷던 날로 각각 채웠습니다(${dates}개 날짜).`,
    !dates &&
      `${knowsDays ? '이번 달에는 신청할 수 있는 출금일이 남아 있지 않습니다.' : '신청할 수 있는 출금일을 불러오지 못했습니다.'} 출금일을 직접 고르세요.`,
  ]
    .filter(Boolean)
    .join(' ')
}
