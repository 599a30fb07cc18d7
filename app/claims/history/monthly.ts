import type { MonthlyNhisAmount } from '@bridge/index'
import { $format } from '@/core'

/** Amount paid in a month, and the number of claims. */
export interface MonthSum {
  amount: number
  count: number
}
/** The twelve months of each year with claims or payments. */
export type MonthlyClaims = ReadonlyMap<number, readonly MonthSum[]>

const MONTHS = Array.from({ length: 12 }, (_, index) => index + 1)
const sum = (months: readonly MonthSum[], field: keyof MonthSum) =>
  months.reduce((total, month) => total + month[field], 0)

/** The insurer's figures; a missing number of claims is replaced by that of the stored ones. */
export function monthlyClaims(
  paid: ReadonlyMap<number, readonly MonthlyNhisAmount[]>,
  claimDates: readonly string[],
): MonthlyClaims {
  const stored = new Map<string, number>()
  for (const date of claimDates) {
    const month = date.slice(0, 7)
    stored.set(month, (stored.get(month) ?? 0) + 1)
  }
  const held = [...paid.keys()]
    .sort((one, other) => other - one)
    .flatMap((year) => {
      const months = MONTHS.map((number) => {
        const known = paid.get(year)!.find(({ month }) => month === number)
        const count = known?.count || (stored.get(`${year}-${String(number).padStart(2, '0')}`) ?? 0)
        return { amount: known?.amount ?? 0, count }
      })
      const hasClaims = [...stored.keys()].some((month) => month.startsWith(`${year}-`))
      return hasClaims || sum(months, 'amount') > 0 ? [[year, months] as const] : []
    })
  return new Map(held)
}

/** The current month in Korea. */
interface Now {
  year: number
  month: number
}

interface YearSummary extends MonthSum {
  /** The summary covers the months up to this one. */
  lastMonth: number
  /** Amount in the same months of the year before; null without data. */
  previous: number | null
  change: number | null
  /** Number of months with payments. */
  paidMonths: number
  average: number
  /** The month with the highest amount. */
  best: { month: number; amount: number } | null
}

const changeOf = (amount: number, previous: number | null) =>
  previous && previous > 0 ? (amount - previous) / previous : null

export function yearSummary(data: MonthlyClaims, year: number, now: Now): YearSummary | null {
  const lastMonth = year === now.year ? now.month : 12
  const months = data.get(year)?.slice(0, lastMonth)
  if (!months) return null
  const before = data.get(year - 1)?.slice(0, lastMonth)
  const amount = sum(months, 'amount')
  const previous = before ? sum(before, 'amount') : null
  const paidMonths = months.filter((month) => month.amount > 0).length
  const highest = Math.max(0, ...months.map((month) => month.amount))
  const at = months.findIndex((month) => month.amount === highest)
  return {
    amount,
    count: sum(months, 'count'),
    lastMonth,
    previous,
    change: changeOf(amount, previous),
    paidMonths,
    average: paidMonths ? Math.round(amount / paidMonths) : 0,
    best: highest ? { month: at + 1, amount: highest } : null,
  }
}

interface MonthDetail extends MonthSum {
  /** Ratio to the year's amount; null if that is 0. */
  share: number | null
  previous: number | null
  change: number | null
}

export function monthDetail(data: MonthlyClaims, year: number, month: number): MonthDetail {
  const months = data.get(year) ?? []
  const { amount, count } = months[month - 1] ?? { amount: 0, count: 0 }
  const total = sum(months, 'amount')
  const previous = data.get(year - 1)?.[month - 1].amount ?? null
  return { amount, count, share: total ? amount / total : null, previous, change: changeOf(amount, previous) }
}

export const yearTotal = (months: readonly MonthSum[]): MonthSum => ({
  amount: sum(months, 'amount'),
  count: sum(months, 'count'),
})

/** 123456 → "12.3만", 12345678 → "1,235만" */
export function shortAmount(won: number): string {
  if (won < 10_000) return $format.won(won)
  const maximumFractionDigits = won < 10_000_000 ? 1 : 0
  return `${(won / 10_000).toLocaleString('ko-KR', { maximumFractionDigits })}만`
}

export const percent = (ratio: number): string => `${Math.abs(ratio * 100).toFixed(1)}%`

export function changeText(change: number): string {
  return change > 0 ? `▲ ${percent(change)}` : change < 0 ? `▼ ${percent(change)}` : '변동 없음'
}

/** The change from the year before, as text. */
export function comparison({ previous, change }: Pick<MonthDetail, 'previous' | 'change'>): string {
  if (previous === null) return '전년 내역 없음'
  return change === null ? `${$format.won(previous)} (비교 불가)` : changeText(change)
}
