import type { Call, Records, Row } from '../engine'
import { clientOf } from '../effects'

/** Client data for the claim forms. */
export function customerFacts(records: Records, order?: Row): Row {
  const client = order && clientOf(records, order)
  return { recipientExists: Boolean(client), recipientCustomerType: client?.sub_type ?? null }
}

/** The records of an order, newest first. */
export const listByOrder =
  (table: string) =>
  ({ records, input }: Call): Row => {
    const order = records.get('orders', input.order_id)
    const data = records.list(table, { order_id: Number(input.order_id) || null }, { sort: 'num desc' })
    return { data, ...customerFacts(records, order) }
  }

/** Patients with claims, one row for each order. Screens use it to find orders. */
export const listPatients =
  (table: string) =>
  ({ records }: Call): Row => ({
    data: records.query(
      `select max(num) as num, name, number, order_id from ${table} group by order_id order by 1 desc`,
    ),
  })
