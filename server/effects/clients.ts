import type { Records, Row } from '../engine'
import { digitsOf } from '../clients/tables'

/** Orders hold their customer by value: the client with the same number, else the one with the same name. */
export function clientOf(records: Records, order: Row): Row | undefined {
  const digits = digitsOf(order.number)
  const name = String(order.name ?? '').trim()
  const byNumber = digits && records.first('clients', { digits })
  if (byNumber || !name) return byNumber || undefined
  // A namesake with another number is another person.
  return records.list('clients', { name }).find((client) => !digits || !client.digits)
}

/** The same rule for views over many orders: `left join clients on ${clientOfOrder}`, beside a table `orders`. */
export const clientOfOrder = `clients.id = coalesce(
  (select min(id) from clients where digits = orders.digits and orders.digits <> ''),
  (select min(id) from clients where name = trim(orders.name)
     and (digits = '' or orders.digits = '')))`
