/*
 * Supplies the product picker with rows from two kinds of source, of which just the one that fits
 * sourceTab is enabled. The stock list reads through findStock, while the catalogue and its
 * categories are read for one supplier. A chosen category works by writing the search text and the
 * set filter of the stock list. The visible choice is derived back from those two, so a typed
 * search and a marked category cannot contradict each other.
 */
import type { CatalogItem, InsuredItem, ListedItem } from '@bridge/server'
import { computed, ref } from 'vue'
import { $dialog, ask } from '@/core'
import { useList, type ListRequest } from '@/shell/ui'
import { OWN_STOCK } from './pick-rules'
import {
  distinctRows,
  stockKey,
  toInsuredRow,
  toNewRow,
  toOwnRow,
  toSetRow,
  type StockRow,
} from './stock-row'
import { isRespiratoryItem } from './useRentalCheck'

/** The chosen category. All except sets filter by a search for their name. */
export interface CategoryChoice {
  group: 'sets' | 'goods' | 'oxygen' | 'assistive'
  value: string
}
export const SETS = '세트'
export const NEW_ITEMS = '새로운품목'

async function fetchOwnStock(search: string, request: ListRequest): Promise<ListedItem[]> {
  const { data } = await ask('GET /getAllProducts', { search }, request)
  // The reply is grouped. The groups are joined into one flat list, and a group without products
  // adds nothing.
  return data.b_productlist.flatMap(({ products }) => products ?? [])
}

async function fetchInsured(search: string, request: ListRequest): Promise<InsuredItem[]> {
  const reply = await ask('GET /getProductsFromNest', { search }, request)
  // The list can come bare or inside an object, under data or products. Without any of these the
  // result is empty.
  return Array.isArray(reply) ? reply : (reply?.data ?? reply?.products ?? [])
}

async function findStock(search: string, onlySets: boolean, request: ListRequest): Promise<StockRow[]> {
  // This word stands for a request of its own, so it is tested before the set filter and never
  // sent as a search.
  if (search === NEW_ITEMS) return (await ask('GET /getNewProducts', {}, request)).data.map(toNewRow)
  // Sets are picked out here, not by the server, and the search word is not passed on. Only an
  // isSet of exactly true counts.
  if (onlySets) return (await fetchOwnStock('', request)).filter(({ isSet }) => isSet === true).map(toSetRow)
  // Both requests run at the same time, and if one fails, the whole read fails. Own rows go first,
  // so distinctRows keeps the own row when an insured one has the same key.
  const [own, insured] = await Promise.all([fetchOwnStock(search, request), fetchInsured(search, request)])
  return distinctRows([...own.map(toOwnRow), ...insured.map(toInsuredRow)])
}

/** Lists of the product picker: own stock with the insured list, or the catalogue of a supplier shop. */
export function useProductLists(onOxygenShown: () => void, category?: CategoryChoice) {
  const sourceTab = ref(OWN_STOCK)
  const isOwnStockTab = computed(() => sourceTab.value === OWN_STOCK)
  const failed = '품목 목록을 불러오지 못했습니다.'

  // The category clicked last. It can be out of date after a typed search, so readers use choice.
  const pressed = ref(category ?? null)
  const stock = useList({
    key: stockKey,
    search: category?.value,
    filter: { onlySets: false },
    enabled: () => isOwnStockTab.value,
    failed,
    async read({ search, onlySets }, request): Promise<readonly StockRow[]> {
      const rows = await findStock(search, onlySets, request)
      if (rows.some((row) => isRespiratoryItem(row.item))) onOxygenShown()
      // An empty result is only worth a message if the user asked for something, by a search or by
      // the set filter. New items may be empty without one.
      if (rows.length || search === NEW_ITEMS || !(search || onlySets)) return rows
      const text = onlySets ? '세트 품목이 없습니다.' : `'${search}' 검색어에 해당하는 제품이 없습니다.`
      // Not awaited, so the read finishes while the message is still open.
      void $dialog.alert('info', '검색 결과 없음', text)
      // A search without results keeps the previous rows.
      return onlySets ? rows : stock.found
    },
  })
  /** A typed search replaces the chosen category, except for sets. */
  const choice = computed(() =>
    stock.filter.onlySets || pressed.value?.value === stock.search ? pressed.value : null,
  )

  const catalog = useList({
    key: ({ source, canonical_id }: CatalogItem) => `${source}-${canonical_id}`,
    filter: { source: '', category: '' },
    enabled: () => !isOwnStockTab.value,
    failed,
    async read({ source, search, category }, request): Promise<CatalogItem[]> {
      const wanted = { source, search, category, page: 1 }
      return (await ask('POST /getNoninsuredProducts', wanted, request)).contentsList
    },
  })
  const list = computed(() => (isOwnStockTab.value ? stock : catalog))

  const catalogCategories = useList({
    key: 'name',
    filter: { source: '' },
    enabled: () => !isOwnStockTab.value,
    failed: '카테고리를 불러오지 못했습니다.',
    async read({ source }, request) {
      const { data } = await ask('GET /getNoninsuredCategories', { source }, request)
      return data.map((name) => ({ name }))
    },
  })

  function switchSourceTab(tab: string) {
    if (tab === sourceTab.value) return
    sourceTab.value = tab
    // The chosen category of the own stock still applies, as a search.
    if (isOwnStockTab.value) stock.search = choice.value?.value ?? ''
    else {
      catalog.search = ''
      // The filter is replaced as a whole, so a category of the previous supplier does not carry
      // over.
      catalog.filter = { source: tab, category: '' }
      // The category list has a filter of its own and needs the supplier separately.
      catalogCategories.filter.source = tab
    }
  }

  /** A second click on a category clears it. */
  function chooseCategory(group: CategoryChoice['group'], value: string) {
    // Compared with choice, not with pressed: if a typed search has replaced the category, a click
    // on it chooses it again instead of clearing it.
    const isChosen = choice.value?.group === group && choice.value.value === value
    pressed.value = isChosen || !value ? null : { group, value }
    // Both settings are derived from pressed, so clearing a set choice also turns the set filter
    // off.
    stock.filter.onlySets = pressed.value?.group === 'sets'
    stock.search = pressed.value?.value ?? ''
  }

  function selectCatalogCategory(name: string) {
    catalog.filter.category = catalog.filter.category === name ? '' : name
  }

  return {
    sourceTab,
    isOwnStockTab,
    list,
    stock,
    catalog,
    choice,
    catalogCategories,
    switchSourceTab,
    chooseCategory,
    selectCatalogCategory,
  }
}
