/*
 * Connects assistive device orders to the shared claim board: each order's claim is requested by
 * its number, then joined with the order into a row.
 */
import { ask } from '@/core'
import { claimOrders } from '../../board/claim-orders'
import { assistiveRow, type OrderClaim } from './rows'

/** The company's orders of assistive devices, with their claims. */
export const assistiveOrders = claimOrders({
  type: 'assistance',
  name: '보장구',
  async claims(orderId, options): Promise<OrderClaim> {
    const { data, recipientCustomerType } = await ask(
      'GET /assistanceClaimData/:orderId',
      { orderId },
      options,
    )
    // The first claim counts. Null says that the order was read and has none.
    return { claim: data[0] ?? null, patientType: recipientCustomerType ?? '' }
  },
  rows: (orders, known) => orders.map((order) => assistiveRow(order, known.get(order.num))),
})
