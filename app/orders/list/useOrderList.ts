import { computed, reactive, ref, watch } from 'vue'
import { $dialog, afterPaint, ask } from '@/core'
import type { DateSpan } from '@/core/text/date-text'
import { monthEnd, monthStart } from '@/core/text/days'
import { useDateRange } from '@/core/text/today'
import { useList, type List } from '@/shell/ui'
import { rangeQuery, readAllOrders, readRepairs, readReturns } from './order-requests'
import { toOrderRows, type OrderListRow } from './order-row'
import { kindOfTab, Tab, type OrderTab } from './order-tabs'
import {
  conditionChips,
  conditionQuery,
  hasCondition,
  type ConditionKey,
  type SearchParams,
} from './search-conditions'
import { useTabCounts } from './useTabCounts'

/** Restored at the next program start. */
export interface KeptOrderList {
  searchQuery: string
  startDate: string
  endDate: string
  searchParams: SearchParams
  activeStatus: OrderTab
  currentPage: number
  contentsSize: number
}

const failed = '주문 데이터를 불러오는 중 오류가 발생했습니다.'

/** The current month, from `start` on if that is in it. */
const restOfMonth = (today: string, { start }: DateSpan = { start: today, end: '' }): DateSpan => ({
  start: start.slice(0, 7) === today.slice(0, 7) ? start : monthStart(today),
  end: monthEnd(today),
})

/**
 * Search conditions of the order page, with a list for each kind of tab. Operations take this object, read
 * `selectedOrders` and `range`, and call `fetchOrders` or `patchOrders` when done.
 */
export function useOrderList(kept?: (Partial<KeptOrderList> & { lastVisit?: number }) | null) {
  const range = useDateRange(restOfMonth, () => search(), {
    start: kept?.startDate,
    end: kept?.endDate,
    lastVisit: kept?.lastVisit,
  })
  const searchQuery = ref(kept?.searchQuery ?? '')
  const searchParams = ref<SearchParams>(kept?.searchParams ?? {})
  const activeStatus = ref<OrderTab>(kept?.activeStatus ?? Tab.all)
  const { typeCounts, orderCount, refreshCounts } = useTabCounts(range)

  /** A search text or condition is set. */
  const isSearch = computed(() => searchQuery.value.trim() !== '' || hasCondition(searchParams.value))
  const query = () => ({
    ...rangeQuery(range.value),
    search: searchQuery.value.trim() || undefined,
    ...conditionQuery(searchParams.value),
  })
  const keepCount = ({ status_cnt }: { status_cnt?: number[] | null }) =>
    (orderCount.value = status_cnt?.[0] ?? orderCount.value)

  const orders = useList({
    key: 'num',
    page: kept?.currentPage,
    size: kept?.contentsSize ?? 10,
    enabled: () => kindOfTab(activeStatus.value) !== null,
    failed,
    async read({ page, size, sort }, request) {
      const place = { page, contentsSize: size, sort_key: sort?.key, sort_dir: sort?.dir }
      const reply = await ask('GET /orders', { ...query(), ...place }, request)
      keepCount(reply)
      if (!reply.orders.length && page === 1 && isSearch.value) {
        void $dialog.alert('info', '검색 결과 없음', '조건에 맞는 주문 내역이 없습니다.')
      }
      const rows = toOrderRows(reply.orders).filter((order) => !order.return_start_date)
      return { rows, total: reply.totalOrders ?? rows.length, pages: reply.totalPages ?? 1 }
    },
  })
  const board = useList({
    key: 'num',
    enabled: () => activeStatus.value === Tab.delivery,
    failed,
    read: (_, request) => readAllOrders(query(), { ...request, onFirstPage: keepCount }),
  })
  const returns = useList({
    key: 'num',
    enabled: () => activeStatus.value === Tab.returns,
    failed,
    read: (_, request) => readReturns(range.value, searchQuery.value, request),
  })
  const repairs = useList({
    key: 'num',
    enabled: () => activeStatus.value === Tab.repairs,
    failed,
    read: (_, request) => readRepairs(range.value, searchQuery.value, request),
  })
  const others: Partial<Record<OrderTab, List<OrderListRow>>> = {
    [Tab.returns]: returns,
    [Tab.repairs]: repairs,
    [Tab.delivery]: board,
  }
  /** The list of the chosen tab. */
  const shown = computed(() => others[activeStatus.value] ?? orders)

  // The numbers on the other tabs load after the rows.
  watch(
    () => shown.value.loading,
    async (isLoading) => {
      if (!isLoading) await afterPaint()
      if (isLoading || shown.value.loading) return
      for (const list of [returns, repairs]) if (list !== shown.value) void list.reload()
      void refreshCounts(activeStatus.value)
    },
  )

  /** Reloads the current page of the chosen tab. */
  const fetchOrders = () => shown.value.reload()
  /** A new search starts on the first page. */
  const search = () => shown.value.reload(1)

  function fetchStatus(tab: OrderTab): Promise<void> {
    activeStatus.value = tab
    searchParams.value = { ...searchParams.value, orderType: kindOfTab(tab) ?? '' }
    return search()
  }

  /** Applies the detailed search. Leaves a tab that shows another kind of order. */
  function setSearchParams(params: SearchParams): Promise<void> {
    searchParams.value = params
    const kind = kindOfTab(activeStatus.value)
    if (kind && kind !== params.orderType) activeStatus.value = Tab.all
    return search()
  }

  /** Returns to the first tab if no condition is left, or if the tab's kind was removed. */
  function removeSearchFilters(...keys: ConditionKey[]): Promise<void> {
    const rest = { ...searchParams.value }
    for (const key of keys) delete rest[key]
    searchParams.value = rest
    const leavesTab = kindOfTab(activeStatus.value) && !rest.orderType
    return leavesTab || !conditionChips(rest).length ? fetchStatus(Tab.all) : fetchOrders()
  }

  /** Changes rows in place. Ignores orders that are not listed. */
  function patchOrders(nums: readonly (number | string)[], fields: Partial<OrderListRow>): void {
    for (const list of [orders, board]) list.patch(nums.map(Number), fields)
  }

  const snapshot = (): KeptOrderList => ({
    searchQuery: searchQuery.value,
    startDate: range.value.start,
    endDate: range.value.end,
    searchParams: searchParams.value,
    activeStatus: activeStatus.value,
    currentPage: orders.page,
    contentsSize: orders.size,
  })

  return reactive({
    range,
    searchQuery,
    searchParams,
    activeStatus,
    orders,
    board,
    returns,
    repairs,
    shown,
    isSearch,
    selectedOrders: computed(() => shown.value.selected),
    typeCounts,
    orderCount,
    fetchOrders,
    search,
    fetchStatus,
    setSearchParams,
    removeSearchFilters,
    patchOrders,
    snapshot,
  })
}

export type OrderList = ReturnType<typeof useOrderList>
