import { computed, shallowRef } from 'vue'
import type { Key } from './table'

export interface RefusedRow {
  key: Key
  reason: string
  /** Why the request failed. After an unknown outcome the row is compared and sent once more. */
  error?: unknown
}

/** Rows that need the user's attention: refused ones, with the reason below them, and new ones. */
export function useRowMarks<Row extends object>(all: () => readonly Row[], keyOf: (row: Row) => Key) {
  const reasons = shallowRef<ReadonlyMap<Key, string>>(new Map())
  const isRefused = (row: Row) => reasons.value.has(keyOf(row))
  const refused = computed(() => (reasons.value.size ? all().filter(isRefused) : []))

  /** Rows shown regardless of the search text, until the next search. */
  const pinned = shallowRef<ReadonlySet<Key>>(new Set())
  const pin = (keys: readonly Key[]) => (pinned.value = new Set([...pinned.value, ...keys]))
  const sought = shallowRef<{ key: Key; isBlank?: boolean } | null>(null)

  return {
    refused,
    isRefused,
    reasonOf: (row: Row) => reasons.value.get(keyOf(row)),
    refuse(rows: readonly RefusedRow[]) {
      reasons.value = new Map([...reasons.value, ...rows.map(({ key, reason }) => [key, reason] as const)])
      pin(rows.map(({ key }) => key))
      const [first] = refused.value
      if (first) sought.value = { key: keyOf(first) }
    },
    /** Removes the reasons of these rows, by default of all. */
    clear(keys: ReadonlySet<Key> = new Set(reasons.value.keys())) {
      reasons.value = new Map([...reasons.value].filter(([key]) => !keys.has(key)))
    },
    sought,
    pin,
    isPinned: (row: Row) => pinned.value.has(keyOf(row)),
    unpin: () => void (pinned.value.size && (pinned.value = new Set())),
  }
}

export type RowMarks<Row extends object> = ReturnType<typeof useRowMarks<Row>>
