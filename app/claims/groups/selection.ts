import { reactive } from 'vue'

/** Ids of the selected claims or folder members, in the order of selection. */
export function useSelection() {
  const ids = reactive(new Set<number>())
  const hasAll = (wanted: readonly number[]) => wanted.length > 0 && wanted.every((id) => ids.has(id))
  return {
    ids,
    hasAll,
    /** Selects all, or none if all are selected already. */
    toggle(wanted: readonly number[]) {
      const isOn = !hasAll(wanted)
      for (const id of wanted)
        if (isOn) ids.add(id)
        else ids.delete(id)
    },
    clear: () => ids.clear(),
    /** Deselects rows that no longer exist. */
    keepOnly(existing: readonly { id: number }[]) {
      const there = new Set(existing.map(({ id }) => id))
      for (const id of ids) if (!there.has(id)) ids.delete(id)
    },
  }
}
export type Selection = ReturnType<typeof useSelection>
