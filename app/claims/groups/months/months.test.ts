import { expect, test } from 'vitest'
import type { ListedOxygenClaim } from '@bridge/server'
import { patientRow } from '../../oxygen/board/patient-row'
import { cycleText, monthsOf } from './months'

const claim = (num: number, home_start_date: string | null, fields: Partial<ListedOxygenClaim> = {}) =>
  patientRow({
    num,
    name: `환자${num}`,
    number: '5203141234567',
    receipt_type: '가정용',
    home_start_date,
    ...fields,
  })
const view = { year: 2026, receiptType: '', range: { start: '', end: '' } }
/** "month:claim" of all that are shown. */
const shown = (claims: ReturnType<typeof claim>[], wish: Partial<typeof view> = {}, today = '2026-05-28') =>
  monthsOf(claims, { ...view, ...wish }, today).flatMap((rows, index) =>
    rows.map(({ id }) => `${index + 1}:${id}`),
  )

test('a person is listed once a year, in the month whose use begins nearest to today', () => {
  const same = { name: '김하늘' }
  expect(shown([claim(1, '2026-03-01', same), claim(2, '2026-06-01', same)])).toEqual(['6:2'])
  expect(shown([claim(1, '2026-05-18', same), claim(2, '2026-06-07', same)])).toEqual(['5:1'])
  const namesake = { ...same, number: '6001012234567' }
  expect(shown([claim(1, '2026-03-01', same), claim(2, '2026-06-01', namesake)])).toEqual(['3:1', '6:2'])
  expect(shown([claim(1, '2025-12-31', same), claim(2, '2026-01-01', same)], { year: 2025 })).toEqual([
    '12:1',
  ])
})

test('the month depends only on dates of the claimed devices', () => {
  const mobile_start_date = '2026-02-01'
  const claims = [
    claim(1, null, { receipt_type: '동시접수', mobile_start_date }),
    claim(2, null, { mobile_start_date }),
    claim(3, '2026-04-01', { receipt_type: '' }),
    claim(4, '2026-04-01', { receipt_type: '휴대용', mobile_start_date }),
  ]
  expect(shown(claims)).toEqual(['2:1', '2:4'])
  expect(shown(claims, { receiptType: '휴대용' })).toEqual(['2:4'])
})

test.each([
  ['one day', { start: '2026-02-10', end: '2026-02-10' }, ['2:2']],
  ['an open end', { start: '2026-02-10', end: '' }, ['2:2', '3:3']],
  ['an open start', { start: '', end: '2026-02-10' }, ['1:1', '2:2']],
])('a range takes %s', (_, range, expected) => {
  const claims = [claim(1, '2026-01-31'), claim(2, '2026-02-10'), claim(3, '2026-03-01')]
  expect(shown(claims, { range })).toEqual(expected)
})

test.each([
  ['동시접수', '3차', '', '동시접수 3차/0차'],
  ['가정용', '2차', '4차', '가정용 4차'],
  ['휴대용', '', '', ''],
])('the cycle of %s %s %s reads %s', (receipt_type, home_count, mobile_count, expected) => {
  expect(cycleText(claim(1, null, { receipt_type, home_count, mobile_count }))).toBe(expected)
})
