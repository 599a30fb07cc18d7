import { dateTextFormatter } from '@/core/text/date-text'

/** End dates of rental and prescription periods in local time. A date such as 30 February becomes 1 or 2 March. */
export const oneMonthEnd = (start: Date): Date =>
  new Date(start.getFullYear(), start.getMonth() + 1, start.getDate() - 1)

export const oneYearEnd = (start: Date): Date =>
  new Date(start.getFullYear() + 1, start.getMonth(), start.getDate() - 1)

export const monthEnd = (day: Date): Date => new Date(day.getFullYear(), day.getMonth() + 1, 0)

export const nextMonthSameDay = (day: Date): Date =>
  new Date(day.getFullYear(), day.getMonth() + 1, day.getDate())

/** Applies one of these functions to a date text: `endOf(oneYearEnd, '2024-02-29')`. Returns "" without a date. */
export function endOf(rule: (day: Date) => Date, day: string): string {
  const start = dateTextFormatter.parse(day)
  return start ? dateTextFormatter.stringify(rule(start)) : ''
}

/** The periods of an order, with the label of their last day. */
const LAST_DAYS = { rental: '대여 종료일', oxygen: '산소치료 처방종료일', diabetes: '당뇨 처방종료일' }
export type Period = keyof typeof LAST_DAYS
export const PERIODS = Object.keys(LAST_DAYS) as Period[]
/** "YYYY-MM-DD" or "" */
type Days<Of extends Period> = Record<`${Of}_start` | `${Of}_end`, string>

export const missingRentalDays = (days: Days<'rental'>) =>
  (['rental_start', 'rental_end'] as const).filter((day) => !days[day])

export function endsBeforeStart<Of extends Period>(days: Days<Of>, period: Of): boolean {
  const [start, end] = [days[`${period}_start`], days[`${period}_end`]]
  return end !== '' && end < start
}

export const backwardsText = (period: Period): string => `${LAST_DAYS[period]}이 시작일보다 빠릅니다.`

export { dayOf } from '@/core/text/days'
