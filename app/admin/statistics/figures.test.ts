/*
 * Checks the amount texts, axis labels, shares and trend data against fixed inputs, including the
 * amounts where the unit changes.
 */
import { expect, test } from 'vitest'
import { axisWon, shareOf, shortWon, trendChart } from './figures'

// The unit is chosen before rounding, so 99,995,000 gives 10,000만원 and not 1.0억. Negative amounts
// match no unit and are written in full.
test.each([
  [0, '0원'],
  ['9999', '9,999원'],
  [10_000, '1만원'],
  [12_345_678, '1,235만원'],
  [99_995_000, '10,000만원'],
  [100_000_000, '1.0억'],
  [125_000_000, '1.3억'],
  [123_400_000_000, '1234.0억'],
  [-500_000_000, '-500,000,000원'],
  [undefined, '0원'],
])('%s is shown as %s', (won, text) => expect(shortWon(won)).toBe(text))

test('axes use no unit above 만; shares are whole percentages', () => {
  expect([5_000, 15_000, 100_000_000].map(axisWon)).toEqual(['5,000', '1.5만', '10,000만'])
  expect([shareOf(1, [1, 1, 1]), shareOf(5, [5]), shareOf(0, [0])]).toEqual(['33%', '100%', '0%'])
})

// Index 2 is March, the month of the only entry.
test('the monthly trend has twelve months, others only periods with data', () => {
  const entries = [{ month: 3, period_label: '3주', total_amount: 48_000, total_count: 2 }]
  const year = trendChart(entries, 'monthly')
  expect([year.labels.length, year.series.map(({ values }) => values[2])]).toEqual([12, [48_000, 2]])
  expect(trendChart(entries, 'weekly')).toMatchObject({ labels: ['3주'], series: [{ values: [48_000] }, {}] })
})
