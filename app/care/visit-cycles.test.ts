/*
 * Checks that due dates run over the end of a short month, and that an unknown day or cycle gives
 * "".
 */
import { expect, test } from 'vitest'
import { nextVisit } from './visit-cycles'

// 30 November and three months make 30 February 2027, two days past its end: 2 March.
test.each([
  ['2024-01-31', '1개월', '2024-03-02'],
  ['2023-01-31', '1개월', '2023-03-03'],
  ['2024-01-31', '1년', '2025-01-31'],
  ['2026-11-30', '3개월', '2027-03-02'],
  ['2026-11-30', '', ''],
  ['2026-11-30', '2주', ''],
  ['', '1개월', ''],
])('%s and %s: %s', (day, cycle, next) => expect(nextVisit(day, cycle)).toBe(next))
