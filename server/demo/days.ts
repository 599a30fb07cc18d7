/** The day that is `days` later, or earlier if negative. */
export function dayAfter(day: string, days: number): string {
  const [year, month, date] = day.split('-').map(Number)
  return new Date(Date.UTC(year, month - 1, date + days)).toISOString().slice(0, 10)
}

export const daysBetween = (from: string, to: string) =>
  Math.round((Date.parse(to) - Date.parse(from)) / 86_400_000)

/** The last day of the month, or of the month that is `months` later. */
export function endOfMonth(day: string, months = 0): string {
  const [year, month] = day.split('-').map(Number)
  return new Date(Date.UTC(year, month + months, 0)).toISOString().slice(0, 10)
}

/** The same day `months` later. Shorter months end earlier: 31 January gives 28 February. */
export function monthsOn(day: string, months: number): string {
  const last = endOfMonth(`${day.slice(0, 7)}-01`, months)
  return `${last.slice(0, 7)}-${day.slice(8) > last.slice(8) ? last.slice(8) : day.slice(8)}`
}

/** 0 is Sunday. */
export const weekdayOf = (day: string) => new Date(day).getUTCDay()

/** The day itself, or the next Monday: offices are closed at weekends. */
export const workday = (day: string) => dayAfter(day, [1, 0, 0, 0, 0, 0, 2][weekdayOf(day)])
