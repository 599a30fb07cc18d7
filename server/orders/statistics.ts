import { dayText, type Call, type Route, type Row } from '../engine'

/** Orders that count: neither cancelled nor in the trash. */
const valid = `orders.deleted_at is null and orders.is_canceled = 0`
/** Those of the days that were asked for. */
const counted = `${valid} and orders.orderdate between ?1 and ?2`

const isPaid = `payment_status in ('납부', '입금', '완료')`

/** What was earned: by orders, and by rentals that were extended. The rent of their first month stands in the order. */
const sales = `select orderdate as day, centername, 1 as orders, total_amount as billed, 0 as collected
  from orders where ${valid}
  union all select substr(entry.created_at, 1, 10), centername, 0, payment_amount, iif(${isPaid}, payment_amount, 0)
  from rental_history entry join orders on orders.num = order_id where type = '연장' and ${valid}`

/** What came in for orders. */
const payments = `select substr(coalesce(payment_date, payment.created_at), 1, 10), centername, 0, 0, payment_amount
  from order_payments payment join orders on orders.num = order_id where ${isPaid} and ${valid}`

/** The sums of each day on which there was something. */
const readDays = (call: Call): Row[] =>
  call.records.query(
    `select day, cast(substr(day, 6, 2) as integer) as month, cast(strftime('%W', day) as integer) as week,
       total(orders) as orders, total(billed) as billed, total(collected) as collected
     from (${sales} union all ${payments}) where day between ?1 and ?2 group by day order by day`,
    range(call),
  )

const periods: Record<string, (day: Row) => string> = {
  daily: ({ day }) => day.slice(5).replace('-', '.'),
  weekly: ({ week }) => `${week}주`,
  monthly: ({ month }) => `${month}월`,
  yearly: ({ day }) => `${day.slice(0, 4)}년`,
}

/** The days of each period as one, with the month in which it begins. */
function sumUp(days: Row[], labelOf = periods.monthly): Row[] {
  const sums = new Map<string, Row>()
  for (const day of days) {
    const label = labelOf(day)
    const sum = sums.get(label) ?? { label, month: day.month, orders: 0, billed: 0, collected: 0 }
    for (const name of ['orders', 'billed', 'collected']) sum[name] += day[name]
    sums.set(label, sum)
  }
  return [...sums.values()]
}

function range({ input }: Call): unknown[] {
  const year = Number(input.year) || dayText().slice(0, 4)
  return [input.start_date || `${year}-01-01`, input.end_date || `${year}-12-31`]
}

const revenueTrend = (call: Call, days = readDays(call)): Row[] =>
  sumUp(days, periods[call.input.revenue_period])
    .filter(({ billed, orders }) => billed || orders)
    .map(({ label, month, orders, billed }) => ({
      month,
      period_label: label,
      total_amount: billed,
      total_count: orders,
    }))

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
    `select total(billed) as todayRevenue, total(orders) as todayOrders, ${claims} as todayClaims,
       (select count(*) from orders where deleted_at is null and rental_id is not null
          and rental_status = 0) as activeRentals
     from (${sales}) where day between ?1 and ?2`,
    [day, day],
  )
  return kpi
}

function dashboard(call: Call): Row {
  const top = (sql: string) => call.records.query(sql, range(call))
  const days = readDays(call)
  return {
    data: {
      kpi: today(call),
      revenueTrend: revenueTrend(call, days),
      topProducts: top(topLines('line.item_name', 'product_name', 'abs(line.quantity)', 'total_quantity')),
      collectionStatus: sumUp(days).map(({ month, billed, collected }) => ({
        month,
        billed_amount: billed,
        collected_amount: collected,
      })),
      repeatCustomers: repeatCustomers(call),
      categoryRevenue: top(topLines('line.name', 'category', 'line.amount', 'total_amount')),
      topCompanies: top(
        `select centername as company_name, total(billed) as total_amount from (${sales})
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
