import { plainDay, unwrapped, type Call, type Reply, type Row } from '../engine'
import { orderFlags } from '../effects'

const sortColumns: Row = {
  date: 'orderdate',
  name: 'name',
  number: 'number',
  item: 'product_names',
  quantity: 'total_quantity',
  address: 'address',
  phone: 'phone1',
  center: 'centername',
  manager: 'manager',
  memo: 'comment',
  delivery: 'delivery_status',
}

/** The values of a condition; screens join several with commas. */
const choices = (value: unknown) =>
  String(value ?? '')
    .split(',')
    .map((text) => text.trim())
    .filter(Boolean)

function oneOf(value: unknown, read: (text: string) => unknown = String): unknown {
  const values = choices(value).map(read)
  return values.length > 1 ? values : values[0]
}

const within = (value: unknown) => (choices(value).length ? { contains: choices(value) } : undefined)

/** Looks for a word in everything that lists show. Numbers are kept without hyphens, and people type them with. */
export function searchFor(word: unknown): { text: string; in: string[] } {
  const text = String(word ?? '').trim()
  return { text: /^[\d\s-]+$/.test(text) ? text.replace(/[\s-]/g, '') : text, in: ['searched'] }
}

/** What only finding and sorting need. */
const inner = {
  searched: undefined,
  digits: undefined,
  line_kinds: undefined,
  period_start: undefined,
  period_end: undefined,
}

/** What the order list never reads. The facts behind a diabetes claim alone are as long as all the rest. */
const unread = {
  diabetes_claim_info: undefined,
  created_at: undefined,
  updated_at: undefined,
  companykey: undefined,
  kind: undefined,
}

/** An order as lists show it. The record itself is changed: a copy of so wide a row costs as much as reading it. */
export const listed = (order: Row): Row =>
  Object.assign(order, { order_name: order.name, ...orderFlags(order), ...inner })

/** How many rows a page has, and where it begins. */
export function pageOf(
  { contents_size, page }: Row,
  size = 10,
): { limit: number; offset: number; page: number } {
  const limit = Math.min(Math.max(Math.trunc(Number(contents_size)) || size, 1), 1000)
  const current = Math.min(Math.max(Math.trunc(Number(page)) || 1, 1), 1e6)
  return { limit, offset: (current - 1) * limit, page: current }
}

/** The orders of the range of days that is asked for. */
export const inRange = (input: Row): Row => ({
  deleted_at: null,
  orderdate: {
    from: plainDay(input.sdate ?? input.start_date),
    to: plainDay(input.edate ?? input.end_date),
  },
})

export function listOrders({ records, input }: Call): Reply {
  const { limit, offset, page } = pageOf(input)
  const found: Row = {
    ...inRange(input),
    kind: oneOf(input.order_type),
    delivery_status: oneOf(input.delivery_status, Number),
    delivery_method: oneOf(input.delivery_method, Number),
    product_names: within(input.name3),
    bcode: within(input.barcode),
    centername: within(input.center_name),
    manager: within(input.manager),
    phone1: within(String(input.phone1 ?? '').replace(/-/g, '')),
  }
  const search = searchFor(input.search)
  const { total, all } = records.counts('orders', { total: [found, search], all: [inRange(input)] })
  const column = sortColumns[input.sort_key]
  const direction = input.sort_dir === 'desc' ? 'desc' : 'asc'
  const orders = records.list('orders', found, {
    search,
    sort: `${column ? `${column} ${direction}` : 'orderdate desc'}, num desc`,
    limit,
    offset,
  })
  return unwrapped({
    orders: orders.map((order) => Object.assign(listed(order), unread)),
    currentPage: page,
    totalPages: Math.max(1, Math.ceil(total / limit)),
    totalOrders: total,
    status_cnt: [all],
  })
}
