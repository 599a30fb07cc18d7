import { ask } from '@/core'

export interface Subcategory {
  num: number
  name: string
}

/** A main category with its subcategories. Items refer to both by name. */
export interface ProductCategory extends Subcategory {
  subcategories: Subcategory[]
}

export async function fetchCategories(
  request: { signal?: AbortSignal; silent: true } = { silent: true },
): Promise<ProductCategory[]> {
  const { data: tree } = await ask('GET /getAllCategories', {}, request)
  return tree.map(({ subcategories, ...category }) => ({ ...category, subcategories: subcategories ?? [] }))
}

/** The number of the selected category, "" for none. */
export type Choice = number | ''

export const findCategory = <Category extends Subcategory>(
  list: readonly Category[],
  num: Choice,
): Category | undefined => list.find((category) => category.num === num)

export const subcategoriesOf = (tree: readonly ProductCategory[], num: Choice): Subcategory[] =>
  findCategory(tree, num)?.subcategories ?? []

export const categoryOptions = (list: readonly Subcategory[]) =>
  list.map(({ num, name }) => ({ value: num, label: name }))

/** "당뇨용품 > 혈당측정", or the first name alone. */
export const categoryText = (first: string, second?: string): string =>
  second ? `${first} > ${second}` : first

export interface CategoryEntry {
  category1: number
  category2?: number
  text: string
}

/** Main categories that match or have a matching subcategory, each followed by all its subcategories. */
export function searchCategories(tree: readonly ProductCategory[], words: string): CategoryEntry[] {
  const wanted = words.trim().toLowerCase()
  return tree
    .filter(({ name, subcategories }) =>
      [name, ...subcategories.map((one) => one.name)].some((text) => text.toLowerCase().includes(wanted)),
    )
    .flatMap(({ num, name, subcategories }) => [
      { category1: num, text: name },
      ...subcategories.map((one) => ({
        category1: num,
        category2: one.num,
        text: categoryText(name, one.name),
      })),
    ])
}
