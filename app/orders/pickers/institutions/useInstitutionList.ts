import type { PartnerInstitution } from '@bridge/server'
import { ref } from 'vue'
import { $dialog, ask, companyKey } from '@/core'
import { useList } from '@/shell/ui'
import { requireCompany } from '../common/company'
import { ALL_AREAS, ALL_TYPES, appliedConditions, institutionKey } from './institution'

const everywhere = { favorite_filter: '', include_stats: true }

/** The partner institutions that the company may use, a page at a time; ticks outlast pages and searches. */
export function useInstitutionList() {
  /** Taken along by the next search; it begins none by itself. */
  const type = ref(ALL_TYPES)
  const list = useList({
    key: institutionKey,
    ticks: 'kept',
    filter: { area: ALL_AREAS },
    failed: '거래처 목록을 불러오지 못했습니다.',
    async read({ search, area, page, size }, request) {
      const wanted = { search, type: type.value, area, page, perPage: size }
      await requireCompany()
      const reply = await ask('GET /getCompany', { ...everywhere, ...wanted }, request)
      const rows = reply.companies
      const conditions = rows.length ? null : appliedConditions(search, wanted.type, area)
      if (conditions) {
        const text = `검색 조건에 맞는 거래처가 없습니다.\n적용된 조건: ${conditions}`
        void $dialog.alert('info', '검색 결과 없음', text)
      }
      return { rows, total: reply.total ?? rows.length, pages: reply.total_pages || 1 }
    },
  })

  /** All there are, whatever is searched for. */
  const institutionCount = ref(0)
  async function countAll() {
    const all = { search: '', type: ALL_TYPES, area: ALL_AREAS, page: 1, perPage: 1 }
    const { total } = await ask('GET /getCompany', { ...everywhere, ...all }, { silent: true })
    institutionCount.value = total ?? 0
  }
  if (companyKey()) void countAll().catch(() => {})

  async function toggleFavorite(institution: PartnerInstitution) {
    if (!companyKey()) return $dialog.alert('error', '오류', '사업소 정보를 찾을 수 없습니다.')
    try {
      const { company_id: companyId } = institution
      const { data } = await ask('POST /updateFavorite/:companyId', { companyId })
      const { favorite, message } = data
      list.patch(institutionKey(institution), { favorite })
      void $dialog.alert('success', '즐겨찾기 업데이트 완료', message, { brief: true })
    } catch {
      const text = '즐겨찾기 업데이트에 실패했습니다.'
      void $dialog.alert('error', '즐겨찾기 업데이트 실패', text, { brief: true })
    }
  }

  return { list, type, institutionCount, toggleFavorite }
}
