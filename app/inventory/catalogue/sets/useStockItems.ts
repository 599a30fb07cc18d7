import { $apiUrls, companyKey, everyPage, $http, queue } from '@/core'
import { useList } from '@/shell/ui'
import { findCategory, subcategoriesOf, type Choice, type ProductCategory } from '../categories/category-tree'
import { refuseUnless } from '../failure'
import type { StockItem } from '../stock-item'

/** An item as a list shows it; old ones have a `name` instead of `name3`. */
export type ListedItem = StockItem & { name?: string }

/** The company's whole stock, to choose from; its categories may still be on their way. */
export function useStockItems(categoryList: () => ProductCategory[]) {
  return useList({
    key: 'num',
    filter: { category: '' as Choice, below: '' as Choice },
    async read(_, request, show) {
      const items = new Map<number, ListedItem>()
      const inTurn = queue()
      async function readPage(category: string, page: number) {
        const wanted = { page, companykey: String(companyKey()), category, status: 0 }
        const { data } = await inTurn(() => $http.post(`${$apiUrls.corvanta}/getProducts`, wanted, request))
        refuseUnless(data?.code === 200 && Array.isArray(data.contentsList), data?.message)
        for (const item of data.contentsList as ListedItem[]) items.set(item.num, item)
        show([...items.values()])
        return data as { totalPages?: number }
      }
      await Promise.all(categoryList().map(({ name }) => everyPage((page) => readPage(name, page))))
      return [...items.values()]
    },
    where({ name0, name1 }, { category, below }) {
      const chosen = findCategory(categoryList(), category)
      const chosenBelow = findCategory(subcategoriesOf(categoryList(), category), below)
      return (!chosen || name0 === chosen.name) && (!chosenBelow || name1 === chosenBelow.name)
    },
    searchIn: ({ name0, name3, name }) => [name0, name3, name],
    when: () => categoryList().length > 0,
    failed: '재고를 불러오는 중 오류가 발생했습니다.',
  })
}
