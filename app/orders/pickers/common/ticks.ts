import { computed, shallowRef } from 'vue'

type Key = string | number

/** What is ticked after a table reports its keys: the earlier ones stay in their order, new ones follow as copies. */
export function ticksAfter<Row extends object>(
  ticked: readonly Row[],
  keys: readonly Key[],
  shown: readonly Row[],
  keyOf: (row: Row) => Key,
): Row[] {
  const missing = new Set(keys)
  const take = (row: Row) => missing.delete(keyOf(row))
  return [...ticked.filter(take), ...shown.filter(take).map((row) => ({ ...row }))]
}

/** Rows ticked over several pages and searches. */
export function useTicks<Row extends object>(shown: () => readonly Row[], keyOf: (row: Row) => Key) {
  const rows = shallowRef<Row[]>([])
  const keys = computed(() => rows.value.map(keyOf))
  const set = (wanted: readonly Key[]) => (rows.value = ticksAfter(rows.value, wanted, shown(), keyOf))
  function toggle(row: Row) {
    const key = keyOf(row)
    set(keys.value.includes(key) ? keys.value.filter((one) => one !== key) : [...keys.value, key])
  }
  return { rows, keys, set, toggle, clear: () => (rows.value = []) }
}
