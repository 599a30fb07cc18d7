import type { Repair, SaleReturn } from '@bridge/server'
import { ask } from '@/core'

/**
 * Returns and repairs are orders with their own numbers, which belong to the original order. Their page shows the
 * original order.
 */
export type OpenedAs =
  { as: 'order' } | { as: 'return'; request: SaleReturn } | { as: 'repair'; request: Repair }

const ALL = { startDate: '1999-01-01', endDate: '2099-12-31' }

/** Finds the order to show for a number from any list. If it matches a repair and a return, the repair is used. */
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
