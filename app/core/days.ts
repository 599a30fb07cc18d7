import { dateTextFormatter } from './date-text'
import { todayInKorea } from './format'

/** Reckoning with days as forms and the server hold them: "YYYY-MM-DD", "" for none. They compare as texts. */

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

/** The first day of the month that lies `months` after that of the day. */
export function monthStart(day: string, months = 0): string {
  if (!isDay(day)) return ''
  const [year, month] = parts(day)
  return at(year, month + months, 1)
}

export const monthEnd = (day: string, months = 0): string => addDays(monthStart(day, months + 1), -1)

export const isMonthEnd = (day: string): boolean => isDay(day) && monthEnd(day) === day

/** The same day some months later, or earlier; the last one of a month that is too short. */
export function sameDay(day: string, months: number): string {
  const end = monthEnd(day, months)
  const same = end.slice(0, 8) + day.slice(8)
  return same > end ? end : same
}

/** For cycles that go by whole months: a last day leads to a last day, 28 February to 31 March. */
export const addMonths = (day: string, months: number): string =>
  isMonthEnd(day) ? monthEnd(day, months) : sameDay(day, months)

/** The last day of a period of so many months, such as a prescription's year. */
export const periodEnd = (start: string, months: number): string => {
  if (!isDay(start)) return ''
  const [year, month, date] = parts(start)
  return at(year, month + months, date - 1)
}

/** Days from one to the other; negative when the other is earlier. */
export const daysBetween = (from: string, to: string): number =>
  isDay(from) && isDay(to) ? Math.round((Date.parse(to) - Date.parse(from)) / 86_400_000) : NaN

/** Lists hold thousands of days, and few different ones. */
const plainDays = new Map<string, string>()
function plainDay(text: string): string {
  const known = plainDays.get(text)
  if (known !== undefined) return known
  const day = dateTextFormatter.stringify(dateTextFormatter.parse(text))
  plainDays.set(text, day)
  return day
}

/** The day, as forms hold it, of whatever a record has: a plain day as it stands, a moment by the Korean clock. */
export function dayOf(value: unknown): string {
  const text = String(value ?? '').trim()
  if (!/\dT\d/.test(text)) return plainDay(text.slice(0, 10))
  const moment = new Date(text)
  return Number.isNaN(moment.getTime()) ? '' : todayInKorea(moment)
}
