import { computed, onActivated, ref, type ComputedRef } from 'vue'
import type { ClaimOrders } from './claim-orders'

/**
 * The rows of a board in the order of their first appearance, so that no click hits another patient when later responses
 * would sort them differently. A changed query or another visit sorts them again.
 */
export function useSteadyRows<Row extends { id: number }>(
  orders: Pick<ClaimOrders<Row>, 'newestBefore'>,
  rows: () => readonly Row[],
  query: () => unknown,
): ComputedRef<readonly Row[]> {
  const visits = ref(0)
  onActivated(() => void visits.value++)
  let shown: readonly number[] = []
  let shownQuery = ''
  return computed(() => {
    const current = JSON.stringify([visits.value, query()])
    if (current !== shownQuery) shown = []
    shownQuery = current
    const found = new Map(rows().map((row) => [row.id, row]))
    const placed = new Set(shown)
    const added = [...found.keys()].filter((id) => !placed.has(id))
    const isNew = (id: number) => placed.size > 0 && id > orders.newestBefore
    shown = [...added.filter(isNew), ...shown, ...added.filter((id) => !isNew(id))]
    return shown.flatMap((id) => found.get(id) ?? [])
  })
}
