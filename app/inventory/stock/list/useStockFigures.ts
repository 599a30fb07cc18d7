/*
 * Loads four independent sets of figures in parallel and derives the sold-out count and the items
 * to reorder from the safety stock. Each value is undefined until its first successful read, so a
 * view can tell "not loaded" from zero. The refs are shallow, so a load replaces their values as a
 * whole instead of changing them in place. Shortfalls are sorted by current minus safety: 2 of 10
 * (-8) comes before 4 of 5 (-1).
 */
import type { ListedItem, Reply } from '@bridge/server'
import { computed, reactive, ref, shallowRef } from 'vue'
import { ask, isCanceled, retryTogether } from '@/core'
import { itemNameOf } from '../../catalogue/stock-item'
import { stockMovementOf, type StockMovement } from './movements'

interface SafetyStock {
  num: number
  name: string
  vendor: string
  current: number
  safety: number
}
/**
 * A missing or unreadable quantity becomes 0, so the item counts as sold out. If its safety stock
 * is 0 too, it is not short, as 0 < 0 is false.
 */
const safetyStockOf = (item: ListedItem): SafetyStock => ({
  num: item.num,
  name: itemNameOf(item),
  vendor: item.company ?? '',
  current: Number(item.all_quantity) || 0,
  safety: Number(item.safety) || 0,
})

/** Data of the figure cards and side panels. If a part can't be read, it keeps its last value. */
export function useStockFigures() {
  const safetyStock = shallowRef<SafetyStock[]>()
  const movements = shallowRef<StockMovement[]>()
  const today = shallowRef<{ inCount: number; outCount: number; adjustCount: number }>()
  const value = shallowRef<Reply<'GET /getTotalStockValue'>['data']>()
  const oxygen = shallowRef<Reply<'GET /getOxygenStatusSummary'>['data']>()
  const isLoading = ref(true)

  const request = { silent: true }
  const loads: Record<string, () => Promise<unknown>> = {
    '안전재고 데이터': async () => {
      const { items } = await ask('GET /getSafetyStock', { includeLinkedCompanies: true }, request)
      safetyStock.value = (items ?? []).map(safetyStockOf)
    },
    '최근 입출고 로그': async () => {
      const { data } = await ask('GET /getRecentStockLogs', { limit: 20 }, request)
      // One time serves all entries, so that their ages agree.
      const now = new Date()
      // Counts missing from the summary stay 0, even without any summary.
      today.value = { inCount: 0, outCount: 0, adjustCount: 0, ...data.todaySummary }
      movements.value = (data.logs ?? []).map((entry) => stockMovementOf(entry, now))
    },
    '전체 재고 가치': async () => {
      value.value = (await ask('GET /getTotalStockValue', {}, request)).data
    },
    '산소발생기 현황': async () => {
      oxygen.value = (await ask('GET /getOxygenStatusSummary', {}, request)).data
    },
  }
  // `load` is hoisted, so it can be passed here before its declaration.
  const report = retryTogether(load)
  async function load() {
    isLoading.value = true
    let isRead = true
    // Each read catches its own error, so a failure doesn't cut short the wait for the others, and
    // loading ends with the slowest.
    await Promise.all(
      Object.entries(loads).map(([name, read]) =>
        read().catch((error: Error) => {
          isRead = false
          // A cancelled read is not logged, but `report` still receives false.
          if (!isCanceled(error)) console.error(`${name} 불러오기 실패:`, error.message)
        }),
      ),
    )
    isLoading.value = false
    report(isRead)
  }

  return reactive({
    load,
    isLoading,
    today,
    movements,
    value,
    oxygen,
    soldOut: computed(() => safetyStock.value?.filter(({ current }) => current <= 0).length),
    /** Items to reorder, largest shortfall first. */
    short: computed(() =>
      safetyStock.value
        ?.filter(({ current, safety }) => current < safety)
        .sort((one, other) => one.current - one.safety - (other.current - other.safety)),
    ),
  })
}
export type StockFigures = ReturnType<typeof useStockFigures>
