import type { ListedItem } from '@bridge/server'
import { ask, compareEdits, type Conflict } from '@/core'
import type { BulkLine } from './lines'

/**
 * Compares the items of a bulk table with their stored versions. Each item is compared separately, because a line shows
 * only the first of its name.
 */
export function useStoredItems<Fields extends object>(
  items: readonly ListedItem[],
  labels: Readonly<Record<keyof Fields, string>>,
  valuesOf: (item: ListedItem) => Fields,
) {
  /** The items as last shown or stored. */
  const known = new Map(items.map((item) => [item.num, item]))
  let now: ReadonlyMap<number, ListedItem> = known

  /** Reads all categories, because a colleague may have moved an item. */
  async function read() {
    const everything = { page: 0, search: '', category: '' }
    const { contentsList } = await ask('POST /getProducts', everything, { silent: true })
    return new Map(contentsList.map((item) => [item.num, item]))
  }

  return {
    /** The item as read by the last `compare`. */
    current: (item: ListedItem): ListedItem => now.get(item.num) ?? item,
    /** False if the last `compare` found the item deleted. */
    exists: (item: ListedItem): boolean => now.has(item.num),
    /** Reads the items again. `change` returns an item as it will be stored. */
    async compare<Line extends BulkLine>(
      lines: readonly Line[],
      change: (item: ListedItem, line: Line) => ListedItem,
    ) {
      now = await read()
      const conflictsOf = (line: Line, num: number): Conflict[] => {
        const stored = now.get(num)
        if (!stored) return []
        const [base, mine, theirs] = [known.get(num)!, change(stored, line), stored].map(valuesOf)
        const { conflicts } = compareEdits(labels, base, mine, theirs)
        return conflicts.map((one) => ({ ...one, label: `${line.name} ${one.label}` }))
      }
      const conflicts = lines.flatMap((line) => line.items.flatMap(({ num }) => conflictsOf(line, num)))
      // Items of one name often have the same conflict.
      return { conflicts: [...new Map(conflicts.map((one) => [JSON.stringify(one), one])).values()] }
    },
    /** Call this after storing an item. */
    put: (item: ListedItem) => void known.set(item.num, item),
  }
}
