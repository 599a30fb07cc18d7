import {
  bare,
  plainDay,
  refuse,
  timeText,
  written,
  type Call,
  type Reply,
  type Route,
  type Row,
} from '../engine'
import { orderFlags, orderKind } from '../effects'

/** An order with its lines, under the names that lists use. */
export function withLines({ records }: Call, order: Row): { order: Row; products: Row[] } {
  const products = records.list('order_lines', { order_id: order.num })
  return { order: { ...order, order_name: order.name, ...orderFlags(order, products) }, products }
}

function findOrder(call: Call, num: unknown = call.input.id ?? call.input.order_id): Row {
  return call.records.get('orders', num) ?? refuse(404, '주문을 찾을 수 없습니다.')
}

function list(call: Call): Reply {
  const { records, input } = call
  const size = Math.max(Number(input.contents_size) || 10, 1)
  const page = Math.max(Number(input.page) || 1, 1)
  const day = (...values: unknown[]) => values.map(plainDay).find(Boolean) ?? undefined
  const where = {
    deleted_at: null,
    orderdate: { from: day(input.sdate, input.start_date), to: day(input.edate, input.end_date) },
  }
  const search = { text: input.search, in: ['name', 'number', 'phone1'] }
  const total = records.count('orders', where, search)
  const rows = records.list('orders', where, {
    search,
    sort: 'orderdate desc, num desc',
    limit: size,
    offset: (page - 1) * size,
  })
  return bare({
    orders: rows.map((row) => withLines(call, row).order),
    currentPage: page,
    totalPages: Math.max(1, Math.ceil(total / size)),
    totalOrders: total,
    status_cnt: [records.count('orders', { deleted_at: null })],
  })
}

function saveLines({ records }: Call, order: Row, products: Row[] | undefined): void {
  if (!products) return
  records.remove('order_lines', { order_id: order.num })
  for (const { id, ...line } of products) {
    const own = Number(line.b_product_id ?? id) >= 1_000_000 ? Number(line.b_product_id ?? id) : null
    records.add('order_lines', {
      ...line,
      order_id: order.num,
      b_product_id: own,
      product_id: own ? null : id,
    })
  }
}

function create(call: Call): Reply {
  const { products, ...fields } = written(call, 'orders')
  const order = call.records.add('orders', fields)
  saveLines(call, order, products)
  return bare({ orderId: order.num, stockWarnings: [] })
}

function change(call: Call): Reply {
  const { products, orderdate, ...fields } = written(call, 'orders')
  const order = call.records.change(
    'orders',
    findOrder(call).num,
    orderdate ? { ...fields, orderdate } : fields,
  )!
  saveLines(call, order, products)
  return bare({ orderId: order.num, stockWarnings: [] })
}

const kinds = { oxygen: '산소', diabetes: '당뇨', assistance: '보장구', rental: '대여', normal: '구입' }

function trash(call: Call): Row {
  const data = call.records
    .list('orders', { deleted_at: { not: null } }, { sort: 'deleted_at desc' })
    .map((row) => {
      const { order, products } = withLines(call, row)
      return {
        num: order.num,
        order_name: order.name,
        orderdate: order.orderdate,
        deleted_at: order.deleted_at,
        order_type: kinds[orderKind(order, products)],
        product_names: products.map((line) => line.name3 ?? line.name2 ?? line.catalogName).join(', '),
      }
    })
  return { data, trashCount: data.length }
}

function erase(call: Call): void {
  const { num } = findOrder(call)
  for (const table of ['order_lines', 'order_payments', 'order_memos', 'order_feedbacks']) {
    call.records.remove(table, { order_id: num })
  }
  call.files.removeAll('order', num)
  call.records.remove('orders', { num })
}

function batch(call: Call): Row {
  const ids: unknown[] = (call.input.order_ids ?? []).slice(0, 100)
  return {
    data: ids.flatMap((id) => {
      const order = call.records.get('orders', id)
      return order ? [{ orderId: order.num, ...withLines(call, order) }] : []
    }),
  }
}

const set = (values: Row) => (call: Call) => void call.records.change('orders', findOrder(call).num, values)

export const orderCoreRoutes: Route[] = [
  { on: 'GET /orders', run: list },
  {
    on: 'GET /orderStatusCounts',
    run: ({ records }) => ({ status_cnt: [records.count('orders', { deleted_at: null })] }),
  },
  { on: 'POST /order', run: create },
  { on: 'PUT /order/:id', run: change },
  { on: 'DELETE /order/:id', run: (call) => set({ deleted_at: timeText() })(call) },
  { on: 'GET /orderTrash', run: trash },
  { on: 'PUT /orderRestore/:id', run: set({ deleted_at: null }) },
  { on: 'DELETE /orderPermanent/:id', run: erase },
  { on: 'GET /orderDetail/:id', run: (call) => bare(withLines(call, findOrder(call))) },
  { on: 'POST /orderDetailsBatch', run: batch },
  {
    on: 'GET /orderType/:id',
    run: (call) => {
      const { order, products } = withLines(call, findOrder(call))
      return { ...orderFlags(order, products) }
    },
  },
  { on: 'PUT /order/:id/payment', update: 'orders', only: ['payment'] },
  { on: 'PUT /order/:id/convertToOxygen', run: set({ rental_type: 'o' }) },
  { on: 'PUT /order/:id/convertToRental', run: set({ rental_type: '' }) },
  {
    on: 'POST /updateClaimDisplayStatus',
    run: (call) => set({ claim_display_status: call.input.status })(call),
  },
  { on: 'POST /separateClaim', pending: { data: { narrowedClaimCount: 0, keptPendingCombinedCount: 0 } } },
  { on: 'POST /mergeOrders', pending: { data: { removedDuplicateClaimCount: 0, keptOverlapClaimCount: 0 } } },
  { on: 'POST /cancelOrder', pending: {} },
  { on: 'POST /revokeCancelOrder', pending: { data: { stockWarnings: [] } } },
]
