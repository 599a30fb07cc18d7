import type { ReturnedLine } from '@bridge/server'
import { ask } from '@/core'
import { groupBy } from '../group-by'

/** The last step of a return: "환불/교환". It doesn't say which of the two it was. */
const RETURN_DONE = 4

/** Goods that were refunded or exchanged, by order. */
export async function readReturnedGoods(): Promise<Map<number, ReturnedLine[]>> {
  const all = { returnSearch: '', startDate: '1999-01-01', endDate: '2099-12-31' }
  const { data } = await ask('GET /getReturnOrders', all, { silent: true })
  const done = data.filter(({ return_status }) => Number(return_status) === RETURN_DONE)
  const returns = groupBy(done, ({ original_order_id }) => Number(original_order_id))
  return new Map([...returns].map(([id, all]) => [id, all.flatMap(({ products }) => products ?? [])]))
}

/** "침대 2개" */
export const describeReturned = ({ product_name, quantity }: ReturnedLine): string =>
  `${product_name || '품목'} ${Math.abs(quantity)}개`
