// Server time for a page of the order list with 20,000 orders, compared with its SQL query.
import { load } from '../load.mjs'

export async function benchOrderList() {
  const { measureOrderList } = await load('server/testing/measure-order-list.ts')
  const round = (time) => Math.round(time * 10) / 10
  return (await measureOrderList()).map(({ name, took, sql, request }) => ({
    name: `주문 목록: ${name} (SQL ${round(sql)}ms)`,
    took: round(took),
    // Three times the query, plus the cost of any request.
    limit: round(3 * sql + request),
  }))
}
