/** How often patients are visited, as it is chosen and stored, in months. */
export const VISIT_CYCLE_MONTHS: Readonly<Record<string, number>> = {
  '1개월': 1,
  '2개월': 2,
  '3개월': 3,
  '6개월': 6,
  '1년': 12,
}

/**
 * The same day so many months later; one that the month lacks runs over into the next: 31 January leads to 2 or 3 March.
 * Days are "YYYY-MM-DD", "" for none.
 */
export function monthsOn(day: string, months: number): string {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(day)) return ''
  const [year, month, date] = day.split('-').map(Number)
  return new Date(Date.UTC(year, month - 1 + months, date)).toISOString().slice(0, 10)
}

/** When a unit is next due that was rented or inspected on the day; "" where nobody knows. */
export const nextVisit = (day: string, cycle: string): string =>
  Object.hasOwn(VISIT_CYCLE_MONTHS, cycle) ? monthsOn(day, VISIT_CYCLE_MONTHS[cycle]) : ''
