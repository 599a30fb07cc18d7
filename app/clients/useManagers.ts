import { computed } from 'vue'
import { ask } from '@/core'
import { useList, type Option } from '@/shell/ui'

/** The company's staff as choices for who looks after a client. Somebody who has left stays a choice where the client has them. */
export function useManagers() {
  const staff = useList({
    key: 'id',
    read: async (_, request) => (await ask('GET /getManagers', {}, request)).data,
  })
  const names = computed(() => [...new Set(staff.all.flatMap(({ name }) => name || []))])
  return (chosen: string, none: readonly Option<string>[] = []): readonly Option<string>[] => {
    const known = [...none, ...names.value]
    if (!chosen || names.value.includes(chosen)) return known
    return [...known, { value: chosen, label: staff.loading ? chosen : `${chosen} (미등록)` }]
  }
}
