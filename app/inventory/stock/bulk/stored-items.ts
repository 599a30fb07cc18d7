import type { ListedItem } from '@bridge/server'
import { ask, compareEdits, type Conflict } from '@/core'
import type { BulkLine } from './lines'

/**
 * The items behind the lines of a bulk table, as they are stored. A line shows only the first item of its name, so that each
 * item is compared by itself.
 */
export function useStoredItems<Fields extends object>(
  items: readonly ListedItem[],
  labels: Readonly<Record<keyof Fields, string>>,
  valuesOf: (item: ListedItem) => Fields,
) {
  /** As the table has shown or stored them. */
  const known = new Map(items.map((item) => [item.num, item]))
  let now: ReadonlyMap<number, ListedItem> = known

  /** Reads all categories: a colleague may have moved an item to another one. */
  async function read() {
    const everything = { page: 0, search: '', category: '' }
    const { contentsList } = await ask('POST /getProducts', everything, { silent: true })
    return new Map(contentsList.map((item) => [item.num, item]))
  }

  return {
    /** The item as it was read by the last `compare`. */
    current: (item: ListedItem): ListedItem => now.get(item.num) ?? item,
    /** False: a colleague had deleted the item before the last `compare`. */
    exists: (item: ListedItem): boolean => now.has(item.num),
    /** Reads the items again. `change` returns an item as its line is going to store it. */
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
      // Several items of a name have mostly the same values.
      return { conflicts: [...new Map(conflicts.map((one) => [JSON.stringify(one), one])).values()] }
    },
    /** The item is stored like this now. */
    put: (item: ListedItem) => void known.set(item.num, item),
  }
}
