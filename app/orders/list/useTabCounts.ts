import { reactive, ref, shallowRef, type Ref } from 'vue'
import { companyKey, isCanceled, onlyNewest, type AskOptions } from '@/core'
import type { DateSpan } from '@/core/date-text'
import { countOrders, countOrdersOf, readRepairs, readReturns } from './order-requests'
import type { AsRow, ReturnRow } from './order-row'
import { Tab, type OrderTab } from './order-tabs'

const claimKinds = ['oxygen', 'diabetes', 'assistance'] as const

/** Failures of what runs in the background are for the log alone. */
function quietly(work: Promise<unknown>): void {
  work.catch((error) => {
    if (!isCanceled(error)) console.error('주문 탭의 건수를 불러오지 못했습니다:', (error as Error).message)
  })
}

/** What the tabs tell beside the list itself: returns and repairs, which come whole, and the numbers of orders. */
export function useTabCounts(range: Ref<DateSpan>, searchQuery: Ref<string>) {
  const returnItems = shallowRef<ReturnRow[]>([])
  const asItems = shallowRef<AsRow[]>([])
  const typeCounts = reactive({ oxygen: 0, diabetes: 0, assistance: 0 })
  /** Orders of all kinds, as the server last said with a list or by itself. */
  const orderCount = ref(0)

  /** Rows that follow the range and the search word; none after a failure. */
  function follow<Row>(
    rows: Ref<Row[]>,
    ask: (range: DateSpan, word: string, options: AskOptions) => Promise<Row[]>,
  ) {
    const start = onlyNewest()
    return async () => {
      try {
        rows.value = await ask(range.value, searchQuery.value, { signal: start(), silent: true })
      } catch (error) {
        if (!isCanceled(error)) rows.value = []
        throw error
      }
    }
  }
  const fetchReturnOrders = follow(returnItems, readReturns)
  const fetchAsOrders = follow(asItems, readRepairs)

  async function fetchStatusCounts() {
    orderCount.value = (await countOrders(range.value, { silent: true })) ?? orderCount.value
  }

  const startCounting = onlyNewest()
  async function fetchTypeCounts() {
    const options = { signal: startCounting(), silent: true }
    try {
      const counts = await Promise.all(claimKinds.map((kind) => countOrdersOf(kind, range.value, options)))
      claimKinds.forEach((kind, index) => (typeCounts[kind] = counts[index]))
    } catch (error) {
      if (!isCanceled(error)) claimKinds.forEach((kind) => (typeCounts[kind] = 0))
      throw error
    }
  }

  /** For which range and how many orders the kinds were last counted. */
  let counted = ''

  /** Follows a query of the list; the tab that is shown has just been read. */
  async function refreshCounts(shown: OrderTab) {
    if (!companyKey()) return console.warn('회사 정보가 없어 주문 건수를 세지 않습니다.')
    if (shown !== Tab.returns) quietly(fetchReturnOrders())
    if (shown !== Tab.repairs) quietly(fetchAsOrders())
    if (shown === Tab.returns || shown === Tab.repairs) await fetchStatusCounts()
    const now = [range.value.start, range.value.end, orderCount.value].join(' ')
    if (now === counted) return
    counted = now
    await fetchTypeCounts()
  }

  return {
    returnItems,
    asItems,
    typeCounts,
    orderCount,
    fetchReturnOrders,
    fetchAsOrders,
    refreshCounts: (shown: OrderTab) => quietly(refreshCounts(shown)),
  }
}
