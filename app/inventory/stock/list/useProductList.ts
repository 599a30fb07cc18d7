/*
 * Holds two lists behind one page, the company's stock and the products of a supplier shop, and
 * lets `tab` decide which of them is enabled and `shown`. Stock answers become rows, are grouped
 * and then flattened again, so the list has the order of the groups. The first change of
 * `stock.loading` releases the chips and figures, which wait for it. `switchTab` carries the
 * search over to the list of the new tab and resets the filters. Both lists put the shared
 * `pictureTime` into the image URLs they build.
 */
import type { CatalogItem, ListedItem } from '@bridge/server'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import {
  $dialog,
  abortPrevious,
  afterPaint,
  ask,
  coalesce,
  desktop,
  onReactivated,
  openScreen,
  showFailure,
  takeScans,
} from '@/core'
import { useList, type List } from '@/shell/ui'
import { fetchCategories, type ProductCategory } from '../../catalogue/categories/category-tree'
import { isWebAddress } from '../../catalogue/purchase/purchase-lines'
import { fetchCatalogCredentials } from '../../catalogue/purchase/shop-login'
import { bypassCache } from '../../catalogue/stock-item'
import { compareStockLocations } from '../../stock-location'
import { stockGroupsOf, stockRowOf, type StockGroup, type StockRow } from './stock-rows'
import {
  isShopTab,
  requestedCategories,
  shopOfTab,
  type ShopTab,
  type StockFilter,
  type StockTab,
} from './tabs'
import { useStockFigures } from './useStockFigures'

const noChips = { category: '', subcategory: '', location: '' }
const request = { silent: true }
const report = (what: string) => (error: Error) => console.error(`${what} 불러오기 실패:`, error.message)

/** State of the stock page: the company's stock, the products of supplier shops, filters and figures. */
export function useProductList() {
  const tab = ref<StockTab | ShopTab>('purchase')
  const isShop = computed(() => isShopTab(tab.value))

  /** Images are reloaded with each query, and after one of them changed. */
  let pictureTime = Date.now()

  const stock = useList<StockRow, StockFilter>({
    key: 'num',
    filter: { tab: 'purchase', ...noChips },
    enabled: () => !isShop.value,
    async read({ location, search, page, tab, category, subcategory }, request) {
      const asked = requestedCategories({ tab, category, subcategory })
      const wanted = { page, search, stockSt: 0, status: '', ...asked, location, company: '' } as const
      const { contentsList, totalItems, totalPages } = await ask('POST /getProducts', wanted, request)
      // Grouping leaves out rows with neither model nor name, while `total` stays the number the
      // server reports.
      const groups = stockGroupsOf(contentsList.map((item) => stockRowOf(item, pictureTime)))
      return { rows: groups.flatMap(({ items }) => items), total: totalItems ?? 0, pages: totalPages ?? 1 }
    },
    failed: '재고 목록을 불러오지 못했습니다.',
  })
  const goods = useList<CatalogItem, { source: ShopTab; category: string }>({
    key: ({ canonical_id, name = '' }) => canonical_id ?? name,
    filter: { source: 'himedi', category: '' },
    enabled: () => isShop.value,
    async read({ source, category, search, page }, request) {
      const wanted = { source: shopOfTab(source), search, category, page }
      const { contentsList, totalItems, totalPages } = await ask(
        'POST /getNoninsuredProducts',
        wanted,
        request,
      )
      // Sold-out products come first within a page. Both parts keep the server's order, so A, B
      // (sold out), C becomes B, A, C.
      const soldOut = contentsList.filter(({ is_out_of_stock }) => is_out_of_stock)
      const rows = [...soldOut, ...contentsList.filter((item) => !soldOut.includes(item))].map((item) => ({
        ...item,
        image: bypassCache(item.image ?? '', pictureTime),
      }))
      return { rows, total: totalItems ?? 0, pages: totalPages ?? 1 }
    },
    failed: '상품 목록을 불러오지 못했습니다.',
  })
  const shown = computed<List>(() => (isShop.value ? goods : stock))

  // Finds the group of a row by its `num`; rows of one group share the same object. The groups are
  // built from the loaded rows, so their totals cover these rows rather than the whole stock.
  const groups = computed(() => {
    const found = new Map<number, StockGroup>()
    for (const group of stockGroupsOf(stock.rows)) for (const { num } of group.items) found.set(num, group)
    return found
  })

  // Settles once, on the first change of `loading`. Later calls of `loadChips` therefore pass
  // their wait at once.
  const firstRows = new Promise<void>((resolve) =>
    watch(
      () => stock.loading,
      () => resolve(),
      { once: true },
    ),
  )

  // Chips appear together with the first rows, so that the rows don't move.
  const categories = shallowRef<ProductCategory[]>([])
  const locations = shallowRef<string[]>([])
  const shopCategories = shallowRef<string[]>([])
  async function loadCategories() {
    // The request starts right away and just its result is held back, so waiting for the rows does
    // not delay the request itself.
    const found = await fetchCategories()
    await firstRows
    categories.value = found
  }
  async function loadLocations() {
    const { data } = await ask('GET /getAllLocations', {}, request)
    await firstRows
    locations.value = [...data].sort(compareStockLocations)
  }
  // Each part handles its own failure, so a failed request for locations leaves the categories
  // working, and this promise still resolves.
  const loadChips = () =>
    Promise.all([loadCategories().catch(report('카테고리 트리')), loadLocations().catch(report('재고위치'))])
  const newestShop = abortPrevious()
  async function loadShopCategories(source: ShopTab) {
    const signal = newestShop()
    // The chips of the previous shop don't apply to the new one, so they go before the request.
    // After a failure there are no chips.
    shopCategories.value = []
    try {
      const asked = { source: shopOfTab(source) }
      const { data } = await ask('GET /getNoninsuredCategories', asked, { ...request, signal })
      // If another tab was chosen meanwhile, this answer must not replace what is shown there. The
      // same test below keeps an aborted request out of the log.
      if (!signal.aborted) shopCategories.value = data
    } catch (error) {
      if (!signal.aborted) report('비급여 상품 카테고리')(error as Error)
    }
  }

  // Rows are loaded first, figures and panels later.
  const figures = useStockFigures()
  void loadChips()
  void firstRows.then(afterPaint).then(figures.load)

  function switchTab(to: StockTab | ShopTab) {
    if (to === tab.value) return
    // `shown` follows `tab`, so the words have to be read before `tab` changes. Going from 전체 to a
    // shop, this line reads from `stock`, and the two assignments to `shown` below write to
    // `goods`.
    const words = shown.value.typed
    tab.value = to
    shown.value.search = words
    shown.value.page = 1
    if (isShopTab(to)) {
      goods.filter = { source: to, category: '' }
      void loadShopCategories(to)
    } else {
      // The signal is not needed here; the call is made to end a category request still running
      // for a shop.
      newestShop()
      stock.filter = { tab: to, ...noChips }
    }
  }

  /** Number of active filters, without the tab. */
  const conditions = computed(() => {
    const { category, subcategory, location } = stock.filter
    // A category and its subcategory count as one condition. Search words, both of these and a
    // location give 3.
    const chosen = isShop.value ? [goods.filter.category] : [category || subcategory, location]
    return [shown.value.typed.trim(), ...chosen].filter(Boolean).length
  })
  function clearFilters() {
    shown.value.search = ''
    if (isShop.value) goods.filter.category = ''
    else Object.assign(stock.filter, noChips)
  }

  // `pictureTime` is not reactive, so a new value doesn't touch images already shown. `read` picks
  // it up when it turns an answer into rows.
  watch([() => stock.queryCount, () => goods.queryCount], () => (pictureTime = Date.now()))

  const loadExtras = coalesce(() => Promise.all([loadChips(), figures.load()]))
  async function refresh() {
    await Promise.all([shown.value.reload(), loadExtras()])
  }
  onReactivated(() => {
    pictureTime = Date.now()
    return refresh()
  })

  takeScans((code) => void (shown.value.search = code))

  async function openItem({ item }: StockRow) {
    const onItemUpdated = ({ imageUpdateTime }: { imageUpdateTime?: number }) => {
      if (imageUpdateTime) pictureTime = imageUpdateTime
      void stock.reload()
    }
    // An update or deletion reloads the rows as soon as it is reported. Chips and figures follow
    // once, after `openScreen` resolves.
    await openScreen('product-detail', { item, onItemUpdated, onProductDeleted: () => void stock.reload() })
    await loadExtras()
  }

  /** All items of the current category, regardless of the search; null if there are none. */
  async function loadAllForBulkEdit(): Promise<ListedItem[] | null> {
    const busy = $dialog.busy('품목 불러오는 중...', '현재 카테고리의 전체 품목을 확인하고 있습니다.')
    try {
      const asked = requestedCategories(stock.filter)
      // The location filter is dropped as well as the search, so the edit covers the category in
      // every location.
      const wanted = { page: 0, search: '', stockSt: 0, status: '', ...asked, location: '' } as const
      const { contentsList } = await ask('POST /getProducts', wanted, request)
      if (contentsList.length) return contentsList
      await $dialog.alert('info', '알림', '수정할 품목이 없습니다.')
    } catch (error) {
      await showFailure(error, '오류', '재고 목록을 불러오는 중 오류가 발생했습니다.')
    } finally {
      busy.close()
    }
    // Reached when there are no items and also after a failure. The user has been told in both
    // cases, so the caller needs no message of its own.
    return null
  }

  /** Opens the product page of a shop, signed in if possible. The URL is external data, so it is checked. */
  async function openShopPage({ source_url = '', source = '' }: CatalogItem) {
    if (!isWebAddress(source_url)) return
    const host = desktop()
    // Without the desktop host, a new browser tab opens the page. No credentials are fetched, and
    // the page gets no handle on this window.
    if (!host) return void window.open(source_url, '_blank', 'noopener,noreferrer')
    const fault = '상품 페이지를 열지 못했습니다.'
    try {
      // A failure can arrive in two ways: as an answer without `success`, whose own message is
      // preferred, or as an exception.
      const answer = await host.openCatalogUrl(source_url, await fetchCatalogCredentials(source))
      if (!answer.success) await $dialog.alert('error', '오류', answer.error || fault)
    } catch (error) {
      await showFailure(error, fault)
    }
  }

  return reactive({
    tab,
    isShop,
    stock,
    goods,
    shown,
    groups,
    categories,
    locations,
    shopCategories,
    figures,
    conditions,
    switchTab,
    clearFilters,
    refresh,
    openItem,
    openShopPage,
    loadAllForBulkEdit,
  })
}
export type ProductListState = ReturnType<typeof useProductList>
