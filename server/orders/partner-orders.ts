/*
 * Lets manufacturers see orders from any company that contain their goods, and mark the deposit
 * for them. Each request first settles which office the user may act for, then turns that office
 * into its known company names, and these names select the order lines. Both the list and the
 * deposit mark depend on this chain for access, since they read allRecords and not the records of
 * one company. The SQL fragments build on each other and share numbered parameters, so their order
 * in the argument lists matters.
 */
import { knownNames } from '../companies/names'
import { dayText, isOperator, refuse, type Call, type Route, type Row, type User } from '../engine'
import { pageOf } from './list'

/**
 * A guest works in a company other than the home company. A superadmin never counts as one.
 */
const isGuest = ({ superadmin, home }: User, company: number) => !superadmin && home !== company

/** Manufacturers with accounts. The operator sees all, a manufacturer only itself, and its guests none. */
function offices(call: Call): Row[] {
  return call.allRecords
    .query(
      `select num as companykey, name from companies
       where num in (select companykey from staff where role = 'manufacturer') order by name`,
    )
    .filter(
      ({ companykey }) =>
        isOperator(call) || (companykey === call.company && !isGuest(call.user, companykey)),
    )
}

/**
 * Without an office the list of names is empty, so the SQL condition on the line's company matches
 * nothing and the order list stays empty.
 */
const namesOf = ({ allRecords }: Call, office?: Row): string[] =>
  office ? knownNames(allRecords.get('companies', office.companykey)!) : []

/** The requested office; undefined if the user may see none. */
function officeOf(call: Call): Row | undefined {
  const open = offices(call)
  const wanted = Number(call.input.manufacturer_companykey)
  // A missing, zero or non-numeric company falls back to the first office by name, which is
  // undefined when the user may see none. A company that was asked for but is not open to the user
  // is refused.
  if (!wanted) return open[0]
  return open.find(({ companykey }) => companykey === wanted) ?? refuse(403, '볼 수 없는 사업소입니다.')
}

/** Orders of all companies with goods of the manufacturer (its names are ?1), delivered by the logistics service. */
const partnerOrders = `
  select orders.num, orders.orderdate, orders.name, orders.name as order_name, orders.phone1, orders.address,
    json_extract(orders.rest, '$.addressdetail') as addressdetail, orders.logistics_order_number,
    orders.delivery_status, orders.is_canceled,
    min(coalesce(json_extract(line.rest, '$.deposit_done'), 0)) as deposit_done,
    group_concat(line.item_name, ', ') as item_name, sum(line.quantity) as total_quantity,
    sum(line.amount) as total_amount
  from orders join order_lines line on line.order_id = orders.num
  where line.company in (select value from json_each(?1)) and orders.deleted_at is null and orders.delivery_method = 3
  group by orders.num`

/** Phone numbers are found with and without hyphens. */
const found = `from (${partnerOrders})
  where instr(lower(replace(concat_ws(' ', name, phone1, logistics_order_number), '-', '')), lower(replace(?2, '-', ''))) > 0
    and (?3 = 0 or delivery_status = ?3)`
/**
 * Days are compared as text. The defaults '0000' and '9999' set in list therefore leave the span
 * open at either end.
 */
const inSpan = 'orderdate between ?4 and ?5'

/** The amounts of today, this week and the month do not depend on the listed days. */
const sums = `count(*) filter (where ${inSpan}) as totalItems,
  count(*) filter (where ${inSpan} and delivery_status = 2) as wait,
  count(*) filter (where ${inSpan} and delivery_status = 5) as shipping,
  count(*) filter (where ${inSpan} and delivery_status = 1) as done,
  count(*) filter (where ${inSpan} and is_canceled) as canceled,
  total(total_amount) filter (where ${inSpan} and is_canceled) as canceledAmount,
  total(total_amount) filter (where ${inSpan} and not is_canceled) as totalAmount,
  total(total_amount) filter (where not is_canceled and orderdate = ?6) as todayAmount,
  total(total_amount) filter (where not is_canceled and orderdate between ?7 and ?6) as weekAmount,
  total(total_amount) filter (where not is_canceled and substr(orderdate, 1, 7) = ?8) as monthAmount`

function list(call: Call): Row {
  const { input, allRecords } = call
  const { limit, offset } = pageOf({ contents_size: input.limit, page: input.page }, 20)
  // The positions are fixed by the SQL: ?1 names as JSON, ?2 search text, ?3 delivery status with
  // 0 for any, ?4 and ?5 the span.
  const conditions = [
    JSON.stringify(namesOf(call, officeOf(call))),
    String(input.search ?? '').trim(),
    Number(input.delivery_status) || 0,
    input.start_date || '0000',
    input.end_date || '9999',
  ]
  const today = dayText()
  // Days since Monday: Sunday is 0, so (0 + 6) % 7 goes back 6 days, and Wednesday is 3, so (3 +
  // 6) % 7 goes back 2. A plain day is parsed as UTC midnight, hence getUTCDay.
  const monday = dayText(new Date(), -((new Date(today).getUTCDay() + 6) % 7))
  const month = input.amount_month || today.slice(0, 7)
  // An aggregate without grouping gives exactly one row, even when no order matches. Here ?6 to ?8
  // are today, Monday and the month; in the next query ?6 and ?7 are limit and offset.
  const [{ totalItems, ...summary }] = allRecords.query(`select ${sums} ${found}`, [
    ...conditions,
    ...[today, monday, month],
  ])
  const orders = allRecords.query(
    `select * ${found} and ${inSpan} order by orderdate desc, num desc limit ?6 offset ?7`,
    [...conditions, ...[limit, offset]],
  )
  // There is at least one page, even for an empty list. With a limit of 20, 41 orders give 3
  // pages.
  const totalPages = Math.max(1, Math.ceil(totalItems / limit))
  return { data: { orders, pagination: { totalItems, totalPages }, summary } }
}

/** Marks only the manufacturer's own lines: an order may contain goods of several. */
function markDeposit(call: Call): Row {
  const { input, allRecords } = call
  const company = namesOf(call, officeOf(call))
  const lines = allRecords.list('order_lines', { order_id: Number(input.num), company })
  if (!lines.length) refuse(404, '주문을 찾을 수 없습니다.')
  // True, 'true' and the number 1 set the mark; other values clear it. It is stored as 0 or 1
  // because the order list takes the minimum over the manufacturer's lines: with one line at 1 and
  // one unmarked, the order still shows 0.
  const deposit_done = String(input.deposit_done) === 'true' || input.deposit_done === 1 ? 1 : 0
  for (const { id } of lines) allRecords.change('order_lines', id, { deposit_done })
  return { message: deposit_done ? '입금완료로 표시했습니다.' : '입금완료 표시를 해제했습니다.' }
}

export const partnerOrderRoutes: Route[] = [
  { on: 'GET /partner/companies', run: (call) => ({ data: offices(call) }) },
  { on: 'GET /partner/orders', run: list },
  { on: 'POST /partner/orders/:num/depositCheck', run: markDeposit },
]
