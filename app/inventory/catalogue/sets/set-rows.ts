import type { ListedItem, ProductSet, ProductSetItem } from '@bridge/server'
import {
  categoryText,
  findCategory,
  subcategoriesOf,
  type Choice,
  type ProductCategory,
} from '../categories/category-tree'

/** The category is typed, not selected. */
export const CUSTOM = '__custom__'

/** Form fields of a line. */
export interface SetRowDraft {
  category: Choice | typeof CUSTOM
  /** The selected subcategory, or the typed category. */
  category2: Choice | string
  productName: string
  quantity: number | null
  price: number | null
}

export const blankRow = (): SetRowDraft => ({
  category: CUSTOM,
  category2: '',
  productName: '',
  quantity: 1,
  price: 0,
})

export const isBlankRow = (row: SetRowDraft): boolean => JSON.stringify(row) === JSON.stringify(blankRow())

export const setTotalOf = ({ categories }: ProductSet): number =>
  (categories ?? []).reduce((sum, { price, quantity }) => {
    const [each, count] = [Number(price) || 0, Math.trunc(Number(quantity)) || 0]
    return sum + Math.max(0, each) * Math.max(0, count)
  }, 0)

function categoryOf({ category, category2 }: SetRowDraft, tree: ProductCategory[]): string {
  if (category === CUSTOM) return String(category2).trim()
  const first = findCategory(tree, category)?.name ?? ''
  return categoryText(first, findCategory(subcategoriesOf(tree, category), category2 as Choice)?.name)
}

/** The rows with an item name. An empty quantity becomes 1, an empty price 0. */
export const setItemsOf = (rows: readonly SetRowDraft[], tree: ProductCategory[]): ProductSetItem[] =>
  rows
    .filter(({ productName }) => productName.trim())
    .map((row) => ({
      category: categoryOf(row, tree),
      name: row.productName.trim(),
      quantity: row.quantity || 1,
      price: row.price ?? 0,
    }))

export interface SetContent {
  name: string
  categories: ProductSetItem[]
}
/** A stored set in the format of a request. */
export const setContentOf = (set: ProductSet): SetContent => ({
  name: set.name,
  categories: setItemsOf(rowsOfSet(set), []),
})

/** The form rows of a stored set. Its categories become typed ones. */
export const rowsOfSet = ({ categories }: ProductSet): SetRowDraft[] =>
  categories?.length
    ? categories.map(({ category, name, quantity, price }) => ({
        category: CUSTOM,
        category2: category ?? '',
        productName: name ?? '',
        quantity: Number(quantity) || 0,
        price: Number(price) || 0,
      }))
    : [blankRow()]

/** The form row for one piece of a stock item. A category that no longer exists becomes a typed one. */
export function rowOfItem(item: ListedItem, tree: ProductCategory[]): SetRowDraft {
  const first = tree.find(({ name }) => name === item.name0)
  return {
    category: first?.num ?? CUSTOM,
    category2: first
      ? (first.subcategories.find(({ name }) => name === item.name1)?.num ?? '')
      : (item.name0 ?? ''),
    productName: item.name3 || item.name || '',
    quantity: 1,
    price: item.price ?? 0,
  }
}
