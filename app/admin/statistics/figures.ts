/*
 * Turns raw statistics into short Korean amount texts and into the labels and series that charts
 * draw. Amounts pass through one conversion that makes missing or unreadable values 0, so a gap in
 * the data can't break a chart. Monthly charts place entries by month number, others keep the
 * order of the entries.
 */
import type { RevenuePeriod, StatisticsDashboard, TrendEntry } from '@bridge/server'
import { $format } from '@/core'

/** A missing amount is 0. */
export const numberOf = (value: unknown): number => Number(value) || 0

/** "1.3억", "1,235만원", "9,999원" */
export function shortWon(value: unknown): string {
  const won = numberOf(value)
  // Rounds to tenths of 억: 125,000,000 / 10,000,000 = 12.5, rounded to 13, gives "1.3억". toFixed
  // keeps the ".0" of even amounts.
  if (won >= 100_000_000) return `${(Math.round(won / 10_000_000) / 10).toFixed(1)}억`
  if (won >= 10_000) return `${$format.price(Math.round(won / 10_000))}만원`
  return $format.won(won)
}

/** For chart axes: "1.5만" */
export const axisWon = (won: number): string =>
  won >= 10_000 ? `${(won / 10_000).toLocaleString('ko-KR')}만` : won.toLocaleString('ko-KR')

/**
 * Index 0 is January, so month numbers are compared with index + 1.
 */
const MONTHS = Array.from({ length: 12 }, (_, index) => `${index + 1}월`)

/** One value per month, 0 if there is none. */
const byMonth = <Entry extends { month?: number }>(
  entries: readonly Entry[],
  value: (entry: Entry) => unknown,
) => MONTHS.map((_, index) => numberOf(entries.filter(({ month }) => month === index + 1).map(value)[0]))

/** The monthly trend has all twelve months, others only periods with data. */
export function trendChart(entries: readonly TrendEntry[], period: RevenuePeriod) {
  const isMonthly = period === 'monthly'
  // For the monthly trend, an entry with month 3 lands at index 2, whatever its place in the list;
  // a second entry for the same month is ignored. The labels below depend on the same choice, so
  // labels and values have equal length.
  const values = (value: (entry: TrendEntry) => unknown) =>
    isMonthly ? byMonth(entries, value) : entries.map((entry) => numberOf(value(entry)))
  return {
    labels: isMonthly ? MONTHS : entries.map(({ period_label }) => period_label ?? ''),
    series: [
      { label: '매출액', values: values(({ total_amount }) => total_amount), colour: '#0f4c5c', area: true },
      { label: '건수', values: values(({ total_count }) => total_count), colour: '#fb8b24' },
    ],
  }
}

export function collectionChart(entries: StatisticsDashboard['collectionStatus']) {
  return {
    labels: MONTHS,
    series: [
      {
        label: '매출(청구)',
        values: byMonth(entries, (one) => one.billed_amount),
        colour: 'rgba(15, 76, 92, 0.7)',
      },
      {
        label: '수금(결제)',
        values: byMonth(entries, (one) => one.collected_amount),
        colour: 'rgba(16, 185, 129, 0.7)',
      },
    ],
  }
}

/** A chart with one bar or segment per entry, in the order of the entries. */
export const partsChart = <Entry extends object>(
  entries: readonly Entry[],
  name: keyof Entry,
  value: keyof Entry,
  label: string,
) => ({
  labels: entries.map((entry) => String(entry[name] ?? '')),
  series: [{ label, values: entries.map((entry) => numberOf(entry[value])) }],
})

/** "33%" */
export function shareOf(value: number, values: readonly number[]): string {
  // The check for a positive total avoids dividing 0 by 0. Shares are rounded one by one, so three
  // equal parts show 33% each and add up to 99%.
  const total = values.reduce((sum, one) => sum + one, 0)
  return `${total > 0 ? Math.round((value / total) * 100) : 0}%`
}
