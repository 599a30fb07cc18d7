import { computed } from 'vue'
import { ask } from '@/core'
import { useList, type Option } from '@/shell/ui'

/** The company's staff as options for a client's manager. The client's current manager stays an option after leaving. */
export function useManagers() {
  const staff = useList({
    key: 'id',
    read: async (_, request) => (await ask('GET /getManagers', {}, request)).data,
    failed: '담당자를 불러오지 못했습니다.',
  })
  const names = computed(() => [...new Set(staff.all.flatMap(({ name }) => name || []))])
  function options(chosen: string, none: readonly Option<string>[] = []): readonly Option<string>[] {
    const known = [...none, ...names.value]
    if (!chosen || names.value.includes(chosen)) return known
    return [...known, { value: chosen, label: staff.count === undefined ? chosen : `${chosen} (미등록)` }]
  }
  return { staff, options }
}
