import { computed, onBeforeUnmount, ref, shallowRef } from 'vue'
import { $apiUrls, $dialog, $http, companyKey, isReported, latest } from '@/core'
import { isOxygenDevice } from '../../shared/line-kinds'
import type { CatalogItem } from './catalog-item'
import { OWN_STOCK } from './pick-rules'
import { distinctRows, toInsuredRow, toNewRow, toOwnRow, toSetRow, type StockRow } from './stock-row'

/** A category button that is pressed. All but the sets filter by searching for their name. */
export interface CategoryChoice {
  group: 'sets' | 'goods' | 'oxygen' | 'assistive'
  value: string
}
export const SETS = '세트'
export const NEW_ITEMS = '새로운품목'

type Sent = Record<string, any>

const ask = async (path: string, params: Sent) =>
  (await $http.get(`${$apiUrls.corvanta}${path}`, { params })).data

const listIn = (value: unknown): Sent[] => (Array.isArray(value) ? value : [])

async function fetchOwnStock(search: string): Promise<Sent[]> {
  const { data } = await ask('/getAllProducts', { search, companykey: companyKey() })
  return listIn(data?.b_productlist).flatMap(({ products }) => listIn(products))
}

async function fetchInsured(search: string): Promise<Sent[]> {
  const reply = await ask('/getProductsFromNest', { search })
  return listIn([reply, reply?.data, reply?.products].find(Array.isArray))
}

/** What the product picker lists: own stock with the insured list, or the catalogue of a supplier shop. */
export function useProductLists(onOxygenShown: () => void) {
  const sourceTab = ref(OWN_STOCK)
  const searchQuery = ref('')
  const choice = ref<CategoryChoice | null>(null)
  const products = ref<StockRow[]>([])
  const catalogCategories = shallowRef<string[]>([])
  const selectedCatalogCategory = ref('')
  const catalogProducts = shallowRef<CatalogItem[]>([])
  const isLoading = ref(false)
  const error = ref<string | null>(null)
  const isOwnStockTab = computed(() => sourceTab.value === OWN_STOCK)

  const newest = latest()
  const newestCategories = latest()
  // A reply to a picker that has been closed shows no message.
  onBeforeUnmount(() => void newest(Promise.resolve()))

  async function findStock(search: string, onlySets: boolean): Promise<StockRow[]> {
    if (search === NEW_ITEMS) {
      return listIn((await ask('/getNewProducts', { companykey: companyKey() })).data).map(toNewRow)
    }
    if (onlySets) return (await fetchOwnStock('')).filter(({ isSet }) => isSet === true).map(toSetRow)
    const [own, insured] = await Promise.all([fetchOwnStock(search), fetchInsured(search)])
    return distinctRows([...own.map(toOwnRow), ...insured.map(toInsuredRow)])
  }

  async function loadStock() {
    isLoading.value = true
    error.value = null
    const search = searchQuery.value.trim()
    const onlySets = choice.value?.group === 'sets'
    try {
      const rows = await newest(findStock(search, onlySets))
      isLoading.value = false
      const inVain = !rows.length && (onlySets || (search !== '' && search !== NEW_ITEMS))
      if (inVain) {
        const text = onlySets ? '세트 품목이 없습니다.' : `'${search}' 검색어에 해당하는 제품이 없습니다.`
        void $dialog.alert('info', '검색 결과 없음', text)
      }
      // A search in vain leaves what was found before.
      if (!inVain || onlySets) products.value = rows
      if (rows.some((row) => isOxygenDevice(row.item))) onOxygenShown()
    } catch (failure) {
      isLoading.value = false
      if (!products.value.length) error.value = '품목 목록을 불러오지 못했습니다.'
      if (isReported(failure)) return
      void $dialog.alert('error', '오류 발생', '데이터를 불러오는 중 오류가 발생했습니다.')
    }
  }

  async function loadCatalog() {
    isLoading.value = true
    error.value = null
    const request = $http.post(
      `${$apiUrls.corvanta}/getNoninsuredProducts`,
      {
        source: sourceTab.value,
        search: searchQuery.value.trim(),
        category: selectedCatalogCategory.value,
        page: 1,
      },
      { silent: true },
    )
    try {
      catalogProducts.value = listIn((await newest(request)).data?.contentsList)
    } catch {
      catalogProducts.value = []
      error.value = '품목 목록을 불러오지 못했습니다.'
    }
    isLoading.value = false
  }

  async function loadCatalogCategories(source: string) {
    const request = $http.get(`${$apiUrls.corvanta}/getNoninsuredCategories`, {
      params: { source },
      silent: true,
    })
    const reply = await newestCategories(request.catch(() => null))
    catalogCategories.value = reply?.data?.success ? (listIn(reply.data.data) as unknown as string[]) : []
  }

  const load = () => (isOwnStockTab.value ? loadStock() : loadCatalog())

  function switchSourceTab(tab: string) {
    if (tab === sourceTab.value) return
    sourceTab.value = tab
    // The category of the own stock is still in force, and it is a search.
    searchQuery.value = (isOwnStockTab.value && choice.value?.value) || ''
    selectedCatalogCategory.value = ''
    catalogCategories.value = []
    catalogProducts.value = []
    products.value = []
    if (!isOwnStockTab.value) void loadCatalogCategories(tab)
    void load()
  }

  function search() {
    // What is typed takes the place of a category, which is itself a search; sets stay sets.
    const { group, value } = choice.value ?? {}
    if (isOwnStockTab.value && group !== 'sets' && value !== searchQuery.value.trim()) choice.value = null
    void load()
  }

  /** A second press on a category lets it go. */
  function chooseCategory(group: CategoryChoice['group'], value: string) {
    const isChosen = choice.value?.group === group && choice.value.value === value
    choice.value = isChosen || !value ? null : { group, value }
    searchQuery.value = choice.value?.value ?? ''
    void load()
  }

  function selectCatalogCategory(name: string) {
    selectedCatalogCategory.value = selectedCatalogCategory.value === name ? '' : name
    void load()
  }

  return {
    sourceTab,
    isOwnStockTab,
    searchQuery,
    choice,
    products,
    catalogCategories,
    selectedCatalogCategory,
    catalogProducts,
    isLoading,
    error,
    load,
    search,
    switchSourceTab,
    chooseCategory,
    selectCatalogCategory,
  }
}
