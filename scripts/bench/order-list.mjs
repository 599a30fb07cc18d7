// What a page of the order list costs in a company with 20,000 orders, against its SQL alone.
import { load } from '../load.mjs'

/** Answers a row for each way of asking: what was measured, the milliseconds it took, and the most it may take. */
export async function benchOrderList() {
  const { measureOrderList } = await load('server/testing/measure-order-list.ts')
  const round = (time) => Math.round(time * 10) / 10
  return (await measureOrderList()).map(({ name, took, sql, request }) => ({
    name: `주문 목록: ${name} (SQL ${round(sql)}ms)`,
    took: round(took),
    // Three times the query, beside what every request costs.
    limit: round(3 * sql + request),
  }))
}
