import { computed, onBeforeUnmount, reactive, ref, watch } from 'vue'
import { $apiUrls, companyKey, everyPage, $http, queue, tellFailure } from '@/core'
import { findCategory, subcategoriesOf, type Choice, type ProductCategory } from '../categories/category-tree'
import { refuseUnless } from '../failure'
import type { StockItem } from '../stock-item'

/** An item as a list shows it; old ones have a `name` instead of `name3`. */
export type ListedItem = StockItem & { name?: string }

/** The company's stock by categories, to choose from. */
export function useStockItems(categoryList: () => ProductCategory[]) {
  const selectedCategory = ref<Choice>('')
  const selectedCategory2 = ref<Choice>('')
  const searchQuery = ref('')
  /** By the category that they were loaded for. */
  const productsByCategory = reactive(new Map<number, ListedItem[]>())
  const loadingProducts = ref(false)
  const inTurn = queue()
  let isGone = false
  onBeforeUnmount(() => (isGone = true))

  async function readPage(category: string, page: number) {
    const { data } = await $http.post(
      `${$apiUrls.corvanta}/getProducts`,
      { page, companykey: String(companyKey()), category, status: 0 },
      { silent: true },
    )
    refuseUnless(data?.code === 200 && Array.isArray(data.contentsList), data?.message)
    return data as { contentsList: ListedItem[]; totalPages?: number }
  }

  /** Replaces what is known of a category as its pages arrive, the first at once. */
  async function loadProductsByCategory({ num, name }: ProductCategory) {
    const pages = await everyPage(async (page) => {
      const reply = await inTurn(() => readPage(name, page))
      if (page === 1 && !productsByCategory.has(num)) productsByCategory.set(num, reply.contentsList)
      loadingProducts.value = false
      return reply
    })
    productsByCategory.set(
      num,
      pages.flatMap(({ contentsList }) => contentsList),
    )
  }

  async function load(categories: ProductCategory[]) {
    loadingProducts.value = categories.some(({ num }) => !productsByCategory.has(num))
    try {
      await Promise.all(categories.map(loadProductsByCategory))
    } catch (error) {
      if (!isGone) await tellFailure(error, '재고를 불러오는 중 오류가 발생했습니다.')
    } finally {
      loadingProducts.value = false
    }
  }
  // The categories may still be on their way.
  watch(categoryList, load, { immediate: true })

  function onCategoryChange(num: Choice) {
    selectedCategory.value = num
    selectedCategory2.value = ''
    const chosen = findCategory(categoryList(), num)
    void load(chosen ? [chosen] : categoryList())
  }

  const filteredProducts = computed(() => {
    const chosen = selectedCategory.value
    const items = chosen ? (productsByCategory.get(chosen) ?? []) : [...productsByCategory.values()].flat()
    const distinct = [...new Map(items.map((item) => [item.num, item])).values()]
    const below = findCategory(subcategoriesOf(categoryList(), chosen), selectedCategory2.value)?.name
    const wanted = searchQuery.value.toLowerCase()
    return distinct.filter(
      ({ name0, name1, name3, name }) =>
        (!below || name1 === below) &&
        (!wanted || [name0, name3, name].some((text) => text?.toLowerCase().includes(wanted))),
    )
  })

  return {
    selectedCategory,
    selectedCategory2,
    searchQuery,
    loadingProducts,
    onCategoryChange,
    filteredProducts,
  }
}
