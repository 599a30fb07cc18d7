/*
 * Checks how the claims of one patient are folded into a single row, and which claims belong to a
 * month of the board. The same rows go through three ways of choosing, so the id that is left
 * shows which rule decided. Today is passed in as an argument, so no clock is faked.
 */
import { expect, test } from 'vitest'
import {
  getClaimRelevantEndDate,
  groupPatientsByField,
  groupPatientsByIdentity,
  groupPatientsByLatestUsage,
} from './folding'
import { isDateRangeInFilteredMonth, isPatientInSelectedMonth } from './month-filter'

const claim = (id: number, homeEndDate: string, more = {}) => ({
  ...{ id, name: '김하늘', number: '5001011234567', orderId: 1, taxInvoice: '', receiptType: '가정용' },
  ...{ homeEndDate, mobileEndDate: '', endDate: '', homeCount: '', mobileCount: '' },
  ...more,
})
type Claim = ReturnType<typeof claim>

test.each<[string, Partial<Claim>, string]>([
  ['the later end of both devices', { receiptType: '동시접수', mobileEndDate: '2024-03-31' }, '2024-03-31'],
  ['the end of its own device', { receiptType: '가정용', mobileEndDate: '2024-03-31' }, '2024-03-10'],
  ['what there is', { receiptType: '휴대용' }, '2024-03-10'],
  ['the prescription', { homeEndDate: '', endDate: '2024-12-31' }, '2024-12-31'],
  ['nothing', { homeEndDate: '' }, ''],
])('a claim is placed by %s', (_, fields, expected) => {
  // The base claim ends at home on 2024-03-10 and `fields` override it. A '휴대용' claim without a
  // mobile end therefore still falls back to the home end.
  expect(getClaimRelevantEndDate(claim(1, '2024-03-10', fields))).toBe(expected)
})

test('the claims of one patient fold to one of them; namesakes and other orders stay apart', () => {
  // Claims 1 to 4 share name, number and order; claim 5 differs in its number, claim 6 in its
  // order.
  const rows = [
    claim(1, '', { homeCount: '9차' }),
    claim(2, '2024-05-31', { homeCount: '5차', taxInvoice: '7' }),
    claim(3, '2024-03-31', { mobileCount: '12차' }),
    claim(4, '2024-04-30', { homeCount: '4차', taxInvoice: '6' }),
    claim(5, '2024-01-31', { number: '6001011234567' }),
    claim(6, '2024-01-31', { orderId: 2 }),
  ]
  const ids = (folded: { id: number }[]) => folded.map(({ id }) => id)
  // Both neighbours are fifteen days away: the first one stays.
  expect(ids(groupPatientsByIdentity(rows, '2024-04-15'))).toEqual([3, 5, 6])
  // One day later, March 31 is 16 days away and April 30 only 14. Claim 1 has no end and must give
  // way although it stands first.
  expect(ids(groupPatientsByIdentity(rows, '2024-04-16'))).toEqual([4, 5, 6])
  expect(ids(groupPatientsByLatestUsage(rows))).toEqual([2, 5, 6])
  // Only claims 2 and 4 have an invoice, so cycle 5 wins over cycle 4; the higher cycles 9 and 12
  // are not considered.
  expect(ids(groupPatientsByField(rows, 'taxInvoice'))).toEqual([2, 5, 6])
  expect(ids(groupPatientsByField(rows.slice(2), 'taxInvoice'))).toEqual([4, 5, 6])
  expect(groupPatientsByLatestUsage(rows).map(({ _groupCount }) => _groupCount)).toEqual([
    4,
    undefined,
    undefined,
  ])
})

test('a month of the board holds the claims whose use begins in it', () => {
  const row = {
    receiptType: '가정용',
    homeStartDate: '2023-12-01',
    mobileStartDate: '2024-03-01',
    startDate: '',
  }
  const isIn = (year: string, month: string, more = {}) =>
    isPatientInSelectedMonth({ ...row, ...more }, { year, month })
  // For '가정용' only the home start counts, so the mobile start in March 2024 puts the claim in no
  // month.
  expect([isIn('', ''), isIn('2023', '12'), isIn('', '12'), isIn('2024', ''), isIn('2024', '3')]).toEqual([
    ...[true, true, true, false, false],
  ])
  expect(isIn('2024', '3', { receiptType: '동시접수' })).toBe(true)
  expect(isIn('2024', '3', { receiptType: '', startDate: '2024-03-31' })).toBe(true)
  const march = { year: 2024, month: 3 }
  // An empty start passes here, whereas a claim with an empty start is in no filtered month.
  expect(['', '2024-03-31', '2024-04-01'].map((day) => isDateRangeInFilteredMonth(day, march))).toEqual([
    ...[true, true, false],
  ])
})
