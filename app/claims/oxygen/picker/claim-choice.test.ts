/*
 * Checks the claim lists: which claims a period filter takes, how selection survives hiding, which
 * claims are offered for continuation, and how they are sorted or grouped by day. The rows are
 * built by patientRow from stored column names, and the expectations compare ids, which come from
 * `num`.
 */
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { patientRow } from '../board/patient-row'
import { offeredClaims, sortClaims, type ClaimOrder } from '../schedule/offered-claims'
import { daysWithData } from '../schedule/recent-claims'
import { isPatientInFilterRange, useClaimChoice } from './claim-choice'

const row = (num: number, fields = {}) =>
  patientRow({ num, order_id: 7, name: '김하늘', number: '5203141234567', receipt_type: '가정용', ...fields })
const home = (home_start_date: string, home_end_date: string, more = {}) =>
  row(1, { home_start_date, home_end_date, ...more })

// A period matches if it touches the month, so one day is enough. An empty year accepts that month
// in any year, which is why the winter period has to match both December and January across the
// turn of the year.
test.each([
  ['a period that begins on its last day', home('2024-03-31', '2024-04-30'), 2024, 3, true],
  ['one that ended the day before', home('2024-02-01', '2024-02-29'), 2024, 3, false],
  [
    'the portable period of a portable device',
    home('2024-03-01', '2024-03-31', { receipt_type: '휴대용' }),
    2024,
    3,
    false,
  ],
  [
    'either period of both',
    home('2024-01-01', '2024-01-31', {
      receipt_type: '동시접수',
      mobile_start_date: '2024-03-01',
      mobile_end_date: '2024-03-31',
    }),
    2024,
    3,
    true,
  ],
  ['a winter: January of any year', home('2023-11-10', '2024-02-09'), '', 1, true],
  ['a winter: December of any year', home('2023-11-10', '2024-02-09'), '', 12, true],
  ['a winter: no June', home('2023-11-10', '2024-02-09'), '', 6, false],
  ['a year', home('2023-12-31', '2024-01-30'), 2024, '', true],
  ['no whole period', home('2024-03-01', ''), 2024, '', false],
] as const)('the filter takes %s', (_, claim, year, month, expected) => {
  expect(isPatientInFilterRange(claim, { year, month })).toBe(expected)
})

test('hidden claims keep their selection, but are not counted', () => {
  const rows = [
    home('2024-03-01', '2024-03-31'),
    row(2, { name: '이바다' }),
    row(3, { receipt_type: '휴대용' }),
  ]
  // The scope lets the composable run outside a component.
  const list = effectScope().run(() =>
    useClaimChoice(
      () => rows,
      { year: '', month: '' },
      () => '',
    ),
  )!
  const ids = () => list.selected.map(({ id }) => id)
  expect(ids()).toEqual([1, 2, 3])
  list.search = '바다'
  expect(ids()).toEqual([2])
  list.search = ''
  list.filter.receiptType = '휴대용'
  // Deselects only the rows visible under the filter, here row 3. Rows 1 and 2 are hidden and stay
  // selected.
  list.select(list.rows, false)
  list.filter.receiptType = ''
  expect(ids()).toEqual([1, 2])
})

test('for each kind of device, the claim nearest to today can be continued, unless the insurer has it', () => {
  const home = (home_end_date: string) => ({ receipt_type: '가정용', home_end_date, status: '청구완료' })
  const portable = (mobile_end_date: string) => ({
    receipt_type: '휴대용',
    mobile_end_date,
    status: '청구완료',
  })
  // Row 2 beats row 1 because it ends nearer to 2024-04-02. Row 3 is a different kind of device,
  // so it does not compete with them. Row 5 is not completed and is left out, and row 6 shows that
  // a general end date is enough.
  const rows = [
    row(1, { order_id: 7, ...home('2024-02-29') }),
    row(2, { order_id: 7, ...home('2024-03-31') }),
    row(3, { order_id: 7, ...portable('2024-03-31') }),
    row(4, { order_id: 8, ...home('2024-03-31') }),
    row(5, { order_id: 8, ...portable('2024-03-31'), status: '청구등록' }),
    row(6, { order_id: 9, status: '청구완료', end_date: '2024-03-31' }),
  ]
  expect(offeredClaims(rows, '2024-04-02').map(({ id }) => id)).toEqual([2, 3, 4, 6])
})

test('offered claims are sorted', () => {
  const rows = [
    row(4, { name: '나', status: '청구완료', home_start_date: '2024-03-01' }),
    row(2, { name: '가', status: '서류준비', home_start_date: '2024-05-01' }),
    row(3, { name: '나', status: '청구완료' }),
  ]
  const order = (key: ClaimOrder) => sortClaims(rows, key).map(({ id }) => id)
  // Rows 3 and 4 share a name and keep that order in both name directions, although the input has
  // 4 first. By claim date, the row without a start date comes last.
  expect([order('default'), order('asc'), order('desc'), order('latest'), order('claimDate')]).toEqual([
    [2, 3, 4],
    [2, 3, 4],
    [3, 4, 2],
    [4, 3, 2],
    [2, 4, 3],
  ])
})

test('completed claims are grouped by Korean date, newest first', () => {
  const done = (num: number, claim_completed_at: string, more = {}) =>
    row(num, { status: '청구완료', claim_completed_at, ...more })
  // Korea is nine hours ahead of UTC: row 1 falls on 04-01 at 00:30, row 4 on 03-31 at 23:30 and
  // so outside April. Rows 2 and 3 share 04-17.
  const rows = [
    done(1, '2024-03-31T15:30:00.000Z'),
    done(2, '2024-04-16T15:00:00.000Z'),
    done(3, '2024-04-17T01:00:00.000Z'),
    done(4, '2024-03-31T14:30:00.000Z'),
    row(5, { status: '청구등록', updated_at: '2024-04-17T01:00:00.000Z' }),
  ]
  const found = (filter = {}) =>
    daysWithData(rows, '2024-04', { search: '', receiptType: '', ...filter }).map(
      ({ date, items }) => `${date}: ${items.map(({ id }) => id)}`,
    )
  expect(found()).toEqual(['2024-04-17: 3,2', '2024-04-01: 1'])
  // Days whose claims are all filtered out disappear instead of staying as empty groups.
  expect([found({ search: '바다' }), found({ receiptType: '휴대용' })]).toEqual([[], []])
})
