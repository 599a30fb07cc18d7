/*
 * Keeps the state of one rental list and loads its rows. `useList` calls `read` with the current
 * search, page, sorting and state, and `read` adds the date range and the company. `readByEnd`
 * uses the same filters but goes through all pages for the bulk extension, and `snapshot` gives
 * the values from which the list can be restored.
 */
import { reactive } from 'vue'
import type { RentalListRow } from '@bridge/server'
import { ask, companyKey, fetchAllPages, todayInKorea } from '@/core'
import { presetSpan, type DateSpan } from '@/core/text/date-text'
import { useDateRange } from '@/core/text/today'
import { useList } from '@/shell/ui'
import { extensionRange, rentalQuery, wholeRange, type RentalKind } from './rental-lists'

export interface SavedRentalList {
  search: string
  range: DateSpan
  page: number
  state: string
}

/** One list of the page. A new date range applies from the next request on. */
export function useRentalList(
  kind: RentalKind,
  { lastVisit, ...saved }: Partial<SavedRentalList> & { lastVisit?: number } = {},
) {
  const thisMonth = (today: string) => presetSpan('thisMonth', today)
  // `list` is declared further down, so this callback must not run before `useList` has returned.
  const range = useDateRange(thisMonth, () => list.reload(1), { ...saved.range, lastVisit })
  /** The last count. Another page of the same query needs no new one. */
  let last = { question: '', page: 0, total: 0 }

  const list = useList({
    key: 'num',
    search: saved.search,
    page: saved.page,
    filter: { state: saved.state ?? '' },
    read: async ({ search, page, size, sort, state }, request) => {
      const wanted = { search, page, size, sort, state }
      const query = rentalQuery(kind, wanted, wholeRange(range.value, todayInKorea()))
      // The page is blanked, so that two pages of one query give the same question. Going from
      // page 1 to 2 skips the count, while reloading page 2 counts again, as rows may have come or
      // gone.
      const question = JSON.stringify({ ...query, page: 0 })
      const skipCount = question === last.question && page !== last.page
      const params = { ...query, companykey: companyKey(), skipCount }
      const { rentals, totalItems } = await ask('POST /getRentalList', { params }, request)
      // Without a count in the answer, a skipped one keeps the last total and otherwise the rows
      // are counted. `last` changes only after an answer, so a failed request does not affect it.
      last = { question, page, total: Number(totalItems ?? (skipCount ? last.total : rentals.length)) || 0 }
      return { rows: rentals, total: last.total }
    },
  })

  /** Reads all rentals of the list sorted by end, see `extensionRange`. */
  function readByEnd(): Promise<RentalListRow[]> {
    const sort = { key: 'rental_end', dir: 'asc' } as const
    const all = { search: list.search, state: list.filter.state, sort, size: 100 }
    const days = extensionRange(range.value, todayInKorea())
    return fetchAllPages(
      async (page) => {
        const query = rentalQuery(kind, { ...all, page }, days)
        const params = { ...query, companykey: companyKey(), skipCount: false }
        const { rentals, ...totals } = await ask('POST /getRentalList', { params })
        return { rows: rentals, ...totals }
      },
      ({ num }) => num,
    )
  }

  // Reads reactive values, so that the `watch` in `useRentalPage` notices each change and saves
  // it.
  const snapshot = (): SavedRentalList => ({
    search: list.search,
    range: range.value,
    page: list.page,
    state: list.filter.state,
  })
  // `reactive` unwraps the range: users of the list read `range` without `.value`.
  return reactive({ list, range, readByEnd, snapshot })
}
export type RentalListState = ReturnType<typeof useRentalList>
