/*
 * Holds the state behind the institution page and keeps the list, its filters and the overall
 * counts consistent. A change of filter leads to a new read, whose empty first page can trigger a
 * message naming the active conditions. The types are loaded separately and supply both the filter
 * options and the labels in that message. The counts have their own request, so neither search nor
 * filters affect them.
 */
import { computed, reactive, ref, watch } from 'vue'
import { $dialog, ask, requireCompany, retryTogether } from '@/core'
import { useList } from '@/shell/ui'
import { ALL_AREAS, ALL_TYPES, appliedConditions, AREAS, conditionName, isVisible } from './institution'
import { useInstitutionTypes } from './useInstitutionTypes'

/**
 * Both the initial filter and the values that clearing restores. The list gets a copy, because
 * changing this object would change what "cleared" means.
 */
const NO_FILTER = { searchType: ALL_TYPES, searchArea: ALL_AREAS, favoriteFilter: 'all' }
type Condition = keyof typeof NO_FILTER

/** The state of the institution page: list, filters, kinds and counts. */
export function useInstitutions() {
  const types = useInstitutionTypes()
  const typeOptions = computed(() => [
    { value: ALL_TYPES, label: '전체' },
    ...types.all.map(({ type_code, type_name }) => ({ value: type_code, label: type_name })),
  ])
  /** Suppresses the message "no results", which would cover another message. */
  let isQuiet = false

  const list = useList({
    key: 'num',
    storageKey: 'companyManage',
    filter: { ...NO_FILTER },
    failed: '거래처 목록을 불러오지 못했습니다.',
    // Waits for the company first, then drops rows of other companies, so a page can hold fewer
    // rows than `size`.
    async read({ search, searchType, searchArea, favoriteFilter, page, size }, request) {
      await requireCompany()
      const wanted = { search, type: searchType, area: searchArea, page, perPage: size, include_stats: true }
      const reply = await ask('GET /getCompany', { ...wanted, favorite_filter: favoriteFilter }, request)
      const rows = reply.companies.filter(isVisible)
      // An empty later page only means that the list has become shorter. An aborted request no
      // longer represents what the user wants to see.
      if (!rows.length && page === 1 && !isQuiet && !request.signal.aborted) showNothingFound(search)
      return { rows, total: reply.total ?? rows.length, pages: reply.total_pages || 1 }
    },
  })

  /** The active filters with their labels, without the search. */
  const conditions = computed(() => {
    // `conditionName` gives no label for 00 and 000, so inactive filters drop out below. Area 001
    // becomes 서울.
    const { searchType, searchArea, favoriteFilter } = list.filter
    const named: [Condition, string | undefined][] = [
      ['searchType', conditionName(typeOptions.value, searchType)],
      ['searchArea', conditionName(AREAS, searchArea)],
      ['favoriteFilter', favoriteFilter === 'favorites' ? '즐겨찾기만' : undefined],
    ]
    return named.flatMap(([key, label]) => (label ? [{ key, label }] : []))
  })
  const clear = (condition: Condition) => (list.filter[condition] = NO_FILTER[condition])
  const clearAll = () => Object.assign(list.filter, NO_FILTER)

  function showNothingFound(search: string) {
    const nameOf = (wanted: Condition) => conditions.value.find(({ key }) => key === wanted)?.label
    const applied = appliedConditions({
      search,
      favorites: Boolean(nameOf('favoriteFilter')),
      type: nameOf('searchType'),
      area: nameOf('searchArea'),
    })
    // Null means that no filter is active. A search alone therefore brings up no message, whatever
    // its text.
    if (!applied) return
    const text = `검색 조건에 맞는 거래처가 없습니다.\n적용된 조건: ${applied}`
    void $dialog.alert('info', '검색 결과 없음', text, { button: '확인' })
  }

  // A deleted type would find nothing.
  watch(typeOptions, (options) => {
    // While the types are loading or after a failure, the options may lack a type that still
    // exists. The filter is cleared only when the list can be relied on.
    const isKnown = options.some(({ value }) => value === list.filter.searchType)
    if (!isKnown && !types.loading && !types.error) clear('searchType')
  })

  /** Totals regardless of search and filters. After a failure the previous ones stay. */
  const counts = ref<{ total: number; favorites: number }>()
  async function count() {
    // Only the totals of the reply are used, so one row per page is enough.
    const all = { search: '', type: ALL_TYPES, area: ALL_AREAS, page: 1, perPage: 1 }
    const wanted = { ...all, favorite_filter: 'all', include_stats: true }
    const reply = await ask('GET /getCompany', wanted, { silent: true }).catch(() => null)
    if (reply) counts.value = { total: reply.total ?? 0, favorites: reply.favorite_cnt ?? 0 }
    // Reports success as well as failure to the shared retry, which has `count` as its task.
    reportCounted(!!reply)
  }
  const reportCounted = retryTogether(count)
  void count()

  async function reload() {
    await Promise.all([list.reload(), count()])
  }
  async function reloadQuietly() {
    // Stays set until both requests are done, because `read` checks it only after its reply has
    // arrived.
    isQuiet = true
    await reload()
    isQuiet = false
  }

  // `reactive` unwraps the refs, so users of the page state read `counts` or `conditions` without
  // `.value`.
  return reactive({
    list,
    types,
    typeOptions,
    conditions,
    clear,
    clearAll,
    counts,
    count,
    reload,
    reloadQuietly,
  })
}
export type Institutions = ReturnType<typeof useInstitutions>
