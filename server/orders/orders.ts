/*
 * Answers the HTTP routes for placing, changing, cancelling and reading orders, and for their
 * trash. The handlers split the input, leave the work to the order module and shape the reply,
 * passing its stock warnings on. Returns and repairs share the number range and the trash with
 * orders. Deleting, restoring and erasing therefore offer the number to the request functions
 * first and turn to the order functions when these answer false.
 */
import { timeText, unwrapped, writableFields, type Call, type Reply, type Route, type Row } from '../engine'
import { orderFlags, orderKind } from '../effects'
import { readLines } from './lines'
import { inRange, listed, listOrders } from './list'
import * as orders from './order'
import { eraseRequest, setTrashed, trashedRequests } from './returns-and-repairs'

function place(call: Call): Reply {
  const { products, ...fields } = writableFields(call, 'orders')
  // After a lost response, the app repeats the request with the same key.
  const existing =
    fields.order_key && call.records.first('orders', { order_key: fields.order_key, deleted_at: null })
  // A repeat places nothing and gets the number of the first order, without stock warnings.
  // Trashed orders do not match, so a key can be used again after its order was deleted. Without a
  // key the lookup is skipped and a new order is placed.
  if (existing) return unwrapped({ orderId: existing.num, existing: true })
  const { order, stockWarnings } = orders.placeOrder(call, fields, products)
  return unwrapped({ orderId: order.num, stockWarnings })
}

function change(call: Call): Reply {
  const { products, ...fields } = writableFields(call, 'orders')
  const stockWarnings = orders.changeOrder(call, call.input.id, fields, products)
  return unwrapped({ orderId: Number(call.input.id), stockWarnings })
}

function detail(call: Call): Reply {
  const order = orders.findOrder(call, call.input.id)
  return unwrapped({ order: listed(order), products: readLines(call.records, { order_id: order.num }) })
}

/** Orders of a bulk operation with their lines, always in two queries. */
function batch({ records, input }: Call): Row {
  // Ids after the first 100 are dropped without an error, and a missing list counts as empty.
  const num: unknown[] = (input.order_ids ?? []).slice(0, 100)
  const lines = readLines(records, { order_id: num })
  // The lines above were read by order number alone. Those of trashed orders disappear here,
  // because their order is not listed.
  const data = records.list('orders', { num, deleted_at: null }).map((order) => ({
    orderId: order.num,
    order: { ...listed(order), memo: order.comment ?? '' },
    products: lines.filter((line) => line.order_id === order.num),
  }))
  return { data }
}

const kindNames = { oxygen: '산소', diabetes: '당뇨', assistance: '보장구', rental: '대여', normal: '구입' }

function trash(call: Call): Row {
  const orders = call.records
    .list('orders', { deleted_at: { not: null } }, { sort: 'deleted_at desc' })
    .map((order) => ({
      num: order.num,
      order_name: order.name,
      orderdate: order.orderdate,
      deleted_at: order.deleted_at,
      order_type: kindNames[orderKind(order)],
      product_names: String(order.product_names ?? '').replaceAll(',', ', '),
    }))
  // Orders and requests are merged newest first. The times are compared as text, so deleted_at
  // must be a string in both sources, in a format that sorts by time.
  const data = [...orders, ...trashedRequests(call)].sort((one, other) =>
    other.deleted_at.localeCompare(one.deleted_at),
  )
  return { data, trashCount: data.length }
}

function cancel(call: Call): Row {
  const { order_id, cancel_date, cancel_reason, cancel_manager } = call.input
  orders.cancelOrder(call, order_id, { day: cancel_date, reason: cancel_reason, manager: cancel_manager })
  return { message: '주문서가 취소되었습니다.' }
}

export const orderCoreRoutes: Route[] = [
  { on: 'GET /orders', run: listOrders },
  {
    on: 'GET /orderStatusCounts',
    run: ({ records, input }) => ({ status_cnt: [records.count('orders', inRange(input))] }),
  },
  { on: 'POST /order', required: ['name', 'products[]'], run: place },
  { on: 'PUT /order/:id', required: ['products[]?'], run: change },
  {
    on: 'DELETE /order/:id',
    run: (call) => {
      if (!setTrashed(call, call.input.id, timeText())) orders.trashOrder(call, call.input.id)
    },
  },
  { on: 'GET /orderTrash', run: trash },
  {
    on: 'PUT /orderRestore/:id',
    // A null time takes a request out of the trash. That path answers with an empty warning list,
    // so the reply has the same shape for requests and orders.
    run: (call) => {
      const isRequest = setTrashed(call, call.input.id, null)
      return { data: { stockWarnings: isRequest ? [] : orders.restoreOrder(call, call.input.id) } }
    },
  },
  {
    on: 'DELETE /orderPermanent/:id',
    run: (call) => {
      if (!eraseRequest(call, call.input.id)) orders.eraseOrder(call, call.input.id)
    },
  },
  { on: 'GET /orderDetail/:id', run: detail },
  { on: 'POST /orderDetailsBatch', required: ['orderIds[]'], run: batch },
  {
    on: 'GET /orderType/:id',
    run: (call) => ({ ...orderFlags(orders.findOrder(call, call.input.id)) }),
  },
  { on: 'PUT /order/:id/payment', update: 'orders', only: ['payment'] },
  {
    on: 'POST /updateClaimDisplayStatus',
    // The lookup comes first so that the change uses the number of the stored order and not the
    // raw input.
    run: (call) => {
      const { num } = orders.findOrder(call, call.input.order_id)
      call.records.change('orders', num, { claim_display_status: call.input.status })
    },
  },
  { on: 'POST /cancelOrder', run: cancel },
  {
    on: 'POST /revokeCancelOrder',
    run: (call) => ({
      data: { stockWarnings: orders.revokeCancellation(call, call.input.order_id) },
      message: '주문서 취소가 철회되었습니다.',
    }),
  },
]
