import { dayText, type Call, type Route, type Row } from '../engine'

/** Orders that count: neither cancelled nor in the trash, in the days that were asked for. */
const counted = `orders.deleted_at is null and orders.is_canceled = 0
  and orders.orderdate between ?1 and ?2`

const periods: Record<string, string> = {
  daily: `substr(orderdate, 6, 2) || '.' || substr(orderdate, 9, 2)`,
  weekly: `cast(strftime('%W', orderdate) as integer) || '주'`,
  monthly: `cast(substr(orderdate, 6, 2) as integer) || '월'`,
  yearly: `substr(orderdate, 1, 4) || '년'`,
}

function range({ input }: Call): unknown[] {
  const year = Number(input.year) || dayText().slice(0, 4)
  return [input.start_date || `${year}-01-01`, input.end_date || `${year}-12-31`]
}

function revenueTrend(call: Call): Row[] {
  return call.records.query(
    `select cast(substr(orderdate, 6, 2) as integer) as month, ${periods[call.input.revenue_period] ?? periods.monthly} as period_label,
       total(total_amount) as total_amount, count(*) as total_count
     from orders where ${counted} group by period_label order by min(orderdate)`,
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
    `select total(total_amount) as todayRevenue, count(*) as todayOrders, ${claims} as todayClaims,
       (select count(*) from orders where deleted_at is null and rental_id is not null
          and rental_status = 0) as activeRentals
     from orders where ${counted}`,
    [day, day],
  )
  return kpi
}

/** What was ordered in each month, and what came in for orders. */
function collectionStatus(call: Call): Row[] {
  return call.records.query(
    `select month, total(billed) as billed_amount, total(collected) as collected_amount from (
       select cast(substr(orderdate, 6, 2) as integer) as month, total_amount as billed, 0 as collected
       from orders where ${counted}
       union all
       select cast(substr(day, 6, 2) as integer), 0, amount from (
         select coalesce(json_extract(rest, '$.payment_date'), created_at) as day,
           json_extract(rest, '$.payment_amount') as amount
         from order_payments
         where json_extract(rest, '$.payment_status') in ('납부', '입금', '완료'))
       where substr(day, 1, 10) between ?1 and ?2)
     group by month order by month`,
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
        `select centername as company_name, total(total_amount) as total_amount from orders
         where ${counted} and centername <> '' group by centername order by 2 desc limit 10`,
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
