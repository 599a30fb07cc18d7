/*
 * Splits order ids into batches, requests them through one limiter and joins the replies into a
 * map keyed by numeric order id.
 */
import type { Reply } from '@bridge/server'
import { ask, createLimiter } from '@/core'

const ORDERS_AT_ONCE = 100

type ReadOrder = Reply<'POST /orderDetailsBatch'>['data'][number]

/** Reads many orders with their lines. Deleted ones are missing. */
export async function readOrders(orderIds: readonly number[]): Promise<Map<number, ReadOrder>> {
  // Duplicates, 0 and NaN are dropped. If nothing is left, no request is sent.
  const ids = [...new Set(orderIds)].filter(Boolean)
  const parts = Array.from({ length: Math.ceil(ids.length / ORDERS_AT_ONCE) }, (_, part) =>
    ids.slice(part * ORDERS_AT_ONCE, (part + 1) * ORDERS_AT_ONCE),
  )
  const inTurn = createLimiter(3)
  const read = (part: number[]) => ask('POST /orderDetailsBatch', { orderIds: part }, { silent: true })
  // One failed batch rejects the whole read.
  const replies = await Promise.all(parts.map((part) => inTurn(() => read(part))))
  return new Map(replies.flatMap(({ data }) => data).map((entry) => [Number(entry.orderId), entry]))
}
