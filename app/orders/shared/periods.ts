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

export { dayOf } from '@/core/text/days'
