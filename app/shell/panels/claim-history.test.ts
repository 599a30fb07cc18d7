/*
 * Checks the order of the claim history and the texts made for display, using records that hold
 * little beyond the fields under test.
 */
import { expect, test } from 'vitest'
import { claimHistory } from './claim-history'

test('sorts by the highest count; without counts the order stays', () => {
  // Counts compare as numbers: as text, "3차" would sort above "12차". Record 3 has no count, so it
  // gets 0 and comes last.
  const records = [
    { num: 1, status: '청구완료', home_count: '3차', mobile_count: null },
    {
      num: 2,
      status: '',
      home_count: '2차',
      mobile_count: '12차',
      start_date: '2026-01-02',
      end_date: '2026-06-30',
    },
    { num: 3, status: '환자등록', start_date: '2026-01-02' },
  ]
  expect(claimHistory(records)).toEqual([
    { id: 2, maxCount: 12, statusText: '-', prescriptionPeriod: '2026. 01. 02. ~ 2026. 06. 30.' },
    { id: 1, maxCount: 3, statusText: '청구완료', prescriptionPeriod: '' },
    { id: 3, maxCount: 0, statusText: '환자등록', prescriptionPeriod: '' },
  ])
  expect(claimHistory([{ num: 5 }, { num: 4 }]).map(({ id }) => id)).toEqual([5, 4])
})

test('the first claim of a renewed prescription comes before the twelfth of the old one', () => {
  // Claim 12 starts before the newest date, so it goes last although 12 is more than 1.
  const records = [
    { num: 12, home_count: '12차', start_date: '2025-11-23' },
    { num: 13, home_count: '1차', start_date: '2026-11-23' },
  ]
  expect(claimHistory(records).map(({ id }) => id)).toEqual([13, 12])
})
