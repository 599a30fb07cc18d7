import type { Repair, SaleReturn } from '@bridge/server'
import { ask } from '@/core'

/**
 * A return or a repair is an order of its own that belongs to the one it was made from. Its page shows that source order;
 * the return or repair is only what it was opened as.
 */
export type OpenedAs =
  { as: 'order' } | { as: 'return'; request: SaleReturn } | { as: 'repair'; request: Repair }

const ALL = { startDate: '1999-01-01', endDate: '2099-12-31' }

/** The order to show for a number out of any list, and what it was opened as. A repair wins over a return. */
export async function resolveOrder(given: number): Promise<{ id: number; opened: OpenedAs }> {
  const options = { silent: true }
  const [returns, repairs] = await Promise.all([
    ask('GET /getReturnOrders', { returnSearch: '', ...ALL }, options),
    ask('GET /getAsOrders', { asSearch: '', ...ALL }, options),
  ])
  const repair = repairs.data.find(({ as_order_id }) => Number(as_order_id) === given)
  if (repair) return { id: Number(repair.order_id), opened: { as: 'repair', request: repair } }
  const back = returns.data.find(({ return_order_id }) => Number(return_order_id) === given)
  if (back) return { id: Number(back.original_order_id), opened: { as: 'return', request: back } }
  return { id: given, opened: { as: 'order' } }
}
