import { computed, onScopeDispose, reactive, ref, shallowRef, toRaw, watch } from 'vue'
import {
  abortPrevious,
  failureReason,
  fetchAllPages,
  onPageEvents,
  retryTogether,
  type EditRequest,
} from '@/core'
import { useListQuery, type ListQuery, type SentQuery } from './list-query'
import { useSelection, type SelectionScope } from './list-selection'
import { findsAll, searchText, sortRows, type Key, type Sorting } from './table'
import { useEdits, type EditOptions, type Edits } from './useEdits'

/** A page from the server, with totals. */
export interface ListPage<Row> {
  rows: readonly Row[]
  /** Rows on all pages together. */
  total: number
  /** Computed from `total` if omitted. */
  pages?: number
}

/** Options for the request: a newer query cancels it, and the list shows failures itself. */
export interface ListRequest {
  signal: AbortSignal
  silent: true
}

export interface ListOptions<Row extends object, Filter extends object> extends EditOptions<Row> {
  /** The field that identifies a row, or a function that returns its key. Default: the row object itself. */
  key?: (keyof Row & string) | ((row: Row) => Key)
  /**
   * Returns a page, or all rows, which are then sorted and paged locally. Runs again when a property that it reads from
   * `wanted` changes. If it does not read `search`, the list searches locally. `show` displays partial results.
   */
  read?: (
    wanted: ListQuery & Filter,
    request: ListRequest,
    show: (soFar: readonly object[]) => void,
  ) => Promise<ListPage<Row> | readonly Row[]>
  /** Rows from elsewhere, instead of `read`. */
  rows?: () => readonly Row[]
  /** The list that `rows` are derived from; its loading and error states appear here, too. */
  from?: Pick<List, 'loading' | 'error' | 'reason' | 'reload'>
  /** Initial values of `list.filter`. */
  filter?: Filter
  /** Filters rows locally. */
  where?: (row: Row, filter: Filter) => boolean
  /** Values for the local search; default all texts and numbers of the row. */
  searchIn?: (row: Row) => readonly unknown[]
  /** Rows per page; default 10 for server pages, no pages for local rows. */
  size?: number
  page?: number
  search?: string
  sort?: Sorting | null
  ticks?: SelectionScope
  /** While false, the list reads only on `reload()`. It reads again when this becomes true. */
  enabled?: () => boolean
  /** Key under which search, filter, page and size are stored for the next start. */
  storageKey?: string
  /** Error text if reading fails; the reason is added automatically. */
  failed?: string
}

/** A list for `DataTable`, `Pager` and `SearchBox`. Setting `search`, `filter`, `sort`, `page` or `size` updates it. */
/* eslint-disable @typescript-eslint/no-explicit-any -- tables and pagers take lists of everything */
export interface List<Row extends object = any, Filter extends object = any, Request = any> extends Edits<
  Row,
  Request
> {
  /* eslint-enable @typescript-eslint/no-explicit-any */
  /** Rows of the current page. */
  readonly rows: readonly Row[]
  /** Loaded rows that match, and all loaded rows, both with unsaved edits. */
  readonly found: readonly Row[]
  readonly all: readonly Row[]
  /** Matching rows on all pages. */
  readonly total: number
  /** `total` for display; undefined until loaded and after a failure. */
  readonly count: number | undefined
  readonly pages: number
  page: number
  size: number
  search: string
  /** Text of the search box; the next query applies it. */
  typed: string
  sort: Sorting | null
  filter: Filter
  readonly loading: boolean
  readonly error: string | null
  readonly reason: string
  selected: Row[]
  /** Reads the current or another page again. */
  reload(page?: number): Promise<void>
  /** Changes loaded rows without a request; unknown keys are ignored. */
  patch(keys: Key | readonly Key[], fields: Partial<Row>): void
  keyOf(row: Row): Key
  isSelected(row: Row): boolean
  select(rows: readonly Row[], on: boolean): void
  /** Rows that "select all" covers. */
  readonly selectable: readonly Row[]
  /** Whether a search needs no request. */
  readonly isLocalSearch: boolean
  /** Increases with each new query, whose result then starts at the top. */
  readonly queryCount: number
}

/** Gives each row a key: its own, or a number if it has none. */
function useKeys<Row extends object>(key: ListOptions<Row, object>['key']) {
  /** Keys of rows without a key field, and of edited copies. */
  const assigned = new WeakMap<object, Key>()
  let lastKey = 0
  return {
    keyOf(row: Row): Key {
      const raw = toRaw(row)
      const known = assigned.get(raw)
      if (known !== undefined) return known
      if (typeof key === 'function') return key(row)
      if (key) return row[key] as Key
      assigned.set(raw, ++lastKey)
      return lastKey
    },
    withKey: (copy: Row, key: Key) => (assigned.set(copy, key), copy),
  }
}

/** What `read` has returned. */
interface Result<Row> extends Partial<ListPage<Row>> {
  rows: readonly Row[]
  /** The server has searched. */
  isSearched?: boolean
}
const resultOf = <Row>(reply: ListPage<Row> | readonly Row[]): Result<Row> =>
  'rows' in reply ? reply : { rows: reply }

/** Handles server pages, whole lists, and rows from elsewhere. */
export function useList<Row extends object, Filter extends object = Record<never, never>>(
  options: ListOptions<Row, Filter> & ({ read: object } | { compare: object }),
): List<Row, Filter, EditRequest>
export function useList<Row extends object, Filter extends object = Record<never, never>>(
  options: ListOptions<Row, Filter>,
): List<Row, Filter, { silent: true }>
export function useList<Row extends object, Filter extends object>(
  options: ListOptions<Row, Filter>,
): List<Row, Filter> {
  const { read, from, where, searchIn = Object.values } = options
  const { keyOf, withKey } = useKeys(options.key)
  const query = useListQuery(options)
  const { filter, search, sort, page, size } = query

  // Loaded rows, with unsaved edits

  const unread: Result<Row> = { rows: [] }
  const result = shallowRef(unread)
  const loaded = computed(() => options.rows?.() ?? result.value.rows)
  /** The query of the loaded rows. */
  let shownQuery: SentQuery<Filter> | undefined

  /** All rows of the queries, each read once: those that differ in their page only are one. */
  async function readAll(queries: ReadonlySet<object>): Promise<readonly Row[]> {
    const different = new Map<string, ListQuery & Filter>()
    for (const { values, used } of queries as ReadonlySet<SentQuery<Filter>>) {
      const names = [...used].filter((name) => name !== 'page').sort()
      different.set(JSON.stringify(names.map((name) => [name, values[name as keyof ListQuery]])), values)
    }
    const readPages = (values: ListQuery & Filter) =>
      fetchAllPages(async (page) => {
        const { signal } = new AbortController()
        const reply = await read!({ ...values, page }, { signal, silent: true }, () => {})
        if (!('rows' in reply)) return { rows: reply }
        const { rows, total = 0, pages = Math.ceil(total / values.size) } = reply
        return { rows, totalItems: total, totalPages: pages }
      }, keyOf)
    return (await Promise.all([...different.values()].map(readPages))).flat()
  }
  const edits = useEdits(options, {
    loaded: () => loaded.value,
    keyOf,
    withKey,
    reload: load,
    query: () => shownQuery,
    readAll: read && readAll,
  })
  const { all, searched, isPinned } = edits

  // Matching rows and their pages

  const isServerPage = computed(() => result.value.total !== undefined)
  const isLocalSearch = computed(() => !result.value.isSearched)
  const filtered = computed(() =>
    where ? searched.value.filter((row) => where(row, filter) || isPinned(row)) : searched.value,
  )
  const texts = computed(() => filtered.value.map((row) => searchText(searchIn(row))))
  const matching = computed(() => {
    if (!search.value || !isLocalSearch.value) return filtered.value
    const isFound = findsAll(search.value)
    return filtered.value.filter((row, index) => isFound(texts.value[index]) || isPinned(row))
  })
  const found = computed(() =>
    sort.value && !isServerPage.value ? sortRows(matching.value, sort.value) : matching.value,
  )
  const total = computed(() => result.value.total ?? found.value.length)
  const pages = computed(() => {
    const counted = options.size || isServerPage.value ? Math.ceil(total.value / size.value) : 1
    return Math.max(1, result.value.pages ?? counted)
  })
  const shownPage = computed(() => (isServerPage.value ? page.value : Math.min(page.value, pages.value)))
  const rows = computed(() => {
    if (isServerPage.value || pages.value === 1) return found.value
    return found.value.slice((shownPage.value - 1) * size.value, shownPage.value * size.value)
  })
  const selection = useSelection(
    options.ticks ?? 'page',
    { page: rows, found, all },
    { keyOf, current: edits.members.current },
  )

  // Reading

  const loading = ref(false)
  const error = ref<string | null>(null)
  const reason = ref('')
  const isUnknown = computed(
    () =>
      (from?.error ?? error.value) ||
      (read ? result.value === unread : from?.loading && !loaded.value.length),
  )
  const abortLast = abortPrevious()
  onScopeDispose(() => void abortLast())
  const isEnabled = () => options.enabled?.() ?? true
  const reportRead = retryTogether(() => isEnabled() && load())
  onPageEvents({ 'background-work-done': () => isEnabled() && load() })

  async function load(): Promise<void> {
    if (from?.error) return from.reload()
    if (!read) return
    const signal = abortLast()
    loading.value = true
    selection.clearBeforeReading()
    const { query: wanted, sent } = query.send()
    function show(reply: ListPage<Row> | readonly Row[]) {
      shownQuery = sent
      result.value = { ...resultOf(reply), isSearched: sent.used.has('search') }
      error.value = null
    }
    try {
      const reply = await read(wanted, { signal, silent: true }, (soFar) => {
        if (signal.aborted) return
        show(soFar as readonly Row[])
        loading.value = false
      })
      if (signal.aborted) return
      const { rows, total, pages } = resultOf(reply)
      if (!Array.isArray(rows)) throw new Error('The answer holds no rows')
      if (!rows.length && total !== undefined && page.value > 1) {
        // The last page no longer exists.
        page.value = Math.max(1, Math.min(pages ?? Math.ceil(total / size.value), page.value - 1))
        return load()
      }
      show(reply)
      reportRead(true)
      // The query changed before it was known which properties `read` uses.
      if (!query.isUpToDate()) return load()
    } catch (failure) {
      if (signal.aborted) return
      console.error('목록 조회 실패:', (failure as Error).message)
      result.value = unread
      error.value = options.failed ?? '목록을 불러오지 못했습니다.'
      reason.value = failureReason(failure, '')
      reportRead(false)
    }
    loading.value = false
  }

  // A new query starts on page 1 and applies the search box. Changes made together cause one request.
  const queryCount = ref(0)
  watch(
    () => JSON.stringify([search.value, filter, sort.value, size.value]),
    () => {
      query.applyTyped()
      page.value = 1
      edits.unpin()
    },
    { flush: 'sync' },
  )
  watch(
    isEnabled,
    (enabled) => {
      if (enabled) return void (loading.value || load())
      abortLast()
      loading.value = false
    },
    { immediate: true },
  )
  watch(
    () => JSON.stringify(query.current()),
    () => {
      queryCount.value++
      selection.clearForNewQuery()
      if (isEnabled() && !query.isUpToDate()) void load()
    },
  )

  return reactive({
    ...edits.members,
    rows,
    found,
    all,
    total,
    count: computed(() => (isUnknown.value ? undefined : total.value)),
    pages,
    page: computed({
      get: () => shownPage.value,
      set: (wanted) => {
        query.applyTyped()
        page.value = wanted
      },
    }),
    size,
    search: computed({
      get: () => search.value,
      set: (text) => {
        query.typed.value = text
        query.applyTyped()
      },
    }),
    typed: query.typed,
    sort,
    filter: computed({ get: () => filter, set: (fields) => void Object.assign(filter, fields) }),
    loading: computed(() => from?.loading ?? loading.value),
    error: computed(() => from?.error ?? error.value),
    reason: computed(() => from?.reason ?? reason.value),
    selected: selection.selected,
    isSelected: selection.isSelected,
    select: selection.select,
    selectable: selection.selectable,
    async reload(wanted?: number) {
      query.applyTyped()
      if (wanted) page.value = wanted
      if (wanted) queryCount.value++
      await load()
    },
    patch(keys: Key | readonly Key[], fields: Partial<Row>) {
      const patched = new Set([keys].flat())
      const change = (row: Row) => (patched.has(keyOf(row)) ? { ...row, ...fields } : row)
      if (result.value.rows.some((row) => patched.has(keyOf(row)))) {
        result.value = { ...result.value, rows: result.value.rows.map(change) }
      }
    },
    keyOf,
    isLocalSearch,
    queryCount,
  }) as unknown as List<Row, Filter>
}
