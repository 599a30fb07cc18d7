import { computed, onScopeDispose, reactive, ref, shallowRef, toRaw, watch } from 'vue'
import {
  abortPrevious,
  failureReason,
  fetchAllPages,
  onPageEvents,
  retryTogether,
  usePageState,
  type EditRequest,
} from '@/core'
import { findsAll, searchText, sortRows, type Key, type Sorting } from './table'
import { useEdits, type EditOptions, type Edits } from './useEdits'

/** The query of a list; `read` also gets the fields of its filter. */
export interface ListQuery {
  search: string
  page: number
  size: number
  sort: Sorting | null
}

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
  /**
   * Scope of the selection: the current `page`; all rows `found`; or `kept` across pages and searches, in the order of
   * selection. `all` is like `kept`, but "select all" covers every row.
   */
  ticks?: 'page' | 'found' | 'kept' | 'all'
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

const SERVER_PAGE = 10
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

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
  const { read, rows: held, from, where, searchIn = Object.values, ticks = 'page', storageKey } = options
  const areKept = ticks === 'kept' || ticks === 'all'

  /** Keys of rows without a key field, and of edited copies. */
  const keys = new WeakMap<object, Key>()
  let lastKey = 0
  function keyOf(row: Row): Key {
    const { key } = options
    const raw = toRaw(row)
    const known = keys.get(raw)
    if (known !== undefined) return known
    if (typeof key === 'function') return key(row)
    if (key) return row[key] as Key
    keys.set(raw, ++lastKey)
    return lastKey
  }

  const kept = storageKey ? usePageState(storageKey, () => snapshot()) : undefined
  const restored = (kept?.restored ?? {}) as Record<string, unknown>

  const filter = reactive({ ...options.filter }) as Filter
  for (const name of Object.keys(filter)) {
    if (name in restored) (filter as Record<string, unknown>)[name] = restored[name]
  }
  const search = ref(String(restored.searchQuery ?? options.search ?? ''))
  const typed = ref(search.value)
  const sort = ref(options.sort ?? null)
  const size = ref(Number(restored.itemsPerPage ?? options.size ?? SERVER_PAGE))
  const page = ref(Number(restored.currentPage ?? options.page ?? 1))
  const snapshot = () => ({
    searchQuery: typed.value,
    searchSubmitted: search.value,
    currentPage: page.value,
    itemsPerPage: size.value,
    ...toRaw(filter),
  })

  // Query

  /** Properties that `read` used of the last query. */
  let taken = new Set<string>()
  const wanted = (): ListQuery & Filter => ({
    ...filter,
    search: search.value,
    page: page.value,
    size: size.value,
    sort: sort.value,
  })
  let asked = {} as Record<string, unknown>
  const isAnswered = () => {
    const now = wanted() as Record<string, unknown>
    return [...taken].every((name) => isSame(now[name], asked[name]))
  }
  function watched(): ListQuery & Filter {
    const question = {} as ListQuery & Filter
    const mine = (taken = new Set())
    asked = wanted() as Record<string, unknown>
    for (const [name, value] of Object.entries(asked)) {
      const get = () => (mine.add(name), value)
      Object.defineProperty(question, name, { get, enumerable: true })
    }
    return question
  }

  /** The query of the shown rows. `taken`: the names of the properties that `read` has used. */
  interface Listed {
    query: ListQuery & Filter
    taken: ReadonlySet<string>
  }
  let listed: Listed | undefined
  /** All rows of a query, for a comparison. */
  const readWhole = (query: ListQuery & Filter): Promise<readonly Row[]> =>
    fetchAllPages(async (page) => {
      const { signal } = new AbortController()
      const reply = await read!({ ...query, page }, { signal, silent: true }, () => {})
      if (!('rows' in reply)) return { rows: reply }
      const { rows, total = 0, pages = Math.ceil(total / query.size) } = reply
      return { rows, totalItems: total, totalPages: pages }
    }, keyOf)

  // Result

  interface Answer extends Partial<ListPage<Row>> {
    rows: readonly Row[]
    /** Searched by the server. */
    searched?: boolean
  }
  const nothing: Answer = { rows: [] }
  const answer = shallowRef(nothing)
  const loading = ref(false)
  const error = ref<string | null>(null)
  const reason = ref('')
  const queryCount = ref(0)

  const isPart = computed(() => answer.value.total !== undefined)
  const given = computed(() => (held ? held() : answer.value.rows))
  const edits = useEdits(options, {
    given: () => given.value,
    keyOf,
    name: (copy, key) => (keys.set(copy, key), copy),
    reload: load,
    query: () => listed,
    read:
      read &&
      (async (queries) => {
        const lists = [...(queries as ReadonlySet<Listed>)].map(({ query, taken }) => {
          const parts = [...taken].filter((name) => name !== 'page').sort()
          return [JSON.stringify(parts.map((name) => [name, query[name as keyof ListQuery]])), query] as const
        })
        return (await Promise.all([...new Map(lists).values()].map(readWhole))).flat()
      }),
  })
  const { all, searched, isPinned } = edits
  const passing = computed(() =>
    where ? searched.value.filter((row) => where(row, filter) || isPinned(row)) : searched.value,
  )
  const isLocalSearch = computed(() => !answer.value.searched)
  const texts = computed(() => passing.value.map((row) => searchText(searchIn(row))))
  const matching = computed(() => {
    if (!search.value || !isLocalSearch.value) return passing.value
    const isFound = findsAll(search.value)
    return passing.value.filter((row, index) => isFound(texts.value[index]) || isPinned(row))
  })
  const found = computed(() =>
    sort.value && !isPart.value ? sortRows(matching.value, sort.value) : matching.value,
  )
  const total = computed(() => answer.value.total ?? found.value.length)
  const isUnknown = computed(
    () =>
      (from?.error ?? error.value) ||
      (read ? answer.value === nothing : from?.loading && !given.value.length),
  )
  const count = computed(() => (isUnknown.value ? undefined : total.value))
  const pages = computed(() => {
    const counted = options.size || isPart.value ? Math.ceil(total.value / size.value) : 1
    return Math.max(1, answer.value.pages ?? counted)
  })
  const pageInSight = computed(() => (isPart.value ? page.value : Math.min(page.value, pages.value)))
  const rows = computed(() => {
    if (isPart.value || pages.value === 1) return found.value
    return found.value.slice((pageInSight.value - 1) * size.value, pageInSight.value * size.value)
  })

  const start = abortPrevious()
  const isAwake = () => options.enabled?.() ?? true
  onScopeDispose(() => void start())
  const reportRead = retryTogether(() => isAwake() && load())
  onPageEvents({ 'background-work-done': () => isAwake() && load() })

  function takeTyped() {
    if (typed.value.trim() !== search.value) search.value = typed.value.trim()
  }

  async function load(): Promise<void> {
    if (from?.error) return from.reload()
    if (!read) return
    const signal = start()
    loading.value = true
    if (!areKept) ticked.value = []
    const answerOf = (reply: ListPage<Row> | readonly Row[]): Answer => ({
      ...('rows' in reply ? reply : { rows: reply }),
      searched: taken.has('search'),
    })
    const query = watched()
    const mine = { query: asked as ListQuery & Filter, taken }
    function show(soFar: readonly object[]) {
      if (signal.aborted) return
      listed = mine
      answer.value = answerOf(soFar as readonly Row[])
      error.value = null
      loading.value = false
    }
    try {
      const reply = await read(query, { signal, silent: true }, show)
      if (signal.aborted) return
      const next = answerOf(reply)
      if (!Array.isArray(next.rows)) throw new Error('The answer holds no rows')
      if (!next.rows.length && next.total !== undefined && page.value > 1) {
        // The last page no longer exists.
        page.value = Math.max(1, Math.min(next.pages ?? Math.ceil(next.total / size.value), page.value - 1))
        return load()
      }
      listed = mine
      answer.value = next
      error.value = null
      reportRead(true)
      // The query changed before it was known which properties `read` uses.
      if (!isAnswered()) return load()
    } catch (failure) {
      if (signal.aborted) return
      console.error('목록 조회 실패:', (failure as Error).message)
      answer.value = nothing
      error.value = options.failed ?? '목록을 불러오지 못했습니다.'
      reason.value = failureReason(failure, '')
      reportRead(false)
    }
    loading.value = false
  }

  // Selection

  const ticked = shallowRef<readonly Row[]>([])
  const tickedKeys = computed(() => new Set(ticked.value.map(keyOf)))
  const isSelected = (row: Row) => tickedKeys.value.has(keyOf(row))
  const selectable = computed(() => ({ found, all, page: rows, kept: rows })[ticks].value)
  const selected = computed({
    get: () => (areKept ? ticked.value : selectable.value.filter(isSelected)).map(edits.own.current),
    set: (chosen: Row[]) => (ticked.value = [...chosen]),
  })
  function select(changed: readonly Row[], on: boolean) {
    const gone = new Set(changed.map(keyOf))
    ticked.value = on
      ? [...ticked.value, ...changed.filter((row) => !isSelected(row))]
      : ticked.value.filter((row) => !gone.has(keyOf(row)))
  }

  // A new query starts on page 1 and applies the search box. Changes made together cause one request.
  watch(
    () => JSON.stringify([search.value, filter, sort.value, size.value]),
    () => {
      takeTyped()
      page.value = 1
      edits.unpin()
    },
    { flush: 'sync' },
  )
  watch(
    isAwake,
    (awake) => {
      if (awake) return void (loading.value || load())
      start()
      loading.value = false
    },
    { immediate: true },
  )
  watch(
    () => JSON.stringify(wanted()),
    () => {
      queryCount.value++
      if (ticks === 'page') ticked.value = []
      if (isAwake() && !isAnswered()) void load()
    },
  )
  // Saved on every change, as the program may end at any moment.
  if (kept) watch(() => JSON.stringify(snapshot()), kept.save)
  return reactive({
    ...edits.own,
    rows,
    found,
    all,
    total,
    count,
    pages,
    page: computed({
      get: () => pageInSight.value,
      set: (wish) => {
        takeTyped()
        page.value = wish
      },
    }),
    size,
    search: computed({
      get: () => search.value,
      set: (words) => {
        typed.value = words
        takeTyped()
      },
    }),
    typed,
    sort,
    filter: computed({ get: () => filter, set: (wish) => void Object.assign(filter, wish) }),
    loading: computed(() => from?.loading ?? loading.value),
    error: computed(() => from?.error ?? error.value),
    reason: computed(() => from?.reason ?? reason.value),
    selected,
    async reload(wish?: number) {
      takeTyped()
      if (wish) page.value = wish
      if (wish) queryCount.value++
      await load()
    },
    patch(which: Key | readonly Key[], fields: Partial<Row>) {
      const wished = new Set([which].flat())
      const change = (row: Row) => (wished.has(keyOf(row)) ? { ...row, ...fields } : row)
      if (answer.value.rows.some((row) => wished.has(keyOf(row)))) {
        answer.value = { ...answer.value, rows: answer.value.rows.map(change) }
      }
    },
    keyOf,
    isSelected,
    select,
    selectable,
    isLocalSearch,
    queryCount,
  }) as unknown as List<Row, Filter>
}
