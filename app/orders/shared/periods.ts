import { dateTextFormatter } from '@/core/text/date-text'

/** Ends of rental and prescription periods, by the local calendar. A day beyond a month's end runs on into the next. */
export const oneMonthEnd = (start: Date): Date =>
  new Date(start.getFullYear(), start.getMonth() + 1, start.getDate() - 1)

export const oneYearEnd = (start: Date): Date =>
  new Date(start.getFullYear() + 1, start.getMonth(), start.getDate() - 1)

export const monthEnd = (day: Date): Date => new Date(day.getFullYear(), day.getMonth() + 1, 0)

export const nextMonthSameDay = (day: Date): Date =>
  new Date(day.getFullYear(), day.getMonth() + 1, day.getDate())

/** One of these rules for a day as forms hold it: `endOf(oneYearEnd, '2024-02-29')`. No day has no end. */
export function endOf(rule: (day: Date) => Date, day: string): string {
  const start = dateTextFormatter.parse(day)
  return start ? dateTextFormatter.stringify(rule(start)) : ''
}

export { dayOf } from '@/core/text/days'
