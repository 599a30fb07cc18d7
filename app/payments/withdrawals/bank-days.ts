import type { CmsSchedule } from '@bridge/server'

/** A day on which withdrawals are possible ("YYYY-MM-DD"), and the deadline for ordering and cancelling them. */
export interface BankDay {
  day: string
  until: string
}

/** The bank writes "YYYYMMDD". */
export const toDashDate = (day: string | null | undefined): string =>
  (day ?? '').length === 8 ? day!.replace(/^(....)(..)/, '$1-$2-') : ''
export const toBankDate = (day: string): string => day.replaceAll('-', '')

export const bankDaysOf = (schedule: CmsSchedule | null): BankDay[] =>
  (schedule?.withdraw?.dates ?? []).map(({ date, deadlineDate, deadlineHour }) => ({
    day: toDashDate(date),
    until: `${toDashDate(deadlineDate)} ${deadlineHour}시까지 신청·취소할 수 있습니다.`,
  }))

/** Why the bank would refuse a day. Without its calendar every day passes, and the server decides. */
export const withdrawDateErrorFor = (days: readonly BankDay[], day: string): string =>
  !day || !days.length || days.some((one) => one.day === day)
    ? ''
    : '이 날짜는 신청할 수 없습니다. 주말·공휴일이거나 마감(전 영업일 17시)이 지났습니다.'

/** The first possible day of the month from `date` on. The last one if there is none, or if `date` is 0 (unknown). */
export function withdrawDateForDay(days: readonly BankDay[], month: string, date: number): string {
  const open = days.map(({ day }) => day).filter((day) => day.startsWith(month))
  return (date && open.find((day) => Number(day.slice(8)) >= date)) || (open.at(-1) ?? '')
}
