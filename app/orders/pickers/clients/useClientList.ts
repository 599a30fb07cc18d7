import { onBeforeUnmount, ref, shallowRef } from 'vue'
import { $apiUrls, $dialog, $http, isCanceled, latest, type HttpError } from '@/core'
import type { Sorting } from '@/shell/ui'
import { requireCompany } from '../common/company'
import type { PickedClient } from '../picked'
import { TARGETS, toPickedClient, type ClientType } from './client-record'

const TYPE_CODES: Record<ClientType, string> = { all: '', recipients: '급여', b_recipients: '비급여' }
const CLIENTS_PER_PAGE = 10

/** The server's own words, which may be a list. */
const failureText = (error: HttpError): string =>
  [error.response?.data?.message || '데이터를 불러오는데 실패했습니다.'].flat().join(', ')

/** The company's clients, a page at a time. */
export function useClientList() {
  const clients = shallowRef<PickedClient[]>([])
  const totalCount = ref(0)
  const totalPages = ref(1)
  const currentPage = ref(1)
  const searchQuery = ref('')
  const selectedClientType = ref<ClientType>('all')
  const selectedTarget = ref('')
  const sort = ref<Sorting | null>(null)
  const isLoading = ref(false)
  const error = ref<string | null>(null)
  const newest = latest()
  // A reply to a picker that has been closed shows no message.
  onBeforeUnmount(() => void newest(Promise.resolve()))

  function show(rows: PickedClient[], count: number, pages: number) {
    clients.value = rows
    totalCount.value = count
    totalPages.value = pages
    currentPage.value = Math.min(currentPage.value, pages)
    isLoading.value = false
  }

  async function load() {
    isLoading.value = true
    error.value = null
    const company = await requireCompany()
    if (!company) return
    const search = searchQuery.value.trim()
    const request = $http.get(`${$apiUrls.corvanta}/getClients/${company}`, {
      params: {
        search,
        type: TYPE_CODES[selectedClientType.value],
        target: selectedTarget.value,
        page: currentPage.value,
        limit: CLIENTS_PER_PAGE,
        sort: sort.value ? `${sort.value.key}_${sort.value.dir}` : '',
      },
      timeout: 300_000,
      // This screen says itself what has failed.
      silent: true,
    })
    try {
      const { data } = await newest(request)
      const found = data?.success && Array.isArray(data.recipients) ? data : { recipients: [] }
      show(found.recipients.map(toPickedClient), found.total_count || 0, found.total_page || 1)
      if (search && !clients.value.length) {
        void $dialog.alert('info', '검색 결과 없음', `${search} 검색 결과가 없습니다.`)
      }
    } catch (failure) {
      show([], 0, 1)
      const { response } = failure as HttpError
      if (isCanceled(failure) || response?.status === 401) return
      error.value = '고객 목록을 불러오지 못했습니다.'
      void $dialog.alert('error', '오류', failureText(failure as HttpError))
    }
  }

  function loadFirst() {
    currentPage.value = 1
    return load()
  }

  return {
    clients,
    totalCount,
    totalPages,
    currentPage,
    searchQuery,
    selectedClientType,
    selectedTarget,
    sort,
    isLoading,
    error,
    load,
    search: loadFirst,
    changeTarget: loadFirst,
    changeSort(sorting: Sorting | null) {
      sort.value = sorting
      return loadFirst()
    },
    changeType(type: ClientType) {
      selectedClientType.value = type
      if (!TARGETS[type].includes(selectedTarget.value)) selectedTarget.value = ''
      searchQuery.value = ''
      sort.value = null
      return loadFirst()
    },
    changePage(page: number) {
      currentPage.value = page
      return load()
    },
  }
}
