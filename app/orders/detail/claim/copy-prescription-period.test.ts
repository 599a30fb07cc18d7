/*
 * Compares the claims before and after a change and checks which period the order ends up with.
 */
import { expect, test } from 'vitest'
import type { AnyClaim } from '@/claims'
import { copyPrescriptionPeriod } from './copy-prescription-period'

const claimOf = (num: number, start_date: string, end_date: string | null) =>
  ({ num, start_date, end_date }) as AnyClaim
const first = claimOf(1, '2025-03-01', '2026-02-28')
const second = claimOf(2, '2026-03-01', '2027-02-28')

// In the second row the claim has no end, so the order keeps 2026-01-31 and only its start moves.
// null as the expected value means that both dates stay as they were.
test.each([
  ['a new claim with a new prescription', [first], [second, first], '2026-03-01 2027-02-28'],
  ['a correction of the newest claim', [second], [claimOf(2, '2026-03-05', null)], '2026-03-05 2026-01-31'],
  ['a correction of an older claim', [second, first], [second, claimOf(1, '2025-01-01', null)], null],
  ['the newest claim was deleted', [second, first], [first], null],
])('the order gets the period of the prescription: %s', (_, before, now, expected) => {
  const fields = { oxygen_start: '2025-02-01', oxygen_end: '2026-01-31' }
  copyPrescriptionPeriod(fields, before, now)
  expect(`${fields.oxygen_start} ${fields.oxygen_end}`).toBe(expected ?? '2025-02-01 2026-01-31')
})
