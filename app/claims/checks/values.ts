import { amountOf } from '@bridge/imports/numbers'
import { addDays, dayOf } from '@/core/text/days'

export const isBlankValue = (value: unknown): boolean =>
  value === null || value === undefined || !String(value).trim()
/** The first ten characters. A timestamp gives its day in Korea. */
export const dayPart = (value: unknown): string => {
  const text = String(value ?? '')
  return text.includes('T') ? dayOf(text) : text.slice(0, 10)
}
export const latestDay = (days: readonly unknown[]): string => days.map(dayPart).sort().at(-1) ?? ''
export const isIsoDay = (value: unknown): boolean => /^\d{4}-\d{2}-\d{2}$/.test(dayPart(value))

/** Whether both are valid dates and the first is later. */
export const isAfter = (one: unknown, other: unknown): boolean =>
  isIsoDay(one) && isIsoDay(other) && dayPart(one) > dayPart(other)

export type Period = [start: unknown, end: unknown]
export const periodsOverlap = ([start, end]: Period, [otherStart, otherEnd]: Period): boolean =>
  [start, end, otherStart, otherEnd].every(isIsoDay) &&
  dayPart(start) <= dayPart(otherEnd) &&
  dayPart(otherStart) <= dayPart(end)

/** First and last day for which the supplies last; null if the start or the number of days is missing. */
export function diabetesUsePeriod(claim: {
  use_start_date?: unknown
  payment_days?: unknown
}): [string, string] | null {
  const start = dayPart(claim.use_start_date)
  const days = amountOf(claim.payment_days) ?? 0
  return isIsoDay(start) && days > 0 ? [start, addDays(start, days - 1)] : null
}
