import type { ListedItem } from '@bridge/server'
import { ask, fetchAllPages } from '@/core'

const ANY = { search: '', stockSt: 0, status: '', subcategory: '', location: '', company: '' } as const

/** The items of a category in the company's own stock. */
export const readOwnItems = (category: string, signal: AbortSignal): Promise<ListedItem[]> =>
  fetchAllPages(
    async (page) => {
      const wanted = { page, category, ...ANY }
      const { contentsList, ...totals } = await ask('POST /getProducts', wanted, { silent: true, signal })
      return { rows: contentsList, ...totals }
    },
    ({ num }) => num,
  )
