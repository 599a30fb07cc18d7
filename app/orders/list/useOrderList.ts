import { computed, reactive, ref, shallowRef } from 'vue'
import { $dialog, ask, isReported, onlyNewest, todayInKorea } from '@/core'
import { presetSpan, type DateSpan } from '@/core/date-text'
import type { Sorting } from '@/shell/ui'
import { rangeQuery, readAllOrders } from './order-requests'
import { toOrderRows, type OrderListRow } from './order-row'
import { kindOfTab, Tab, type OrderTab } from './order-tabs'
import { painted } from './painted'
import {
  conditionChips,
  conditionQuery,
  hasCondition,
  type ConditionKey,
  type SearchParams,
} from './search-conditions'
import { useTabCounts } from './useTabCounts'

/** What the next start of the program brings back. */
export interface KeptOrderList {
  searchQuery: string
  startDate: string
  endDate: string
  searchParams: SearchParams
  activeStatus: OrderTab
  currentPage: number
  contentsSize: number
}

const FAILED = '주문 데이터를 불러오는 중 오류가 발생했습니다.'

/**
 * The order list: what is asked for, the rows that were found, and which of them are ticked. Whatever works on orders of
 * the list takes this object, reads `selectedOrders` and `range`, and calls `fetchOrders` or `patchOrders` when done.
 */
export function useOrderList(kept?: Partial<KeptOrderList> | null) {
  const today = todayInKorea()
  const range = ref<DateSpan>({
    start: kept?.startDate ?? today,
    end: kept?.endDate ?? presetSpan('thisMonth', today).end,
  })
  const searchQuery = ref(kept?.searchQuery ?? '')
  const searchParams = ref<SearchParams>(kept?.searchParams ?? {})
  const activeStatus = ref<OrderTab>(kept?.activeStatus ?? Tab.all)
  const currentPage = ref(kept?.currentPage ?? 1)
  const contentsSize = ref(kept?.contentsSize ?? 10)
  const sort = ref<Sorting | null>(null)

  const orders = shallowRef<OrderListRow[]>([])
  const totalPages = ref(1)
  const isLoading = ref(false)
  /** Counts the questions: the answer to a new one is read from the top. */
  const question = ref(0)
  /** Why there are no rows. */
  const failure = ref<string | null>(null)
  const { orderCount, refreshCounts, fetchReturnOrders, fetchAsOrders, ...others } = useTabCounts(
    range,
    searchQuery,
  )
  const { returnItems, asItems } = others

  const filteredOrders = computed<OrderListRow[]>(() => {
    if (activeStatus.value === Tab.returns) return returnItems.value
    if (activeStatus.value === Tab.repairs) return asItems.value
    return orders.value.filter((order) => !order.return_start_date)
  })

  const selectedOrderIds = ref<number[]>([])
  /** The ticked rows. A row that is not shown is never ticked. */
  const selectedOrders = computed(() => {
    const ticked = new Set(selectedOrderIds.value)
    return filteredOrders.value.filter(({ num }) => ticked.has(num))
  })

  // Queries

  const query = () => ({
    ...rangeQuery(range.value),
    search: searchQuery.value.trim() || undefined,
    ...conditionQuery(searchParams.value),
  })

  async function loadPage(signal: AbortSignal): Promise<void> {
    const { key, dir } = sort.value ?? {}
    const place = { page: currentPage.value, contentsSize: contentsSize.value, sort_key: key, sort_dir: dir }
    const reply = await ask('GET /orders', { ...query(), ...place }, { signal })
    const found = reply.orders
    if (!found.length && currentPage.value > 1) {
      // The last page has lost its last order.
      currentPage.value = Math.max(1, Math.min(reply.totalPages ?? 1, currentPage.value - 1))
      return loadPage(signal)
    }
    orders.value = toOrderRows(found)
    orderCount.value = reply.status_cnt?.[0] ?? orderCount.value
    currentPage.value = found.length ? (reply.currentPage ?? currentPage.value) : 1
    totalPages.value = found.length ? (reply.totalPages ?? 1) : 0
    if (!found.length && (searchQuery.value.trim() || hasCondition(searchParams.value))) {
      void $dialog.alert('info', '검색 결과 없음', '조건에 맞는 주문 내역이 없습니다.')
    }
  }

  async function fetchAllDeliveryOrders(signal: AbortSignal): Promise<void> {
    orders.value = await readAllOrders(query(), {
      signal,
      onFirstPage: (page) => (orderCount.value = page.status_cnt?.[0] ?? orderCount.value),
    })
  }

  async function load(tab: OrderTab, signal: AbortSignal): Promise<void> {
    if (tab === Tab.returns) await fetchReturnOrders()
    else if (tab === Tab.repairs) await fetchAsOrders()
    else if (tab === Tab.delivery) await fetchAllDeliveryOrders(signal)
    else return loadPage(signal)
    currentPage.value = totalPages.value = 1
  }

  const startQuery = onlyNewest()

  /** Reads what the chosen tab shows, on its current page. A newer call takes the place of a running one. */
  async function fetchOrders(): Promise<void> {
    const signal = startQuery()
    const tab = activeStatus.value
    const isTable = kindOfTab(tab) !== null
    selectedOrderIds.value = []
    failure.value = null
    isLoading.value = true
    try {
      await load(tab, signal)
    } catch (error) {
      if (signal.aborted) return
      console.error('주문 목록 조회 실패:', (error as Error).message)
      // The board keeps what it showed when the server cannot be reached.
      if (tab === Tab.delivery && isReported(error) && orders.value.length) return
      orders.value = []
      failure.value = FAILED
      if (isTable && !isReported(error)) void $dialog.alert('error', '오류 발생', FAILED)
    } finally {
      if (!signal.aborted) {
        isLoading.value = false
        void painted().then(() => signal.aborted || refreshCounts(tab))
      }
    }
  }

  function showPage(page: number): Promise<void> {
    currentPage.value = page
    question.value++
    return fetchOrders()
  }
  /** A new question begins on the first page. */
  const search = () => showPage(1)

  // What the user asks for

  function fetchStatus(tab: OrderTab): Promise<void> {
    // The board holds the whole range; a table must not draw it, nor the board a single page.
    if ((tab === Tab.delivery) !== (activeStatus.value === Tab.delivery)) orders.value = []
    activeStatus.value = tab
    searchParams.value = { ...searchParams.value, orderType: kindOfTab(tab) ?? '' }
    return search()
  }

  /** The conditions of the detailed search. A tab that stands for another kind than they ask for is left. */
  function setSearchParams(params: SearchParams): Promise<void> {
    searchParams.value = params
    const kind = kindOfTab(activeStatus.value)
    if (kind && kind !== params.orderType) activeStatus.value = Tab.all
    return search()
  }

  /** Without a condition, or without the kind that its tab stands for, the list is back at the first tab. */
  function removeSearchFilters(...keys: ConditionKey[]): Promise<void> {
    const rest = { ...searchParams.value }
    for (const key of keys) delete rest[key]
    searchParams.value = rest
    const leavesTab = kindOfTab(activeStatus.value) && !rest.orderType
    return leavesTab || !conditionChips(rest).length ? fetchStatus(Tab.all) : fetchOrders()
  }

  function goToPage(page: number): Promise<void> | void {
    if (page >= 1 && page <= totalPages.value && page !== currentPage.value) return showPage(page)
  }

  function setContentsSize(size: number): Promise<void> | void {
    contentsSize.value = size
    if (activeStatus.value !== Tab.delivery) return search()
  }

  function setSort(wanted: Sorting | null): Promise<void> {
    sort.value = wanted
    return search()
  }

  /** Changes rows where they stand; orders that are not listed are let go. */
  function patchOrders(nums: readonly (number | string)[], fields: Partial<OrderListRow>): void {
    const wanted = new Set(nums.map(Number))
    if (!orders.value.some(({ num }) => wanted.has(num))) return
    orders.value = orders.value.map((order) => (wanted.has(order.num) ? { ...order, ...fields } : order))
  }

  const snapshot = (): KeptOrderList => ({
    searchQuery: searchQuery.value,
    startDate: range.value.start,
    endDate: range.value.end,
    searchParams: searchParams.value,
    activeStatus: activeStatus.value,
    currentPage: currentPage.value,
    contentsSize: contentsSize.value,
  })

  return reactive({
    range,
    searchQuery,
    searchParams,
    activeStatus,
    currentPage,
    contentsSize,
    sort,
    orders,
    orderCount,
    totalPages,
    isLoading,
    question,
    failure,
    ...others,
    filteredOrders,
    selectedOrderIds,
    selectedOrders,
    fetchOrders,
    search,
    fetchStatus,
    setSearchParams,
    removeSearchFilters,
    goToPage,
    setContentsSize,
    setSort,
    patchOrders,
    snapshot,
  })
}

export type OrderList = ReturnType<typeof useOrderList>
