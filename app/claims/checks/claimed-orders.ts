/*
 * Gathers what the consistency checks need to know about the orders of claims: the order with its
 * lines, returned goods and suspensions. A failed read doesn't stop the others; it leaves the
 * value undefined and puts a name into `unread`, so that a check can tell "none" from "not known".
 * A cancellation by the user does end the whole run.
 */
import { ask, createLimiter, isCanceled } from '@/core'
import { lineOfStored } from '@/core/order/line-sources'
import { readOrders } from '@/core/order/read-orders'
import { readReturnedGoods } from '@/core/order/returned-goods'
import type { ClaimKind } from '../kinds'
import type { ClaimValidationContext } from './consistency'

export type OrderEvents = Pick<ClaimValidationContext, 'returnedGoods' | 'suspensions'> & { unread: string[] }
type ClaimedOrder = OrderEvents & Pick<ClaimValidationContext, 'order' | 'lines'>

/** Undefined after a failure, unless the user has ended the wait. */
export async function readOrNone<Data>(read: Promise<Data>): Promise<Data | undefined> {
  try {
    return await read
  } catch (error) {
    if (isCanceled(error)) throw error
    console.error('주문 조회 실패:', (error as Error).message)
  }
}

/** Returned goods and suspensions of orders. */
export async function readOrderEvents(
  kind: ClaimKind,
  orderIds: readonly number[],
): Promise<Map<number, OrderEvents>> {
  const inTurn = createLimiter(12)
  // One read serves all orders; each entry awaits this same promise.
  const returned = readOrNone(readReturnedGoods())
  const readSuspensions = async (orderId: number) =>
    (await ask('GET /oxygenSuspension/:orderId', { orderId }, { silent: true })).data
  const entryOf = async (orderId: number): Promise<[number, OrderEvents]> => {
    // Other kinds get an empty list rather than undefined, which would be listed as unread.
    const suspensions = kind === 'oxygen' ? await readOrNone(inTurn(() => readSuspensions(orderId))) : []
    const goods = await returned
    const unread = [goods ? [] : '반품', suspensions ? [] : '치료 중지'].flat()
    return [orderId, { suspensions, returnedGoods: goods?.get(orderId), unread }]
  }
  // The set keeps a repeated order from being asked for twice.
  return new Map(await Promise.all([...new Set(orderIds)].map(entryOf)))
}

/** The orders of a run. */
export async function readClaimedOrders(
  kind: ClaimKind,
  orderIds: readonly number[],
): Promise<Map<number, ClaimedOrder>> {
  const [orders, events] = await Promise.all([
    readOrNone(readOrders(orderIds)),
    readOrderEvents(kind, orderIds),
  ])
  return new Map(
    [...events].map(([orderId, { unread, ...facts }]) => {
      // The result is built from the events, so an order that was not found still has an entry,
      // marked '주문서'.
      const { order, products } = orders?.get(orderId) ?? {}
      const lines = products?.map(lineOfStored)
      return [
        orderId,
        { ...facts, order: order ?? undefined, lines, unread: order ? unread : ['주문서', ...unread] },
      ]
    }),
  )
}
