/*
 * Feeds the institution picker from one endpoint in two ways: pages that match the search, and a
 * total that ignores it. The area belongs to the list's filter, while the type is held apart and
 * read when a page is requested. Stars are changed on the server first and then patched into the
 * loaded row.
 */
import type { PartnerInstitution } from '@bridge/server'
import { ref } from 'vue'
import { ALL_AREAS, ALL_TYPES, appliedConditions, AREAS, conditionName, toggleFavorite } from '@/clients'
import { $dialog, ask, companyKey, requireCompany, retryTogether } from '@/core'
import { useList } from '@/shell/ui'
import { institutionKey, PICKED_TYPES } from './institution'

const everywhere = { favorite_filter: '', include_stats: true }

/** The company's partner institutions, by page. Ticks are kept across pages and searches. */
export function useInstitutionList() {
  /** Applied by the next search. A change does not start one. */
  const type = ref(ALL_TYPES)
  const list = useList({
    key: institutionKey,
    ticks: 'kept',
    filter: { area: ALL_AREAS },
    failed: '거래처 목록을 불러오지 못했습니다.',
    async read({ search, area, page, size }, request) {
      // The type is read before the first wait, so a change made meanwhile affects neither this
      // request nor the conditions named in the message.
      const wanted = { search, type: type.value, area, page, perPage: size }
      await requireCompany()
      const reply = await ask('GET /getCompany', { ...everywhere, ...wanted }, request)
      const rows = reply.companies
      const conditions = appliedConditions({
        search,
        type: conditionName(PICKED_TYPES, wanted.type),
        area: conditionName(AREAS, area),
      })
      // An empty later page, or an empty list without conditions, brings up no dialog.
      if (!rows.length && page === 1 && conditions) {
        const text = `검색 조건에 맞는 거래처가 없습니다.\n적용된 조건: ${conditions}`
        void $dialog.alert('info', '검색 결과 없음', text)
      }
      // Without a total the rows of this page are counted. Zero pages become one, while a total of
      // zero is kept.
      return { rows, total: reply.total ?? rows.length, pages: reply.total_pages || 1 }
    },
  })

  /** Total number, regardless of the search. */
  const institutionCount = ref<number>()
  async function countAll() {
    // One row per page is enough, because only the total is used.
    const all = { search: '', type: ALL_TYPES, area: ALL_AREAS, page: 1, perPage: 1 }
    const reply = await ask('GET /getCompany', { ...everywhere, ...all }, { silent: true }).catch(() => null)
    // After a failure the last known number stays; undefined means that none has arrived yet.
    if (reply) institutionCount.value = reply.total ?? 0
    reportCount(!!reply)
  }
  const reportCount = retryTogether(countAll)
  if (companyKey()) void countAll()

  async function toggleStar(institution: PartnerInstitution) {
    const favorite = await toggleFavorite(institution)
    // Null leaves the row alone. Any other answer is patched in by key, without reloading the
    // page.
    if (favorite !== null) list.patch(institutionKey(institution), { favorite })
  }

  return { list, type, institutionCount, toggleStar }
}
