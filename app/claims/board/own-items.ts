import type { ListedItem } from '@bridge/server'
import { ask, fetchAllPages } from '@/core'

const ANY = { search: '', stockSt: 0, status: '', subcategory: '', location: '', company: '' } as const

/** The items of a category in the company's own stock. */
export async function readOwnItems(category: string, signal: AbortSignal): Promise<ListedItem[]> {
  const pages = await fetchAllPages((page) =>
    ask('POST /getProducts', { page, category, ...ANY }, { silent: true, signal }),
  )
  return pages.flatMap(({ contentsList }) => contentsList)
}
