import { reactive } from 'vue'

/** What is ticked, in the order in which it was ticked: claims of the months, or members of folders. */
export function useSelection() {
  const ids = reactive(new Set<number>())
  const hasAll = (wanted: readonly number[]) => wanted.length > 0 && wanted.every((id) => ids.has(id))
  return {
    ids,
    hasAll,
    /** All of them, or none where all are ticked already. */
    toggle(wanted: readonly number[]) {
      const isOn = !hasAll(wanted)
      for (const id of wanted)
        if (isOn) ids.add(id)
        else ids.delete(id)
    },
    clear: () => ids.clear(),
    /** What has been deleted meanwhile is not selected any more. */
    keepOnly(existing: readonly { id: number }[]) {
      const there = new Set(existing.map(({ id }) => id))
      for (const id of ids) if (!there.has(id)) ids.delete(id)
    },
  }
}
export type Selection = ReturnType<typeof useSelection>
