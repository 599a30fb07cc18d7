import { digitsOf, type Call, type Records, type Route, type Row } from '../engine'
import { addClient } from './client'

/** The client category that goes with the button under which an order was taken. */
export const categories: Record<string, string> = { o: '산소', d: '당뇨', a: '보장구' }

/** Whoever has a number is nobody else of his name; without one, any namesake may be the same. */
const isClient = (records: Records, { name, number }: Row): boolean => {
  const digits = digitsOf(number)
  return Boolean(records.first('clients', digits ? { digits } : { name: name.trim() }))
}

/** The customers of the saved orders, each once, and whether they are clients already. */
function preview({ records }: Call): Row {
  const orders = records.query(
    `select max(num) as num, count(*) as count, name, number, digits, rental_type, phone1, address, rest from orders
     where deleted_at is null and name <> '' group by name, digits order by num desc`,
  )
  const rows = orders.map((order) => ({
    known: isClient(records, order),
    count: Number(order.count),
    row: {
      num: order.num,
      name: order.name,
      number: order.number,
      customer_type: categories[order.rental_type] ?? '일반',
      address: order.address,
      phone1: order.phone1,
    },
  }))
  const [skipped, fresh] = [true, false].map((known) => rows.filter((row) => row.known === known))
  const countOf = (list: typeof rows) => list.reduce((sum, { count }) => sum + count, 0)
  return {
    newOrders: fresh.map(({ row }) => row),
    skippedOrders: skipped.map(({ row }) => row),
    skipped: countOf(skipped),
    totalOrders: countOf(rows),
  }
}

/** Makes the customer of an order a client. */
export function addCustomer(records: Records, order: Row, { customer_type, sub_type }: Row): Row {
  const isBenefit = /^L/i.test(order.number ?? '')
  return addClient(records, {
    type: isBenefit ? '급여' : '비급여',
    target: isBenefit ? sub_type : '',
    customer_type,
    sub_type,
    name: order.name,
    number: order.number,
    phone1: order.phone1,
    phone2: order.phone2,
    address_num: order.addressnum,
    address: order.address,
    address_detail: order.addressdetail,
    guard_name: order.guardname,
    guard_target: order.guardtarget,
    manager: order.manager,
    center_name: order.centername,
  })
}

function register({ records, input }: Call): Row {
  const { order_nums = [], customer_type = '일반', sub_type = '일반' } = input
  const orders = records.list('orders', { num: order_nums }).filter((order) => !isClient(records, order))
  // Several orders of one customer make one client.
  const added = new Map(orders.map((order) => [`${order.name.trim()} ${digitsOf(order.number)}`, order]))
  for (const order of added.values()) addCustomer(records, order, { customer_type, sub_type })
  return { message: `${added.size}명의 고객이 등록되었습니다.` }
}

export const clientsFromOrdersRoutes: Route[] = [
  { on: 'POST /previewBulkMatch', run: preview },
  { on: 'POST /executeBulkMatch', required: ['orderNums[]'], run: register },
]
