import type { Call, Row } from '../engine'

/** What the client export joins to each client: oxygen prescriptions, running oxygen orders, collected devices. */
export function prescriptionInfo({ records }: Call): Row {
  const claimFields = `claim.number, claim.name, claim.rest`
  const latest = `claim.num = (select max(num) from oxygen_claims where order_id = claim.order_id)`
  const pick = (row: Row) => ({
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
  const claims = (condition: string) =>
    records
      .query(
        `select claim.order_id, ${claimFields} from oxygen_claims claim
         left join orders on orders.num = claim.order_id
         where ${latest} and ${condition} order by claim.num`,
      )
      .map(pick)
  const returned = records.query(
    `select distinct name, number from orders
     where rental_type = 'o' and delivery_status = 4 and deleted_at is null`,
  )
  return {
    data: {
      prescriptions: claims('1'),
      activeOrders: claims('orders.deleted_at is null and orders.delivery_status not in (4, 6)'),
      returnedNumbers: returned.map((order) => order.number).filter(Boolean),
      returnedClients: returned.map(({ name }) => ({ name })),
    },
  }
}
