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

/** The values of a filter. Screens join several with commas. */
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

/** Searches all texts that lists show. Numbers are stored without hyphens, but people type them. */
export function searchFor(word: unknown): { text: string; in: string[] } {
  const text = String(word ?? '').trim()
  return { text: /^[\d\s-]+$/.test(text) ? text.replace(/[\s-]/g, '') : text, in: ['searched'] }
}

/** Needed only to search and sort. */
const searchOnly = {
  searched: undefined,
  digits: undefined,
  line_kinds: undefined,
  period_start: undefined,
  period_end: undefined,
}

/** Not used by the order list. `diabetes_claim_info` alone is as long as all other fields. */
const unused = {
  diabetes_claim_info: undefined,
  created_at: undefined,
  updated_at: undefined,
  companykey: undefined,
  kind: undefined,
}

/** Changes the record itself: copying such a wide row takes as long as reading it. */
export const listed = (order: Row): Row =>
  Object.assign(order, { order_name: order.name, ...orderFlags(order), ...searchOnly })

/** The size of a page and its first row. */
export function pageOf(
  { contents_size, page }: Row,
  size = 10,
): { limit: number; offset: number; page: number } {
  const limit = Math.min(Math.max(Math.trunc(Number(contents_size)) || size, 1), 1000)
  const current = Math.min(Math.max(Math.trunc(Number(page)) || 1, 1), 1e6)
  return { limit, offset: (current - 1) * limit, page: current }
}

/** Filter for the requested days. */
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
    orders: orders.map((order) => Object.assign(listed(order), unused)),
    currentPage: page,
    totalPages: Math.max(1, Math.ceil(total / limit)),
    totalOrders: total,
    status_cnt: [all],
  })
}
