/*
 * Turns the customers of saved orders into clients, in two steps. The preview groups orders by
 * person, counts them and splits the groups into known clients and new customers. The registration
 * depends only on the order numbers it receives: it reads those orders again and adds the
 * customers who have no client yet.
 */
import { residentNumber } from '@bridge/imports/numbers'
import { peopleAmong, withoutSpaces } from '@bridge/imports/person'
import { digitsOf, type Call, type Records, type Route, type Row } from '../engine'
import { clientOf, clientsFor } from '../effects/clients'
import { addClient } from './client'

/** Client category by `rental_type`. */
export const categories: Record<string, string> = { o: '산소', d: '당뇨', a: '보장구' }

/** Orders with equal customer fields belong to one person, even if only the name is known. */
const cardOf = ({ name, number, phone1 }: Row) =>
  [withoutSpaces(name), ...[number, phone1].map(digitsOf)].join()

/** Lists each customer of the saved orders once: new ones and known clients. */
function preview({ records }: Call): Row {
  const clientFor = clientsFor(records)
  const customers = peopleAmong<Row>([])
  const cards = new Map<string, Row>()
  const orders = new Map<Row, number>()
  // The newest order comes first, so its fields are the ones shown for the customer; older orders
  // only raise the count.
  for (const order of records.list('orders', { deleted_at: null, name: { not: '' } }, { sort: 'num desc' })) {
    // Only an order whose card is new goes through the person match. Its card is then stored for
    // the customer found, so the next equal order needs no match.
    const known = cards.get(cardOf(order)) ?? customers.find(order).same
    if (!known) customers.put(order)
    cards.set(cardOf(order), known ?? order)
    orders.set(known ?? order, (orders.get(known ?? order) ?? 0) + 1)
  }
  const rows = [...orders].map(([order, count]) => ({
    known: Boolean(clientFor(order)),
    count,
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
  // The totals count orders, the lists customers: a new customer with three orders is one row in
  // `newOrders` and 3 in `totalOrders`.
  const countOf = (list: typeof rows) => list.reduce((sum, { count }) => sum + count, 0)
  return {
    newOrders: fresh.map(({ row }) => row),
    skippedOrders: skipped.map(({ row }) => row),
    skipped: countOf(skipped),
    totalOrders: countOf(rows),
  }
}

/** Registers the customer of an order as a client. */
export function addCustomer(
  records: Records,
  order: Row,
  { customer_type, sub_type, isBenefit = /^L/i.test(order.number ?? '') }: Row,
): Row {
  // A number such as L0011112222 makes a benefit client, unless the caller passes `isBenefit`.
  return addClient(records, {
    type: isBenefit ? '급여' : '비급여',
    target: isBenefit ? sub_type : '',
    customer_type,
    sub_type,
    name: order.name,
    number: order.number,
    ...(isBenefit && residentNumber(order.resident) && { resident: order.resident }),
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

/** Registers each customer once. */
function register({ records, input }: Call): Row {
  const { order_nums = [], customer_type = '일반', sub_type = '일반' } = input
  const orders = records.list('orders', { num: order_nums })
  // Of equal cards the last order listed supplies the fields. `filter` also does the registering,
  // with the lookup just before each addition.
  const fresh = [...new Map(orders.map((order) => [cardOf(order), order])).values()].filter(
    (order) => !clientOf(records, order) && addCustomer(records, order, { customer_type, sub_type }),
  )
  return { message: `${fresh.length}명의 고객이 등록되었습니다.` }
}

export const clientsFromOrdersRoutes: Route[] = [
  { on: 'POST /previewBulkMatch', run: preview },
  { on: 'POST /executeBulkMatch', required: ['orderNums[]'], run: register },
]
