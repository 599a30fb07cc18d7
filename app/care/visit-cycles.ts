/** Months per visit cycle. The keys are stored. */
export const VISIT_CYCLE_MONTHS: Readonly<Record<string, number>> = {
  '1개월': 1,
  '2개월': 2,
  '3개월': 3,
  '6개월': 6,
  '1년': 12,
}

/**
 * The same day some months later. If the month lacks that day, the date runs over into the next: one month after 31 January is
 * 2 or 3 March. Dates are "YYYY-MM-DD", "" for none.
 */
export function addMonths(day: string, months: number): string {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(day)) return ''
  const [year, month, date] = day.split('-').map(Number)
  return new Date(Date.UTC(year, month - 1 + months, date)).toISOString().slice(0, 10)
}

/** The next due date after a rental start or an inspection. "" if date or cycle is unknown. */
export const nextVisit = (day: string, cycle: string): string =>
  Object.hasOwn(VISIT_CYCLE_MONTHS, cycle) ? addMonths(day, VISIT_CYCLE_MONTHS[cycle]) : ''
