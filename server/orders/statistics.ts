import { dayText, type Call, type Route, type Row } from '../engine'
import { GOODS_ARE_BACK } from '../effects'
import { isSameItem } from './returns-and-repairs'
import { lineAmount, lineName } from './summary'

/** Orders that count: neither cancelled nor in the trash. */
const valid = `orders.deleted_at is null and orders.is_canceled = 0`
/** Valid orders of the requested days. */
const counted = `${valid} and orders.orderdate between ?1 and ?2`

const isPaid = `payment_status in ('납부', '입금', '완료')`

/**
 * A payment by virtual account has two entries: one for the extension of the rental, one for sending the account. For the
 * second one, this is whether the first is paid; null if there is no first.
 */
const extensionPaid = `(select max(extension.${isPaid}) from rental_history extension
  where extension.order_id = entry.order_id and extension.type = '연장'
    and entry.rest ->> '$.memo' like '가상계좌 발송%' and extension.rest ->> '$.memo' not like '가상계좌 발송%'
    and extension.rest ->> '$.payment_type' = '가상계좌' and extension.payment_amount = entry.payment_amount
    and abs(julianday(extension.created_at) - julianday(entry.created_at)) <= 7)`

/** A date of the server is Korean, one of the app is UTC. */
const momentOf = (entry: string) =>
  `strftime('%s', ${entry}.rest ->> '$.date', iif(${entry}.rest ->> '$.date' like '%Z', '+9 hours', '+0 hours'))`
/** A payment with the date of an extension that had none. */
const paysExtension = `exists (select 1 from rental_history extension
  where extension.order_id = entry.order_id and extension.type = '연장' and extension.payment_amount is null
    and ${momentOf('extension')} = ${momentOf('entry')})`

/** Revenue of orders and extended rentals, and the payments for them. The first month's rent is part of the order. */
const money = `select orderdate as day, centername, 1 as orders, total_amount as billed, 0 as collected
  from orders where ${valid}
  union all select substr(entry.created_at, 1, 10), centername, 0,
    iif(iif(type = '연장', ${extensionPaid} is null, ${paysExtension}), payment_amount, 0),
    iif(${isPaid} and coalesce(${extensionPaid}, 0) = 0, payment_amount, 0)
  from rental_history entry join orders on orders.num = order_id where type in ('연장', '결제') and ${valid}
  union all select substr(coalesce(payment_date, payment.created_at), 1, 10), centername, 0, 0, payment_amount
  from order_payments payment join orders on orders.num = order_id where ${isPaid} and ${valid}`

function range({ input }: Call): string[] {
  const year = Number(input.year) || dayText().slice(0, 4)
  return [input.start_date || `${year}-01-01`, input.end_date || `${year}-12-31`]
}

/** The week of 1 January is week 1. SQLite calls it 0 unless it begins with a Monday. */
const week = `strftime('%W', day) + (strftime('%W', substr(day, 1, 4) || '-01-01') = '00')`

/** The requested days, and today. */
const inDays = `(day between ?1 and ?2 or day = ?3)`
/** Fields for the labels of periods. */
const dayFields = `day, cast(substr(day, 6, 2) as integer) as month, ${week} as week, centername as company_name`

/**
 * Returned goods on the day of their order, with negative quantities and amounts. Those whose lines were deleted from the order are
 * missing in its amount already.
 */
const readReturned = (call: Call, days: string[]): Row[] =>
  call.records
    .query(
      `select ${dayFields}, original_order_id, rest from (select orderdate as day, centername, original_order_id, request.rest
         from sale_returns request join orders on orders.num = original_order_id
         where return_status >= ${GOODS_ARE_BACK} and request.deleted_at is null and ${valid}) where ${inDays}`,
      days,
    )
    .flatMap(({ products = [], original_order_id: order_id, ...day }) => {
      const lines = call.records.list('order_lines', { order_id, quantity: { from: 1 } })
      return products.flatMap((product: Row) => {
        let returned = Math.abs(Number(product.quantity) || 0)
        return lines
          .filter((line) => isSameItem(line, product))
          .map((line) => {
            const quantity = Math.min(line.quantity, returned)
            returned -= quantity
            line.quantity -= quantity
            return {
              ...day,
              product_name: lineName(line),
              category: line.name,
              total_quantity: -quantity,
              total_amount: -lineAmount({ ...line, quantity }),
              total_count: 0,
              collected_amount: 0,
            }
          })
      })
    })

/** Sums by day and partner, for the requested days and for today. */
function readMoney(call: Call): { asked: Row[]; today: Row[] } {
  const [start, end] = range(call)
  const today = dayText()
  const days = [start, end, today]
  const sums = call.records
    .query(
      `select ${dayFields}, total(orders) as total_count, total(billed) as total_amount,
         total(collected) as collected_amount
       from (${money}) where ${inDays} group by day, centername order by day`,
      days,
    )
    .concat(readReturned(call, days))
  return {
    asked: sums.filter(({ day }) => day >= start && day <= end),
    today: sums.filter(({ day }) => day === today),
  }
}

/** Merges rows with the same label: the first row, with the sums of `fields`. */
function mergeRows(rows: Row[], labelOf: (row: Row) => string, ...fields: string[]): Row[] {
  const sums = new Map<string, Row>()
  for (const row of rows) {
    const label = labelOf(row)
    const sum = sums.get(label)
    if (sum) for (const field of fields) sum[field] += row[field]
    else sums.set(label, { ...row, label })
  }
  return [...sums.values()]
}

/** The ten names with the largest sums of a field. */
const largest = (rows: Row[], name: string, field: string): Row[] =>
  mergeRows(rows, (row) => row[name] ?? '', field)
    .filter((sum) => sum.label && sum[field] > 0)
    .sort((one, other) => other[field] - one[field])
    .slice(0, 10)
    .map((sum) => ({ [name]: sum.label, [field]: sum[field] }))

const periods: Record<string, (sum: Row) => string> = {
  daily: ({ day }) => day.slice(5).replace('-', '.'),
  weekly: ({ week }) => `${week}주`,
  monthly: ({ month }) => `${month}월`,
  yearly: ({ day }) => `${day.slice(0, 4)}년`,
}

/** Excludes days with payments but no revenue. */
const earned = (sums: Row[]) => sums.filter(({ total_count, total_amount }) => total_count || total_amount)

const revenueTrend = ({ input }: Call, asked: Row[]): Row[] =>
  mergeRows(
    earned(asked),
    periods[input.revenue_period] ?? periods.monthly,
    'total_count',
    'total_amount',
  ).map(({ month, label, total_amount, total_count }) => ({
    month,
    period_label: label,
    total_amount,
    total_count,
  }))

/** Distinguishes namesakes by number, else by telephone. Without both, each order counts as another person. */
const person = `coalesce(nullif(digits, ''), nullif(phone1, ''), num)`

function repeatCustomers(call: Call, keyword = ''): Row[] {
  return call.records.query(
    `select name as customer_name, count(*) as total_order_count from orders
     where ${counted} and name not in ('', '매장') and instr(name, ?3) > 0
     group by name, ${person} having count(*) > 1 or ?3 <> ''
     order by total_order_count desc, name limit 10`,
    [...range(call), keyword],
  )
}

/** Ordered goods by product, without returned ones. */
function readProducts(call: Call): Row[] {
  const [start, end] = range(call)
  return call.records
    .query(
      `select line.item_name as product_name, line.name as category, total(abs(line.quantity)) as total_quantity,
         total(line.amount) as total_amount
       from orders join order_lines line on line.order_id = orders.num
       where ${counted} and (line.quantity > 0 or line.amount > 0) group by 1, 2`,
      [start, end],
    )
    .concat(readReturned(call, [start, end, start]))
}

function today({ records }: Call, sums: Row[]): Row {
  const claims = ['oxygen_claims', 'diabetes_claims', 'assistance_claims']
    .map((table) => `(select count(*) from ${table} where created_at >= ?1)`)
    .join(' + ')
  const [counts] = records.query(
    `select ${claims} as todayClaims, (select count(*) from orders where deleted_at is null and rental_id is not null
       and rental_status = 0) as activeRentals`,
    [dayText()],
  )
  const [sum] = mergeRows(sums, () => '', 'total_count', 'total_amount')
  return { todayRevenue: sum?.total_amount ?? 0, todayOrders: sum?.total_count ?? 0, ...counts }
}

function dashboard(call: Call): Row {
  const money = readMoney(call)
  const products = readProducts(call)
  const months = mergeRows(money.asked, periods.monthly, 'total_amount', 'collected_amount')
  return {
    data: {
      kpi: today(call, money.today),
      revenueTrend: revenueTrend(call, money.asked),
      topProducts: largest(products, 'product_name', 'total_quantity'),
      collectionStatus: months.map(({ month, total_amount, collected_amount }) => ({
        month,
        billed_amount: total_amount,
        collected_amount,
      })),
      repeatCustomers: repeatCustomers(call),
      categoryRevenue: largest(products, 'category', 'total_amount'),
      topCompanies: largest(earned(money.asked), 'company_name', 'total_amount'),
    },
  }
}

export const statisticsRoutes: Route[] = [
  { on: 'GET /statistics/dashboard', run: dashboard },
  {
    on: 'GET /statistics/revenue-trend',
    run: (call) => ({ data: revenueTrend(call, readMoney(call).asked) }),
  },
  {
    on: 'GET /statistics/repeat-customers',
    run: (call) => ({ data: repeatCustomers(call, String(call.input.keyword ?? '').trim()) }),
  },
]
