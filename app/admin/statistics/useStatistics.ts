/*
 * Loads the statistics of one year and prepares them as chart data, key figures and a list of
 * years. The dashboard request brings everything at once; a change of period normally fetches only
 * the trend, and a keyword search replaces only the customers chart. Each kind of request has its
 * own canceller, so that a late answer can't overwrite a newer one. A new year clears the old data
 * before loading, and the charts are computed from whatever is present.
 */
import type { RepeatCustomer, RevenuePeriod, StatisticsDashboard, TrendEntry } from '@bridge/server'
import { computed, reactive, shallowRef, watch } from 'vue'
import { abortPrevious, ask, failureReason, isCanceled, isDemoAccount, onReactivated } from '@/core'
import { followYear, today } from '@/core/text/today'
import { collectionChart, partsChart, trendChart } from './figures'

const FIRST_YEAR = 2025
const thisYear = () => Number(today.value.slice(0, 4))

/** The company's statistics. All data shown belongs to the selected year and period. */
export function useStatistics() {
  const state = reactive({
    year: thisYear(),
    period: 'monthly' as RevenuePeriod,
    keyword: '',
    isLoading: false,
    fault: '',
  })
  const dashboard = shallowRef<StatisticsDashboard | null>(null)
  // The period is kept with its entries because the selected period changes before the new entries
  // arrive; the chart must read the old ones by their own period.
  const trend = shallowRef<{ entries: TrendEntry[]; period: RevenuePeriod }>()
  // Null means no search, and the dashboard's customers are shown. An empty array is a search
  // without hits and shows an empty chart.
  const found = shallowRef<RepeatCustomer[] | null>(null)

  const query = () => ({
    year: state.year,
    startDate: `${state.year}-01-01`,
    endDate: `${state.year}-12-31`,
    revenuePeriod: state.period,
  })
  const starts = { dashboard: abortPrevious(), trend: abortPrevious(), search: abortPrevious() }

  async function load(): Promise<void> {
    // The dashboard answer contains the trend as well, so a separate trend request still running
    // is cancelled here.
    starts.trend()
    const signal = starts.dashboard()
    const { revenuePeriod: period, ...range } = query()
    state.isLoading = true
    try {
      const { data } = await ask(
        'GET /statistics/dashboard',
        { ...range, revenuePeriod: period },
        { signal, silent: true },
      )
      dashboard.value = data
      trend.value = { entries: data.revenueTrend, period }
      state.fault = ''
    } catch (error) {
      // A newer load has replaced this one and set isLoading for itself; clearing it here would
      // end the loading state too early.
      if (isCanceled(error)) return
      console.error('통계 데이터 조회 실패:', (error as Error).message)
      state.fault = failureReason(error, '잠시 후 다시 시도해주세요.')
    }
    state.isLoading = false
  }

  async function loadTrend(): Promise<void> {
    // A dashboard request in progress returns the trend of the previous period.
    if (state.isLoading || !dashboard.value) return load()
    try {
      // Taken once, so the entries are stored with the period they were requested for, even if the
      // selection changes meanwhile.
      const asked = query()
      const options = { signal: starts.trend() }
      const { data } = await ask('GET /statistics/revenue-trend', asked, options)
      trend.value = { entries: data, period: asked.revenuePeriod }
    } catch (error) {
      if (!isCanceled(error)) console.error('매출 추이 데이터 조회 실패:', (error as Error).message)
    }
  }

  async function search(): Promise<void> {
    // Comes before the check for an empty keyword, so that clearing the field also cancels a
    // running search, whose answer would otherwise bring results back.
    const signal = starts.search()
    const keyword = state.keyword.trim()
    if (!keyword) return void (found.value = null)
    try {
      const { data } = await ask(
        'GET /statistics/repeat-customers',
        { keyword, year: state.year },
        { signal },
      )
      found.value = data
    } catch (error) {
      if (!isCanceled(error)) console.error('재주문 고객 검색 실패:', (error as Error).message)
    }
  }

  watch(
    () => state.year,
    () => {
      // A search still running was asked for the old year and must not fill the list of the new
      // one.
      starts.search()
      state.keyword = ''
      found.value = null
      // If the new year can't be loaded, the old one must not be shown instead.
      dashboard.value = null
      trend.value = undefined
      void load()
    },
  )
  watch(() => state.period, loadTrend)
  // The page may stay open for days.
  followYear(state)
  watch(today, load)
  onReactivated(load)
  void load()

  // Without a trend, the fallback period is 'yearly' because it gives an empty chart; 'monthly'
  // would draw twelve months of 0.
  const charts = {
    trend: computed(() => trendChart(trend.value?.entries ?? [], trend.value?.period ?? 'yearly')),
    products: computed(() =>
      partsChart(dashboard.value?.topProducts ?? [], 'product_name', 'total_quantity', '주문 수량'),
    ),
    collection: computed(() =>
      dashboard.value ? collectionChart(dashboard.value.collectionStatus) : { labels: [], series: [] },
    ),
    categories: computed(() =>
      partsChart(dashboard.value?.categoryRevenue ?? [], 'category', 'total_amount', '매출'),
    ),
    customers: computed(() => {
      const customers = found.value ?? dashboard.value?.repeatCustomers ?? []
      const chart = partsChart(customers, 'customer_name', 'total_order_count', '주문 횟수')
      // Names in a chart can't be blurred.
      const labels = isDemoAccount() ? chart.labels.map((_, place) => `고객 ${place + 1}`) : chart.labels
      return { ...chart, labels }
    }),
    companies: computed(() =>
      partsChart(dashboard.value?.topCompanies ?? [], 'company_name', 'total_amount', '매출액'),
    ),
  }
  // The reactive wrapper unwraps the computed values, so users read them without .value. The years
  // run from the current one down to the first: in 2027 that is 2027, 2026, 2025.
  return reactive({
    state,
    charts,
    kpi: computed(() => dashboard.value?.kpi ?? null),
    years: computed(() =>
      Array.from({ length: Math.max(1, thisYear() - FIRST_YEAR + 1) }, (_, index) => thisYear() - index),
    ),
    load,
    search,
  })
}
