import { dateTextFormatter } from '@/core/date-text'
import { todayInKorea } from '@/core/format'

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

/** The day, as forms hold it, of whatever a record has: a plain day as it stands, a moment by the Korean clock. */
export function dayOf(value: unknown): string {
  const text = String(value ?? '').trim()
  if (!/\dT\d/.test(text)) return dateTextFormatter.stringify(dateTextFormatter.parse(text.slice(0, 10)))
  const moment = new Date(text)
  return Number.isNaN(moment.getTime()) ? '' : todayInKorea(moment)
}
