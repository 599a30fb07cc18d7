const two = (part: number) => String(part).padStart(2, '0')

export const dayText = (year: number, month: number, date: number) => `${year}-${two(month)}-${two(date)}`

/** 46027 → "2026-01-05" */
export const dayOfCount = (count: number) =>
  new Date((Math.floor(count + 1e-9) - 25_569) * 86_400_000).toISOString().slice(0, 10)

/** "YYYY-MM-DD"; null for a day that does not exist. */
function day(year: number, month: number, date: number): string | null {
  const isThere =
    year >= 1800 && month >= 1 && month <= 12 && date >= 1 && date <= new Date(year, month, 0).getDate()
  return isThere ? dayText(year, month, date) : null
}

/** Serial numbers accepted as days: 1954 to 2119. */
const COUNTED = [20_000, 80_000]

/**
 * Parses a day as "YYYY-MM-DD": "2024. 1. 5", "24.1.5", "20240105", "240105", "20240105143000" or the serial number of a day.
 * Null for other texts and for days that do not exist.
 */
export function dayOfText(written: unknown): string | null {
  const text = String(written ?? '').trim()
  const apart = /^(\d{4}|\d\d)\s?[-./년\s]\s?(\d{1,2})\s?[-./월\s]\s?(\d{1,2})(?!\d)/.exec(text)
  const together = /^(\d{4}|\d\d)(\d\d)(\d\d)(\d{4}(\d\d)?)?(?!\d)/.exec(text)
  const [, year, month, date] = (apart ?? together ?? []).map(Number)
  if (month) return day(year < 100 ? year + (year < 50 ? 2000 : 1900) : year, month, date)
  const count = /^\d{5}(\.\d+)?$/.test(text) ? Number(text) : 0
  return count < COUNTED[0] || count > COUNTED[1] ? null : dayOfCount(count)
}
