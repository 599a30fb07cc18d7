import { dateTextFormatter } from './date-text'
import { todayInKorea } from './format'

/** Date arithmetic on "YYYY-MM-DD" texts, as forms and the server store them; "" is no date. They sort as texts. */

const two = (number: number) => String(number).padStart(2, '0')
const parts = (day: string) => day.split('-').map(Number) as [year: number, month: number, day: number]
const isDay = (day: string) => /^\d{4}-\d{2}-\d{2}$/.test(day)

const textOfDate = (date: Date) =>
  `${date.getUTCFullYear()}-${two(date.getUTCMonth() + 1)}-${two(date.getUTCDate())}`
const at = (year: number, month: number, day: number) => textOfDate(new Date(Date.UTC(year, month - 1, day)))

export function addDays(day: string, count: number): string {
  if (!isDay(day)) return ''
  const [year, month, date] = parts(day)
  return at(year, month, date + count)
}

/** The first day of the month, `months` later. */
export function monthStart(day: string, months = 0): string {
  if (!isDay(day)) return ''
  const [year, month] = parts(day)
  return at(year, month + months, 1)
}

export const monthEnd = (day: string, months = 0): string => addDays(monthStart(day, months + 1), -1)

export const isMonthEnd = (day: string): boolean => isDay(day) && monthEnd(day) === day

/** The same day `months` later. A month that is too short gives its last day. */
export function sameDay(day: string, months: number): string {
  const end = monthEnd(day, months)
  const same = end.slice(0, 8) + day.slice(8)
  return same > end ? end : same
}

/** For monthly cycles: the last day of a month gives a last day, 28 February → 31 March. */
export const addMonths = (day: string, months: number): string =>
  isMonthEnd(day) ? monthEnd(day, months) : sameDay(day, months)

/** The last day of a period of `months`, such as a prescription's year. */
export const periodEnd = (start: string, months: number): string => {
  if (!isDay(start)) return ''
  const [year, month, date] = parts(start)
  return at(year, month + months, date - 1)
}

/** Negative if `to` is earlier, NaN if a day is missing. */
export const daysBetween = (from: string, to: string): number =>
  isDay(from) && isDay(to) ? Math.round((Date.parse(to) - Date.parse(from)) / 86_400_000) : NaN

/** Cached, because lists hold thousands of dates but few different ones. */
const parsedDays = new Map<string, string>()
function plainDay(text: string): string {
  const known = parsedDays.get(text)
  if (known !== undefined) return known
  const day = dateTextFormatter.stringify(dateTextFormatter.parse(text))
  parsedDays.set(text, day)
  return day
}

/** The "YYYY-MM-DD" of a record's date or timestamp. Timestamps give the day in Korea. */
export function dayOf(value: unknown): string {
  const text = String(value ?? '').trim()
  if (!/\dT\d/.test(text)) return plainDay(text.slice(0, 10))
  const moment = new Date(text)
  return Number.isNaN(moment.getTime()) ? '' : todayInKorea(moment)
}
