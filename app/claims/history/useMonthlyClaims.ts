/*
 * Loads the monthly paid amounts of eleven years and combines them with the dates of the caller's
 * claims into one computed table. Each load asks for the years separately and replaces the whole
 * map once the last answer is in. A year that fails keeps its earlier amounts, so one bad answer
 * doesn't empty the table.
 */
import type { MonthlyNhisAmount } from '@bridge/index'
import { computed, reactive, ref, shallowRef } from 'vue'
import { abortPrevious, ask, failureReason, isCanceled } from '@/core'
import { createLimiter } from '@/core/http/limiter'
import { followYear } from '@/core/text/today'
import { thisYear } from './ask-period'
import type { HistoryRow } from './history-row'
import { monthlyClaims } from './monthly'

const YEARS = 11
/** Paid amounts by month, for this year and the ten before it. */
export function useMonthlyClaims(claims: () => readonly HistoryRow[]) {
  // Replaced as a whole and never changed in place, because a shallowRef notices only a new map.
  const paid = shallowRef<ReadonlyMap<number, readonly MonthlyNhisAmount[]>>(new Map())
  const isLoading = ref(false)
  const failed = ref('')
  const start = abortPrevious()
  const year = ref(thisYear())
  followYear(reactive({ year }))

  async function amountsOf(year: number, signal: AbortSignal): Promise<MonthlyNhisAmount[]> {
    const { data } = await ask('GET /getMonthlyNhisAmount', { year }, { silent: true, signal })
    // Amounts that are missing or not numeric become 0, so later sums can't turn into NaN.
    return data.map(({ month, nhis_amount, nhis_count }) => ({
      month,
      amount: Number(nhis_amount) || 0,
      count: Number(nhis_count) || 0,
    }))
  }

  async function load(): Promise<void> {
    const signal = start()
    isLoading.value = true
    const inTurn = createLimiter()
    let fault = ''
    const newest = thisYear()
    // The newest year comes first: 2026 gives 2026 down to 2016.
    const years = Array.from({ length: YEARS }, (_, ago) => newest - ago)
    // Never rejects, otherwise one failed year would make Promise.all drop the others.
    const read = async (year: number) => {
      try {
        return [year, await inTurn(() => amountsOf(year, signal))] as const
      } catch (error) {
        if (!isCanceled(error)) console.error(`${year}년 청구금액 조회 실패:`, (error as Error).message)
        fault = failureReason(error, '잠시 후 다시 시도해주세요.')
        // Keep the year's earlier data.
        return [year, paid.value.get(year) ?? []] as const
      }
    }
    const all = await Promise.all(years.map(read))
    // A newer load has aborted this one and now owns the loading flag, so nothing may be written
    // here.
    if (signal.aborted) return
    paid.value = new Map(all)
    failed.value = fault
    isLoading.value = false
  }

  return {
    year,
    data: computed(() =>
      monthlyClaims(
        paid.value,
        claims().map(({ claimDate }) => claimDate),
      ),
    ),
    isLoading,
    failed,
    load,
    /** Shows amounts that could not be stored, until the next load. */
    show: (year: number, amounts: readonly MonthlyNhisAmount[]) =>
      (paid.value = new Map([...paid.value, [year, amounts]])),
    clear: () => (paid.value = new Map()),
  }
}
