import { reactive, ref, toRaw, watch } from 'vue'
import { usePageState } from '@/core'
import type { Sorting } from './table'

/** The query of a list; `read` also gets the fields of its filter. */
export interface ListQuery {
  search: string
  page: number
  size: number
  sort: Sorting | null
}

/** A query that was sent, and the names of the properties that `read` has used. Others don't need a new request. */
export interface SentQuery<Filter extends object = object> {
  values: ListQuery & Filter
  used: Set<string>
}

interface InitialQuery<Filter> {
  filter?: Filter
  search?: string
  sort?: Sorting | null
  size?: number
  page?: number
  storageKey?: string
}

const SERVER_PAGE = 10
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** Search, filter, sorting and page of a list. With `storageKey` they survive a restart of the program. */
export function useListQuery<Filter extends object>(initial: InitialQuery<Filter>) {
  const stored = initial.storageKey ? usePageState(initial.storageKey, () => snapshot()) : undefined
  const restored = (stored?.restored ?? {}) as Record<string, unknown>

  const filter = reactive({ ...initial.filter }) as Filter
  for (const name of Object.keys(filter)) {
    if (name in restored) (filter as Record<string, unknown>)[name] = restored[name]
  }
  const search = ref(String(restored.searchQuery ?? initial.search ?? ''))
  /** Text of the search box. */
  const typed = ref(search.value)
  const sort = ref(initial.sort ?? null)
  const size = ref(Number(restored.itemsPerPage ?? initial.size ?? SERVER_PAGE))
  const page = ref(Number(restored.currentPage ?? initial.page ?? 1))
  const snapshot = () => ({
    searchQuery: typed.value,
    searchSubmitted: search.value,
    currentPage: page.value,
    itemsPerPage: size.value,
    ...toRaw(filter),
  })
  // Saved on every change, as the program may end at any moment.
  if (stored) watch(() => JSON.stringify(snapshot()), stored.save)

  const current = (): ListQuery & Filter => ({
    ...filter,
    search: search.value,
    page: page.value,
    size: size.value,
    sort: sort.value,
  })
  let lastSent: SentQuery<Filter> | undefined

  return {
    filter,
    search,
    typed,
    sort,
    size,
    page,
    current,
    applyTyped() {
      if (typed.value.trim() !== search.value) search.value = typed.value.trim()
    },
    /** Returns the current query for `read`, which records what it uses of it in `sent`. */
    send(): { query: ListQuery & Filter; sent: SentQuery<Filter> } {
      const sent: SentQuery<Filter> = (lastSent = { values: current(), used: new Set() })
      const query = {} as ListQuery & Filter
      for (const [name, value] of Object.entries(sent.values)) {
        const get = () => (sent.used.add(name), value)
        Object.defineProperty(query, name, { get, enumerable: true })
      }
      return { query, sent }
    },
    /** Whether all values that the last request used are still the same. */
    isUpToDate() {
      const [now, before] = [current(), lastSent?.values] as Record<string, unknown>[]
      return [...(lastSent?.used ?? [])].every((name) => isSame(now[name], before[name]))
    },
  }
}
