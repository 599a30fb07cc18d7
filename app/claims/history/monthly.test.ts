/*
 * Checks the monthly figures from the merged data through yearly and monthly comparisons to the
 * exported sheet. The cases share one data set, so changing an amount there shifts the expected
 * numbers in several tests.
 */
import { expect, test } from 'vitest'
import { monthlySheet } from './history-sheet'
import { comparison, monthDetail, monthlyClaims, shortAmount, yearSummary } from './monthly'

const months = (amounts: number[]) => amounts.map((amount, index) => ({ month: index + 1, amount, count: 0 }))
/**
 * 2022 has neither payments nor claims and drops out, while 2021 stays because of its one claim.
 * The empty date belongs to no year.
 */
const data = monthlyClaims(
  new Map([
    [2023, months([100, 300, 50])],
    [2024, months([200, 0, 200])],
    [2022, months([0, 0])],
    [2021, []],
  ]),
  ['2024-02-10', '2024-02-11', '2021-05-01', ''],
)

test('empty years are left out, and a missing count is taken from the stored claims', () => {
  expect([...data.keys()]).toEqual([2024, 2023, 2021])
  expect(data.get(2024)![1]).toEqual({ amount: 0, count: 2 })
})

test('the current year is compared with the same months of the last one', () => {
  // Only January and February count: 200 against 100 + 300 = 400, so the change is (200 - 400) /
  // 400 = -0.5.
  expect(yearSummary(data, 2024, { year: 2024, month: 2 })).toEqual({
    amount: 200,
    count: 2,
    lastMonth: 2,
    previous: 400,
    change: -0.5,
    paidMonths: 1,
    average: 200,
    best: { month: 1, amount: 200 },
  })
  // Seen from 2025, all of 2024 counts: 400 over two paid months averages 200. January and March
  // tie, and the earlier month is the best.
  expect(yearSummary(data, 2024, { year: 2025, month: 2 })).toMatchObject({
    lastMonth: 12,
    previous: 450,
    paidMonths: 2,
    average: 200,
    best: { month: 1, amount: 200 },
  })
  expect(yearSummary(data, 2020, { year: 2024, month: 2 })).toBeNull()
})

test.each([
  [2024, 1, '▲ 100.0%'],
  [2023, 1, '전년 내역 없음'],
  [2024, 5, '0원 (비교 불가)'],
])('%i-%i compared with the year before: %s', (year, month, text) =>
  expect(comparison(monthDetail(data, year, month))).toBe(text),
)

test.each([
  [9999, '9,999원'],
  [123_456, '12.3만'],
  [12_345_678, '1,235만'],
])('%i won in short: %s', (won, text) => expect(shortAmount(won)).toBe(text))

test('the exported months end with their totals; nothing paid leaves the cell empty', () => {
  const { columns, rows } = monthlySheet('월별 청구금액', data)
  expect(columns.slice(0, 3).map(({ header }) => header)).toEqual(['월', '2024년 건수', '2024년 금액'])
  expect([rows.length, rows[1].slice(0, 3), rows[12].slice(0, 3)]).toEqual([
    ...[13, ['2월', '2', null]],
    ['합계', '2', 400],
  ])
})
