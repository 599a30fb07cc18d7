/*
 * Loads stock items category by category and offers them as one list with filters and a search.
 * Every page that arrives goes into a map shared by the whole read, and the map's content is shown
 * at once, so rows appear before the last page is in. The filters then compare the category names
 * of each row with the entries chosen in the category tree.
 */
import type { ListedItem } from '@bridge/server'
import { ask, createLimiter, fetchAllPages } from '@/core'
import { useList, type Query } from '@/shell/ui'
import { findCategory, subcategoriesOf, type Choice, type ProductCategory } from '../categories/category-tree'

/** All stock items of the company. They are requested by category, so the categories must be loaded first. */
export function useStockItems(categories: Query<ProductCategory[]>) {
  const categoryList = () => categories.data ?? []
  return useList({
    key: 'num',
    filter: { category: '' as Choice, below: '' as Choice },
    async read(_, request, show) {
      const items = new Map<number, ListedItem>()
      // One limiter for the whole read: all categories start together, but each page request has
      // to pass through it.
      const inTurn = createLimiter()
      async function readPage(category: string, page: number) {
        const wanted = { page, category, status: 0 }
        const { contentsList, ...totals } = await inTurn(() => ask('POST /getProducts', wanted, request))
        for (const item of contentsList) items.set(item.num, item)
        show([...items.values()])
        return { rows: contentsList, ...totals }
      }
      const readAll = ({ name }: ProductCategory) =>
        fetchAllPages(
          (page) => readPage(name, page),
          ({ num }) => num,
        )
      return (await Promise.all(categoryList().map(readAll))).flat()
    },
    where({ name0, name1 }, { category, below }) {
      // A choice without a matching category drops its condition, so it hides no rows.
      const chosen = findCategory(categoryList(), category)
      const chosenBelow = findCategory(subcategoriesOf(categoryList(), category), below)
      return (!chosen || name0 === chosen.name) && (!chosenBelow || name1 === chosenBelow.name)
    },
    searchIn: ({ name0, name3, name }) => [name0, name3, name],
    enabled: () => !categories.state,
    failed: '재고를 불러오는 중 오류가 발생했습니다.',
  })
}
