/*
 * Checks the date arithmetic on "YYYY-MM-DD" texts, above all where months differ in length.
 * `addMonths` keeps a month's end at the end, while `sameDay` keeps the day's number as far as the
 * month allows; an empty day stays empty.
 */
import { expect, test } from 'vitest'
import { addDays, addMonths, daysBetween, isMonthEnd, monthEnd, monthStart, periodEnd, sameDay } from './days'

// 28 February moves to 31 March in 2023 but to 28 March in 2024, when it isn't the month's last
// day.
test.each([
  ['2024-01-31', 1, '2024-02-29'],
  ['2024-02-29', 1, '2024-03-31'],
  ['2024-02-28', 1, '2024-03-28'],
  ['2023-02-28', 1, '2023-03-31'],
  ['2024-03-30', 1, '2024-04-30'],
  ['2024-01-30', 1, '2024-02-29'],
  ['2024-12-15', 1, '2025-01-15'],
  ['2024-01-15', -1, '2023-12-15'],
  ['', 1, ''],
])('%s and %i months is %s', (day, months, expected) => expect(addMonths(day, months)).toBe(expected))

// From 29 February 2024, "2029-02-29" sorts after the month's end "2029-02-28", so the end is
// taken.
test.each([
  ['2027-02-28', -1, '2027-01-28'],
  ['2027-02-28', 60, '2032-02-28'],
  ['2024-02-29', 60, '2029-02-28'],
  ['2026-12-31', -3, '2026-09-30'],
  ['', 1, ''],
])('the same day as %s, %i months later, is %s', (day, months, expected) =>
  expect(sameDay(day, months)).toBe(expected),
)

test('days, months and periods continue across the ends of months and years', () => {
  expect(addDays('2026-12-31', 1)).toBe('2027-01-01')
  expect([monthStart('2024-12-10', 1), monthEnd('2024-12-10', 1)]).toEqual(['2025-01-01', '2025-01-31'])
  expect([isMonthEnd('2024-02-28'), isMonthEnd('2024-02-29'), isMonthEnd('')]).toEqual([false, true, false])
  expect([periodEnd('2024-03-15', 12), periodEnd('2024-02-29', 12)]).toEqual(['2025-03-14', '2025-02-28'])
  expect([daysBetween('2026-12-30', '2027-01-02'), daysBetween('', '2027-01-02')]).toEqual([3, NaN])
})
