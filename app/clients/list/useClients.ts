import type { ClientCounts, ClientRecord } from '@bridge/server'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { $dialog, afterPaint, ask, onPageEvents, retryTogether } from '@/core'
import { useList } from '@/shell/ui'
import { findClients } from '../find-clients'

const ALL = 'all'
export const CLIENT_TARGET_FILTERS = [
  { key: ALL, label: '전체' },
  ...['일반', '차상위', '기초', '산소', '의료급여', '감경', '보장구', '당뇨'].map((label) => ({
    key: label,
    label,
  })),
]
export const CLIENT_TYPES = ['전체', '급여', '비급여']

/** The state of the client page: list, filters and counts. */
export function useClients() {
  /** Not stored, unlike the other filters. */
  const type = ref(CLIENT_TYPES[0])
  /** Suppresses the message "no results" after a change made by the user. */
  let isQuiet = false

  const list = useList({
    key: ({ source, id }: ClientRecord) => `${source}-${id}`,
    storageKey: 'clientManage',
    filter: { selectedBenefitType: ALL },
    failed: '데이터를 불러오는데 실패했습니다.',
    async read({ selectedBenefitType, ...wanted }, request) {
      const target = selectedBenefitType === ALL ? '' : selectedBenefitType
      const kind = type.value === CLIENT_TYPES[0] ? '' : type.value
      const found = await findClients({ ...wanted, target, type: kind }, request)
      const conditions = [wanted.search && `검색어: "${wanted.search}"`, target].filter(Boolean).join(', ')
      if (conditions && !found.rows.length && !isQuiet && !request.signal.aborted) {
        const text = `${conditions} 조건에 맞는 고객이 없습니다.`
        void $dialog.alert('info', '검색 결과 없음', text, { button: '확인' })
      }
      return found
    },
  })
  function show(wish: string) {
    type.value = wish
    return list.reload(1)
  }

  const counts = shallowRef<ClientCounts | null>(null)
  /** Totals regardless of search and filters. After a failure the previous ones stay. */
  async function count() {
    const reply = await ask('GET /getClientStats/:companykey', {}, { silent: true }).catch(() => null)
    if (reply) counts.value = reply.data
    reportCounted(!!reply)
  }
  const reportCounted = retryTogether(count)
  // The rows are loaded first.
  watch(
    () => list.loading,
    () => afterPaint().then(count),
    { once: true },
  )

  /** For use after a change. */
  async function reload() {
    isQuiet = true
    await Promise.all([list.reload(), count()])
    isQuiet = false
  }
  onPageEvents({ 'refresh-clients': reload })

  return reactive({
    list,
    type,
    show,
    counts,
    count,
    /** The class filter, if one is set. */
    conditions: computed(() =>
      CLIENT_TARGET_FILTERS.filter(({ key }) => key !== ALL && key === list.filter.selectedBenefitType),
    ),
    clear: () => (list.filter.selectedBenefitType = ALL),
    clearAll() {
      list.filter.selectedBenefitType = ALL
      list.search = ''
      list.sort = null
    },
    reload,
  })
}
export type Clients = ReturnType<typeof useClients>
