import { computed, shallowRef, type Ref } from 'vue'
import type { Key } from './table'

/**
 * Scope of a selection: the current `page`; all rows `found`; or `kept` across pages and searches, in the order of selection. `all`
 * is like `kept`, but "select all" covers every row.
 */
export type SelectionScope = 'page' | 'found' | 'kept' | 'all'

export function useSelection<Row extends object>(
  scope: SelectionScope,
  rows: Record<'page' | 'found' | 'all', Ref<readonly Row[]>>,
  { keyOf, current }: { keyOf: (row: Row) => Key; current: (row: Row) => Row },
) {
  const isKept = scope === 'kept' || scope === 'all'
  const ticked = shallowRef<readonly Row[]>([])
  const tickedKeys = computed(() => new Set(ticked.value.map(keyOf)))
  const isSelected = (row: Row) => tickedKeys.value.has(keyOf(row))
  const selectable = computed(() => rows[scope === 'kept' ? 'page' : scope].value)
  const clear = () => (ticked.value = [])

  return {
    selectable,
    isSelected,
    selected: computed({
      get: () => (isKept ? ticked.value : selectable.value.filter(isSelected)).map(current),
      set: (chosen: Row[]) => (ticked.value = [...chosen]),
    }),
    select(changed: readonly Row[], on: boolean) {
      const changedKeys = new Set(changed.map(keyOf))
      ticked.value = on
        ? [...ticked.value, ...changed.filter((row) => !isSelected(row))]
        : ticked.value.filter((row) => !changedKeys.has(keyOf(row)))
    },
    clearBeforeReading: () => isKept || clear(),
    clearForNewQuery: () => scope !== 'page' || clear(),
  }
}
