import { dayText, type Call, type Route, type Row } from '../engine'

/** Orders that count: neither cancelled nor in the trash. */
const valid = `orders.deleted_at is null and orders.is_canceled = 0`
/** Those of the days that were asked for. */
const counted = `${valid} and orders.orderdate between ?1 and ?2`

/** The rent for which rentals were extended. That of the first month stands in the order. */
const extensions = `select order_id, substr(entry.created_at, 1, 10) as day,
    json_extract(entry.rest, '$.payment_amount') as amount, json_extract(entry.rest, '$.payment_status') as status
  from rental_history entry join orders on orders.num = order_id where type = '연장' and ${valid}`

/** What was earned on which day, by orders and by extensions. */
const sales = `(select num as order_id, orderdate as day, total_amount as amount, 1 as orders from orders where ${valid}
  union all select order_id, day, amount, 0 from (${extensions}))`

/** What came in for them. */
const receipts = `(select day, amount from (
    select substr(coalesce(json_extract(payment.rest, '$.payment_date'), payment.created_at), 1, 10) as day,
      json_extract(payment.rest, '$.payment_amount') as amount, json_extract(payment.rest, '$.payment_status') as status
    from order_payments payment join orders on orders.num = order_id where ${valid}
    union all select day, amount, status from (${extensions}))
  where status in ('납부', '입금', '완료'))`

const periods: Record<string, string> = {
  daily: `substr(day, 6, 2) || '.' || substr(day, 9, 2)`,
  weekly: `cast(strftime('%W', day) as integer) || '주'`,
  monthly: `cast(substr(day, 6, 2) as integer) || '월'`,
  yearly: `substr(day, 1, 4) || '년'`,
}

function range({ input }: Call): unknown[] {
  const year = Number(input.year) || dayText().slice(0, 4)
  return [input.start_date || `${year}-01-01`, input.end_date || `${year}-12-31`]
}

function revenueTrend(call: Call): Row[] {
  return call.records.query(
    `select cast(substr(day, 6, 2) as integer) as month, ${periods[call.input.revenue_period] ?? periods.monthly} as period_label,
       total(amount) as total_amount, sum(orders) as total_count
     from ${sales} where day between ?1 and ?2 group by period_label order by min(day)`,
    range(call),
  )
}

function repeatCustomers(call: Call, keyword = ''): Row[] {
  return call.records.query(
    `select name as customer_name, count(*) as total_order_count from orders
     where ${counted} and name not in ('', '매장') and instr(name, ?3) > 0
     group by name, digits having count(*) > 1 or ?3 <> ''
     order by total_order_count desc, name limit 10`,
    [...range(call), keyword],
  )
}

/** The ten largest sums over order lines, without sold goods that came back, under the name that `label` gives them. */
const topLines = (label: string, name: string, sum: string, total: string) => `
  select ${label} as ${name}, total(${sum}) as ${total}
  from orders join order_lines line on line.order_id = orders.num
  where ${counted} and (line.quantity > 0 or line.amount > 0) and ${label} <> ''
  group by 1 order by 2 desc limit 10`

function today(call: Call): Row {
  const day = dayText()
  const claims = ['oxygen_claims', 'diabetes_claims', 'assistance_claims']
    .map((table) => `(select count(*) from ${table} where created_at >= ?1)`)
    .join(' + ')
  const [kpi] = call.records.query(
    `select total(amount) as todayRevenue, total(orders) as todayOrders, ${claims} as todayClaims,
       (select count(*) from orders where deleted_at is null and rental_id is not null
          and rental_status = 0) as activeRentals
     from ${sales} where day between ?1 and ?2`,
    [day, day],
  )
  return kpi
}

/** What was earned in each month, and what came in. */
function collectionStatus(call: Call): Row[] {
  return call.records.query(
    `select cast(substr(day, 6, 2) as integer) as month, total(billed) as billed_amount, total(collected) as collected_amount
     from (select day, amount as billed, 0 as collected from ${sales} union all select day, 0, amount from ${receipts})
     where day between ?1 and ?2 group by month order by month`,
    range(call),
  )
}

function dashboard(call: Call): Row {
  const top = (sql: string) => call.records.query(sql, range(call))
  const category = `json_extract(line.rest, '$.name')`
  return {
    data: {
      kpi: today(call),
      revenueTrend: revenueTrend(call),
      topProducts: top(topLines('line.item_name', 'product_name', 'abs(line.quantity)', 'total_quantity')),
      collectionStatus: collectionStatus(call),
      repeatCustomers: repeatCustomers(call),
      categoryRevenue: top(topLines(category, 'category', 'line.amount', 'total_amount')),
      topCompanies: top(
        `select centername as company_name, total(amount) as total_amount
         from ${sales} sale join orders on orders.num = order_id
         where day between ?1 and ?2 and centername <> '' group by centername order by 2 desc limit 10`,
      ),
    },
  }
}

export const statisticsRoutes: Route[] = [
  { on: 'GET /statistics/dashboard', run: dashboard },
  { on: 'GET /statistics/revenue-trend', run: (call) => ({ data: revenueTrend(call) }) },
  {
    on: 'GET /statistics/repeat-customers',
    run: (call) => ({ data: repeatCustomers(call, String(call.input.keyword ?? '').trim()) }),
  },
]
