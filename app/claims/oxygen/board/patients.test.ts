/*
 * Tests the shared list of oxygen claims and the choice of one claim per patient. A fake server
 * answers each list request through `read`, which the tests replace to simulate changed data,
 * failures or a change of user. The list is a module-wide object, so its rows carry over from one
 * test to the next, and tests load their own data first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ListedOxygenClaim } from '@bridge/server'
import { $globalState, session } from '@/core'
import { fakeServer } from '@/testing/fake-server'
import { oxygenPatients, patientRow } from './patients'
import { candidatesOf, isPatientInSelectedMonth, latestUsage, latestWith, pickOne } from './picking'

/**
 * The defaults describe one person with one order, so claims belong together unless a test
 * overrides the name, number or order.
 */
const claim = (num: number, fields: Partial<ListedOxygenClaim> = {}): ListedOxygenClaim => ({
  num,
  order_id: 7,
  name: '김하늘',
  number: '5203141234567',
  receipt_type: '가정용',
  ...fields,
})
const home = (num: number, home_start_date: string, home_end_date: string, fields = {}) =>
  patientRow(claim(num, { home_start_date, home_end_date, ...fields }))

let read: () => ListedOxygenClaim[] | Promise<ListedOxygenClaim[]>
beforeEach(() => {
  $globalState.company_key = 1
  // Accepted claims that await recording are kept here and would otherwise alter the stages in
  // later tests.
  localStorage.clear()
  fakeServer({
    'GET /getAllOxygenPatients': async () => ({ data: await read() }),
    'POST /claimCrawlResult': () => {
      // Recording fails, so accepted claims stay unrecorded while the list is loaded.
      throw new Error('away')
    },
  })
})
afterEach(() => vi.restoreAllMocks())

test('parallel loads cause two requests, and the last response counts', async () => {
  const answers = [[claim(1)], [claim(1), claim(2)]]
  const reads = vi.fn(() => answers.shift()!)
  read = reads
  // The first call starts a request and the other two share a second one. Its answer, with two
  // claims, is the one that remains.
  await Promise.all([oxygenPatients.load(), oxygenPatients.load(), oxygenPatients.load({ silent: true })])
  expect([reads.mock.calls.length, oxygenPatients.rows.length, oxygenPatients.isLoading]).toEqual([
    2,
    2,
    false,
  ])
})

test('a reload replaces only rows that have changed', async () => {
  read = () => [claim(1), claim(2)]
  await oxygenPatients.load()
  const before = oxygenPatients.rows
  await oxygenPatients.load()
  // With equal data even the array stays the same object, not just its rows.
  expect(oxygenPatients.rows).toBe(before)
  read = () => [claim(1), claim(2, { status: '청구완료' })]
  await oxygenPatients.load()
  expect(oxygenPatients.rows.map((row, at) => row === before[at])).toEqual([true, false])
})

test('accepted claims show their next stage before our server has recorded them', async () => {
  const accepted = { orderId: 7, claimType: 'oxygen' }
  // Claim 1 moves on from 청구등록 to 청구완료. For claim 2 the next stage would be 청구등록, which ranks
  // below the 청구완료 it already has, so it is left alone.
  const kept = [
    { ...accepted, claimDataId: 1, step: '청구등록' },
    { ...accepted, claimDataId: 2, step: '위임내역등록' },
  ]
  localStorage.setItem('acceptedClaims_1', JSON.stringify(kept))
  read = () => [
    claim(1, { status: '청구등록' }),
    claim(2, { status: '청구완료' }),
    claim(3, { status: '환자등록' }),
  ]
  await oxygenPatients.load()
  expect(oxygenPatients.rows.map(({ status }) => status)).toEqual(['청구완료', '청구완료', '환자등록'])
})

test('a failure keeps the rows; another company sees neither them nor a late response', async () => {
  read = () => [claim(1)]
  await oxygenPatients.load()
  read = () => Promise.reject(new Error('away'))
  await oxygenPatients.load()
  expect([oxygenPatients.rows.length, Boolean(oxygenPatients.error)]).toEqual([1, true])

  // The session changes while the request is under way. That clears the rows at once, and the
  // response is then dropped because it belongs to the earlier session.
  read = () => (session.number++, [claim(1)])
  await oxygenPatients.load()
  expect(oxygenPatients.rows).toEqual([])
})

test('a patient is listed with the nearest claim, the latest, or the one with the document', () => {
  const rows = [
    home(1, '2026-01-01', '2026-01-31', { home_count: '9차', tax_invoice: 'A' }),
    home(2, '', ''),
    home(3, '2026-02-01', '2026-02-28', { home_count: '10차', number: '520314-1234567' }),
    home(4, '2026-05-01', '2026-05-31', { home_count: '1차' }),
    home(5, '2026-05-01', '2026-05-31', { order_id: 8 }),
    home(6, '2026-05-01', '2026-05-31', { name: '가온' }),
  ]
  // Claim 3 ended 10 days before the given date, while claim 4 starts 52 days after it. The hyphen
  // in the number of claim 3 does not make it another person, but another order (5) or name (6) is
  // listed separately.
  expect(candidatesOf(rows, '2026-03-10').map(({ id }) => id)).toEqual([6, 3, 5])
  // Claim 4 wins by its dates in May, although its count of 1차 is lower than the 10차 of claim 3.
  expect(pickOne(rows, latestUsage)[0].id).toBe(4)
  expect(pickOne(rows, latestWith('taxInvoice'))[0].id).toBe(1)
  // No claim has a cash receipt here. The choice then falls on claim 3, which has the highest
  // count, rather than on the later claim 4.
  expect(pickOne(rows, latestWith('cashReceipt'))[0].id).toBe(3)
})

test.each([
  ['any month', { year: '', month: '' }, true],
  ['its beginning', { year: 2026, month: 1 }, true],
  ['that month of every year', { year: '', month: 1 }, true],
  ['its end', { year: 2026, month: 2 }, false],
  ['the other device', { year: 2025, month: '' }, false],
] as const)('a claim belongs to %s: %o %s', (_, choice, expected) => {
  // The claim is for the home device, so its start in January 2026 decides. The end in February
  // and the start date of the mobile device do not count.
  const row = home(1, '2026-01-15', '2026-02-14', { mobile_start_date: '2025-12-01' })
  expect(isPatientInSelectedMonth(row, choice)).toBe(expected)
})
