/*
 * Collects oxygen data in one reply for the client export. Claims are reduced to the latest per
 * order, and running orders take over that claim's entry where there is one, so both lists have
 * the same shape.
 */
import type { Call, Row } from '../engine'

const entryOf = (row: Row): Row => ({
  order_id: row.order_id,
  number: row.number,
  name: row.name,
  oxygen_date: row.oxygen_date ?? null,
  start_date: row.start_date ?? null,
  end_date: row.end_date ?? null,
  home_count: row.home_count ?? '',
  mobile_count: row.mobile_count ?? '',
  home_oxygen_number: row.home_oxygen_number ?? '',
  mobile_oxygen_number: row.mobile_oxygen_number ?? '',
})

/** Data for the client export: oxygen prescriptions, running oxygen orders and collected devices. */
export function prescriptionInfo({ records }: Call): Row {
  // An order with claims 3 and 7 yields only claim 7. A claim without `order_id` drops out,
  // because null equals nothing in SQL.
  const prescriptions = records
    .query(
      `select order_id, number, name, rest from oxygen_claims claim
       where num = (select max(num) from oxygen_claims where order_id = claim.order_id) order by num`,
    )
    .map(entryOf)
  const claims = new Map(prescriptions.map((entry) => [entry.order_id, entry]))

  // `max` reduces several devices of one kind to a single number. These device numbers reach the
  // reply only for orders without a claim.
  const orders = records.query(
    `select num as order_id, number, name, json_extract(rest, '$.oxygen_start') as start_date, oxygen_end as end_date,
       (select max(oxy_number) from oxygen_devices where order_id = orders.num and oxy_rental_type <> '0')
         as home_oxygen_number,
       (select max(oxy_number) from oxygen_devices where order_id = orders.num and oxy_rental_type = '0')
         as mobile_oxygen_number
     from orders
     where kind = 'oxygen' and deleted_at is null and is_canceled = 0 and delivery_status not in (4, 6) order by num`,
  )
  // An order without a claim has only its devices.
  const activeOrders = orders.map((order) => claims.get(order.order_id) ?? entryOf(order))

  // `distinct` applies to the pair, so a name with two numbers appears twice in `returnedClients`.
  const returned = records.query(
    `select distinct name, number from orders
     where rental_type = 'o' and delivery_status = 4 and deleted_at is null`,
  )
  return {
    data: {
      prescriptions,
      activeOrders,
      returnedNumbers: returned.map((order) => order.number).filter(Boolean),
      returnedClients: returned.map(({ name }) => ({ name })),
    },
  }
}
