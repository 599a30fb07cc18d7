/*
 * Checks how the claim history is sorted, grouped by prescription and year, searched for
 * duplicates and labelled. Small histories are built with `entry`, which fills in whatever a case
 * leaves out, and results are mostly compared as lists of ids.
 */
import { describe, expect, test } from 'vitest'
import {
  claimCycles,
  claimOrder,
  countLabel,
  findDuplicateClaim,
  groupHistory,
  historyOf,
  type HistoryEntry,
} from './history'
import { blankClaim, type OxygenClaimForm } from './record'

/**
 * Passed in as the current day, so that the results don't depend on when the tests run.
 */
const TODAY = '2025-06-15'
/**
 * The creation day follows the id, so id 3 is created on 2025-01-03. This holds for ids of one
 * digit.
 */
const entry = (
  id: number,
  fields: Partial<OxygenClaimForm> = {},
  createdOn = `2025-01-0${id}`,
): HistoryEntry => ({
  id,
  createdOn,
  isReplaced: false,
  typeChangedOn: '',
  claim: blankClaim({ receiptType: '가정용', ...fields }),
})
const ids = (entries: HistoryEntry[]) => entries.map(({ id }) => id)

// Claims without the sorted value come last in both directions: 3 and 4 have no usage start and
// follow 1 and 2 either way. By count, 9차 precedes 2차 and 1차. Claim 2 has both a tax invoice and a
// cash receipt, so it comes last when unissued claims go first.
test.each([
  ['default' as const, [3, 2, 1, 4]],
  ['usageDesc' as const, [2, 1, 3, 4]],
  ['usageAsc' as const, [1, 2, 3, 4]],
  ['billingDesc' as const, [1, 2, 3, 4]],
  ['createdDesc' as const, [4, 3, 2, 1]],
  ['unissuedFirst' as const, [3, 1, 4, 2]],
])('sorted by "%s"', (key, expected) => {
  const history = [
    entry(1, { homeStartDate: '2025-01-01', homeCount: '9차', oxygenDate: '2025-01-02' }),
    entry(2, {
      homeStartDate: '2025-03-01',
      homeCount: '2차',
      oxygenDate: '2025-05-02',
      taxInvoice: '1',
      cashReceipt: '1',
    }),
    entry(3, { renewalHome: true, homeCount: '1차' }),
    entry(4),
  ]
  expect(ids(history.sort(claimOrder(key, TODAY)))).toEqual(expected)
})

describe('prescriptions', () => {
  // Claim 4 is the special case: it was issued in June 2024, between the renewals of claims 2 and
  // 3, but its usage starts in 2025. Claim 5 has no issue date and so no prescription.
  const history = [
    entry(1, { oxygenDate: '2023-01-10', homeStartDate: '2023-02-01' }),
    entry(2, {
      oxygenDate: '2024-01-10',
      renewalHome: true,
      homeStartDate: '2024-02-01',
      startDate: '2024-01-10',
      endDate: '2025-01-09',
    }),
    entry(3, { oxygenDate: '2025-01-10', renewalHome: true, homeStartDate: '2025-02-01' }),
    entry(4, { oxygenDate: '2024-06-01', homeStartDate: '2025-01-01' }),
    entry(5, { homeStartDate: '2025-04-01' }),
  ]
  test('a claim belongs to the renewal that was issued before it', () => {
    const cycleOf = claimCycles(history)
    expect(history.map((one) => cycleOf(one).label)).toEqual([
      '최초 처방',
      '1차 갱신',
      '2차 갱신',
      '1차 갱신',
      '발행일 미입력',
    ])
    // By February 2025 the home device was renewed twice and the mobile one never, hence the key
    // "2-0".
    const both = entry(9, { receiptType: '동시접수', oxygenDate: '2025-02-01' })
    expect(cycleOf(both)).toMatchObject({ key: '2-0', label: '가정용 2차 갱신 · 휴대용 최초 처방' })
  })
  test('they divide the years of the history; a single one has no heading', () => {
    const [{ years }] = groupHistory(history, 'default', TODAY)
    // Flattens each year to its number and one line per section. The year comes from the usage
    // start, so the first renewal appears under 2024 and is continued in 2025 by claim 4.
    const shown = years.map(({ year, sections }) => [
      year,
      ...sections.map(
        ({ label, isContinued, entries }) => `${label}${isContinued ? ' (계속)' : ''}: ${ids(entries)}`,
      ),
    ])
    expect(shown).toEqual([
      ['2025', '2차 갱신: 3', '1차 갱신 (계속): 4', '발행일 미입력: 5'],
      ['2024', '1차 갱신: 2'],
      ['2023', '최초 처방: 1'],
    ])
    // The period is that of claim 2, which has the prescription dates.
    expect(years[1].sections[0].period).toBe('24. 01. 10 ~ 25. 01. 09')
    expect(groupHistory([history[0]], 'default', TODAY)[0].years[0].sections[0].hasHead).toBe(false)
  })
})

// The count "3" equals "3차". The fourth column is the id found, and the third is the claim being
// edited, which is no duplicate of itself.
test.each([
  ['the same device, count and days', { homeCount: '3', homeStartDate: '2025-01-01' }, null, 1],
  ['itself', { homeCount: '3차', homeStartDate: '2025-01-01' }, 1, undefined],
  ['another count', { homeCount: '4차', homeStartDate: '2025-01-01' }, null, undefined],
  [
    'another kind of device',
    { receiptType: '동시접수', homeCount: '3차', homeStartDate: '2025-01-01' },
    null,
    undefined,
  ],
])('a claim and %s', (_, fields, edited, expected) => {
  // The mobile count is set although the type is home only, which shows that a count outside the
  // type is ignored.
  const history = [entry(1, { homeCount: '3차', homeStartDate: '2025-01-01', mobileCount: '7차' })]
  expect(findDuplicateClaim(entry(0, fields).claim, history, edited)?.id).toBe(expected)
})

test('claims of other orders stay out, and counts have their labels', () => {
  // A row without an order id is kept; only the one that names another order is dropped.
  expect(
    historyOf([{ num: 1, order_id: 5 }, { num: 2, order_id: 6 }, { num: 3 }], 5).map(({ id }) => id),
  ).toEqual([1, 3])
  const label = (receiptType: string, homeCount: string, mobileCount: string) =>
    countLabel(blankClaim({ receiptType, homeCount, mobileCount }))
  // A missing count reads as "1차", and the count of a device outside the receipt type isn't shown.
  expect([
    label('동시접수', '3차', '5차'),
    label('휴대용', '3차', ''),
    label('가정용', '3차', '5차'),
  ]).toEqual(['3차 / 5차', '1차', '3차'])
})
