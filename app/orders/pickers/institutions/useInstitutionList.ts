import { onBeforeUnmount, ref, shallowRef } from 'vue'
import { $apiUrls, $dialog, $http, companyKey, isCanceled, latest, type HttpError } from '@/core'
import { requireCompany } from '../common/company'
import { ALL_AREAS, ALL_TYPES, appliedConditions, type PartnerInstitution } from './institution'

const INSTITUTIONS_PER_PAGE = 10
/** Several triggers in a row give one request. */
const SEARCH_DELAY_MS = 500

const ask = (params: Record<string, unknown>) =>
  $http.get(`${$apiUrls.corvanta}/getCompany`, {
    params: { favorite_filter: '', include_stats: true, company_key: companyKey(), ...params },
    timeout: 30_000,
    // This screen says itself what has failed.
    silent: true,
  })

/** The partner institutions that the company may use, a page at a time. */
export function useInstitutionList() {
  const institutions = shallowRef<PartnerInstitution[]>([])
  /** All there are, whatever is searched for. */
  const institutionCount = ref(0)
  const totalPages = ref(1)
  const currentPage = ref(1)
  const searchQuery = ref('')
  const selectedType = ref(ALL_TYPES)
  const selectedArea = ref(ALL_AREAS)
  const isLoading = ref(false)
  const error = ref<string | null>(null)
  const newest = latest()
  let timer: ReturnType<typeof setTimeout> | undefined
  onBeforeUnmount(() => {
    clearTimeout(timer)
    // A reply to a picker that has been closed shows no message.
    void newest(Promise.resolve())
  })

  async function load() {
    clearTimeout(timer)
    isLoading.value = true
    error.value = null
    if (!(await requireCompany())) return
    const [search, type, area] = [searchQuery.value.trim(), selectedType.value, selectedArea.value]
    try {
      const { data } = await newest(
        ask({ search, type, area, page: currentPage.value, perPage: INSTITUTIONS_PER_PAGE }),
      )
      institutions.value = data.companies ?? []
      totalPages.value = data.total_pages || 1
      currentPage.value = data.current_page ?? currentPage.value
      isLoading.value = false
      const conditions = institutions.value.length ? null : appliedConditions(search, type, area)
      if (conditions) {
        const text = `검색 조건에 맞는 거래처가 없습니다.\n적용된 조건: ${conditions}`
        void $dialog.alert('info', '검색 결과 없음', text)
      }
    } catch (failure) {
      institutions.value = []
      totalPages.value = 1
      isLoading.value = false
      if (isCanceled(failure) || (failure as HttpError).response?.status === 401) return
      error.value = '거래처 목록을 불러오지 못했습니다.'
      void $dialog.alert('error', '오류', '데이터를 불러오는데 실패했습니다.')
    }
  }

  async function countAll() {
    if (!companyKey()) return
    const all = { search: '', type: ALL_TYPES, area: ALL_AREAS, page: 1, perPage: 1 }
    const reply = await ask(all).catch(() => null)
    institutionCount.value = reply?.data.total || 0
  }

  async function toggleFavorite(institution: PartnerInstitution) {
    if (!companyKey()) return $dialog.alert('error', '오류', '사업소 정보를 찾을 수 없습니다.')
    const address = `${$apiUrls.corvanta}/updateFavorite/${encodeURIComponent(institution.company_id)}`
    try {
      const { data } = await $http.post(address, { company_key: companyKey() })
      if (!data.success) return
      const { favorite, message } = data.data
      institutions.value = institutions.value.map((row) => (row === institution ? { ...row, favorite } : row))
      void $dialog.alert('success', '즐겨찾기 업데이트 완료', message, { closeAfterMs: 1500 })
    } catch {
      const text = '즐겨찾기 업데이트에 실패했습니다.'
      void $dialog.alert('error', '즐겨찾기 업데이트 실패', text, { closeAfterMs: 1500 })
    }
  }

  return {
    institutions,
    institutionCount,
    totalPages,
    currentPage,
    searchQuery,
    selectedType,
    selectedArea,
    isLoading,
    error,
    load,
    countAll,
    toggleFavorite,
    search() {
      currentPage.value = 1
      clearTimeout(timer)
      timer = setTimeout(load, SEARCH_DELAY_MS)
    },
    changePage(page: number) {
      currentPage.value = page
      return load()
    },
  }
}
