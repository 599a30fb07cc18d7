/*
 * Registers, lists, advances and cancels returns and repairs of order lines, and moves them to and
 * from the trash. Both kinds run through the same functions, which take table, columns and
 * blocking rule from a Kind constant. A new request is first completed from the order's lines and
 * then compared with existing requests, so that both sides carry the same product fields. Later
 * changes of status, trash or existence go through changeRequest, which settles the stock around
 * them; erasing from the trash does not.
 */
import { dayText, plainDay, refuse, type Call, type Route, type Row } from '../engine'
import { itemNumber, trackHoldings } from '../effects'
import { withStock } from './lines'
import { findOrder } from './order'
import { lineName } from './summary'

/** Returns and repairs are both requests for some lines of an order, which go through several steps. */
interface Kind {
  /**
   * The table and column names are put directly into the SQL text of find, so they have to come
   * from the constants below and never from input.
   */
  table: 'sale_returns' | 'after_service_orders'
  key: string
  order: string
  day: string
  status: string
  /** Name in the trash. */
  name: string
  /** Whether a request prevents another one for the same product. */
  blocks: (request: Row) => boolean
}

const returns: Kind = {
  table: 'sale_returns',
  key: 'return_id',
  order: 'original_order_id',
  day: 'return_date',
  status: 'return_status',
  name: '반품',
  // A return blocks its products in every step. It stops doing so when it is trashed or cancelled,
  // because alreadyRequested reads no trashed rows.
  blocks: () => true,
}

const repairs: Kind = {
  table: 'after_service_orders',
  key: 'as_id',
  order: 'order_id',
  day: 'as_date',
  status: 'as_status',
  name: 'A/S',
  // A repaired device may break again.
  blocks: ({ as_status }) => as_status < 4,
}

/** Requests of a period, newest first, with fields of their order. */
function find({ records, input }: Call, kind: Kind, isTrashed = false): Row[] {
  // A missing start or end leaves that side of the period open, since days are compared as text.
  // Requests outside the trash are also hidden while their order is trashed; the trash itself
  // lists them whatever the state of the order.
  const from = plainDay(input.start_date) ?? '0000'
  const to = plainDay(input.end_date) ?? '9999'
  const rows = records.query(
    `select request.*, orders.name as original_order_name, orders.orderdate as original_order_date,
       orders.phone1, orders.phone2, orders.manager, orders.comment as comment_memo
     from ${kind.table} request left join orders on orders.num = request.${kind.order}
     where request.${kind.day} between ? and ?
       and request.deleted_at is ${isTrashed ? 'not null' : 'null and orders.deleted_at is null'}
     order by request.${kind.day} desc, request.${kind.key} desc`,
    [from, to],
  )
  // The products of all requests go through withStock in one call and are then handed back by
  // count. With 2 and 1 products, the first request takes two entries from the front and the
  // second takes the remaining one. This needs withStock to keep order and length.
  const lines = rows.flatMap((row): Row[] => row.products ?? [])
  const known = withStock(records, lines)
  return rows.map((row) => {
    const products = known.splice(0, row.products?.length ?? 0)
    return {
      ...row,
      products: products.map((product) => ({ ...product, product_name: lineName(product) })),
      product_names: products.map(lineName).join(', '),
      total_quantity: products.reduce((sum, { quantity }) => sum + quantity, 0),
    }
  })
}

function list(call: Call, kind: Kind, search: unknown): Row {
  // The search runs here and not in SQL because product_names is put together in find. It respects
  // case, and as the fields are joined with spaces, a word may match across two neighbouring ones.
  const word = String(search ?? '').trim()
  const data = find(call, kind)
  const texts = ({ original_order_name, phone1, phone2, product_names }: Row) =>
    [original_order_name, phone1, phone2, product_names].join(' ')
  return { data: word ? data.filter((row) => texts(row).includes(word)) : data }
}

/**
 * Numbers may come as text or number, so both are compared as text. An empty number never matches;
 * otherwise two lines without one would look equal.
 */
const isNumber = (line: Row, number: unknown) => !!number && String(itemNumber(line)) === String(number)

/** Items of a set have neither number nor code. */
export function isSameItem(one: Row, other: Row): boolean {
  // As soon as one side has a number, numbers alone decide, so a numbered item never equals one
  // without a number.
  if (itemNumber(one) || itemNumber(other)) return isNumber(one, itemNumber(other))
  // A code decides if there is one; otherwise set, item and name must agree together. Item 2 and
  // item 3 of the same set stay different products even under the same name.
  const names = ({ code, product_set_id, set_item_id, ...line }: Row) =>
    code || [product_set_id, set_item_id, lineName(line)].join()
  return names(one) === names(other)
}

/** Fields that come from the order line, whatever the form sends. */
const ITEM_FACTS =
  'b_product_id product_id catalog_product_id icode name name0 name1 name2 name3 name4 company target'.split(
    ' ',
  )

/** Adds the fields of the order lines to the requested products. */
function linesOf({ records }: Call, order: Row, wanted: Row[]): Row[] {
  const lines = records.list('order_lines', { order_id: order.num })
  return wanted.map(({ id, ...product }) => {
    // The form may send the number under three names, and the first that is present counts. If it
    // matches no line, the code is tried next.
    const number = id ?? product.catalogNum ?? product.b_product_id
    const line =
      lines.find((line) => isNumber(line, number)) ??
      lines.find((line) => product.code && line.code === product.code)
    // A product that matches no line is kept as the form sent it, without its id.
    if (!line) return product
    const facts = Object.fromEntries(ITEM_FACTS.map((fact) => [fact, line[fact]]))
    // A price from the form wins unless it is empty or 0: with 0 in the form and 5000 on the line,
    // 5000 is stored.
    const prices = {
      buyprice: product.buyprice || line.buyprice,
      rentprice: product.rentprice || line.rentprice,
    }
    return { ...product, ...facts, ...prices }
  })
}

/** Names of the products for which a request exists. */
function alreadyRequested({ records }: Call, kind: Kind, order: Row, wanted: Row[]): string[] {
  // The wanted products should have passed through linesOf before, as in check and register.
  // Otherwise they may lack the number or code by which isSameItem finds them.
  const asked = records
    .list(kind.table, { [kind.order]: order.num, deleted_at: null })
    .filter(kind.blocks)
    .flatMap((request): Row[] => request.products ?? [])
  const isAsked = (product: Row) => asked.some((other) => isSameItem(product, other))
  return wanted.filter(isAsked).map(lineName)
}

/**
 * Builds a handler that answers in advance whether register would refuse the products as already
 * requested. The flag is the name of the field in the reply.
 */
function check(kind: Kind, flag: string) {
  return (call: Call): Row => {
    const order = findOrder(call, call.input.order_id)
    const existingProducts = alreadyRequested(
      call,
      kind,
      order,
      linesOf(call, order, call.input.products ?? []),
    )
    return { [flag]: existingProducts.length > 0, existingProducts }
  }
}

/**
 * Refuses the whole request if a single product is already requested. Products and order number
 * are set after the other fields, so these cannot replace them. No stock is settled here.
 */
function register(call: Call, kind: Kind, order: Row, wanted: Row[], fields: Row): void {
  if (!wanted.length) refuse(400, '품목을 선택해주세요.')
  const products = linesOf(call, order, wanted)
  const asked = alreadyRequested(call, kind, order, products)
  if (asked.length) refuse(409, `이미 접수된 품목입니다: ${asked.join(', ')}`)
  call.records.add(kind.table, { ...fields, products, [kind.order]: order.num })
}

/**
 * The sign of the sent quantity does not matter: 3 and -3 are both stored as -3, and a missing or
 * zero quantity as -1. A missing day becomes today.
 */
function registerReturn(call: Call): Row {
  const { original_order_id, return_date, return_type, return_request_note, return_products } = call.input
  const order = call.records.get('orders', original_order_id)
  if (!order || order.deleted_at) refuse(404, '원본 주문서를 찾을 수 없습니다.')
  // Returned quantities are stored as negative numbers.
  const products = (return_products as Row[]).map((product) => ({
    ...product,
    quantity: -Math.abs(Number(product.quantity) || 1),
  }))
  register(call, returns, order, products, {
    return_date: plainDay(return_date) ?? dayText(),
    return_type: Number(return_type) || 0,
    return_request_note,
    order_info: call.input.order_info,
  })
  return { message: '반품이 접수되었습니다.' }
}

function registerRepair(call: Call): Row {
  const { order_id, as_start_date, as_request_note, products } = call.input
  // Quantities stay as sent, unlike those of a return. A missing product list becomes an empty
  // one, which register refuses.
  register(call, repairs, findOrder(call, order_id), products ?? [], {
    as_date: plainDay(as_start_date) ?? dayText(),
    as_request_note,
  })
  return { message: 'A/S가 접수되었습니다.' }
}

/** Changes or deletes a request. The stock follows if goods were returned. */
function changeRequest(call: Call, kind: Kind, number: unknown, change: (request: Row) => void): void {
  const request = call.records.get(kind.table, number)
  if (!request) refuse(404, '접수 내역을 찾을 수 없습니다.')
  // The holdings are tracked before the change and settled after it, so change must finish its
  // work synchronously. A promise would still be open when settle runs.
  const settle = trackHoldings(call, request[kind.order])
  change(request)
  settle({ reason: '반품', out: '재개', back: '회수' })
}

/** Orders, returns and repairs have common numbers and a common trash. The next functions return false for an order. */
const kindOf = ({ records }: Call, num: unknown) =>
  [returns, repairs].find(({ table }) => records.get(table, num))

/**
 * A time trashes the request and null restores it. Both go through changeRequest, so the stock is
 * settled either way.
 */
export function setTrashed(call: Call, num: unknown, deleted_at: string | null): boolean {
  const kind = kindOf(call, num)
  if (kind) changeRequest(call, kind, num, () => void call.records.change(kind.table, num, { deleted_at }))
  return !!kind
}

/**
 * Removes the row only if it is already in the trash, and answers true only if one was removed.
 * The stock was settled when the request was trashed.
 */
export function eraseRequest(call: Call, num: unknown): boolean {
  const kind = kindOf(call, num)
  return !!kind && call.records.remove(kind.table, { [kind.key]: num, deleted_at: { not: null } }) > 0
}

/**
 * The fields match those of trashed orders, so that the trash route can merge both lists. The
 * orderdate is the day of the request, not that of the order.
 */
export const trashedRequests = (call: Call): Row[] =>
  [returns, repairs].flatMap((kind) =>
    find(call, kind, true).map((request) => ({
      num: request[kind.key],
      order_name: request.original_order_name,
      orderdate: request[kind.day],
      deleted_at: request.deleted_at,
      order_type: kind.name,
      product_names: request.product_names,
    })),
  )

/**
 * The number parameter is the name of the input field that holds the request number. A status sent
 * as '3' becomes 3, while a missing one becomes NaN, which is not in the list and is refused. For
 * repairs, step 4 also ends the block on a new request for the same product.
 */
const setStep = (kind: Kind, number: string, message: string) => (call: Call) => {
  const step = Number(call.input[kind.status])
  if (![0, 1, 2, 3, 4].includes(step)) refuse(400, '상태를 선택해주세요.')
  changeRequest(call, kind, call.input[number], (request) => {
    call.records.change(kind.table, request[kind.key], { [kind.status]: step })
  })
  return { message }
}

/**
 * Deletes the row at once, without passing through the trash, so it cannot be restored. The
 * removal runs inside changeRequest, so the stock is settled after it.
 */
const cancel = (kind: Kind, number: string, message: string) => (call: Call) => {
  changeRequest(call, kind, call.input[number], (request) => {
    call.records.remove(kind.table, { [kind.key]: request[kind.key] })
  })
  return { message }
}

export const returnAndRepairRoutes: Route[] = [
  { on: 'GET /getReturnOrders', run: (call) => list(call, returns, call.input.return_search) },
  {
    on: 'POST /checkReturnStatus',
    required: ['order_id', 'products[]'],
    run: check(returns, 'hasExistingReturn'),
  },
  {
    on: 'POST /registerReturnOrders',
    required: ['original_order_id', 'return_products[]'],
    run: registerReturn,
  },
  {
    on: 'POST /changeReturnOrderStatus',
    run: setStep(returns, 'return_order_id', '반품 상태가 변경되었습니다.'),
  },
  {
    on: 'DELETE /cancelReturnOrder/:returnOrderId',
    run: cancel(returns, 'return_order_id', '반품이 취소되었습니다.'),
  },
  { on: 'GET /getAsOrders', run: (call) => list(call, repairs, call.input.as_search) },
  { on: 'POST /checkAsStatus', required: ['order_id', 'products[]'], run: check(repairs, 'hasExistingAs') },
  { on: 'POST /registerAsOrders', required: ['order_id', 'products[]'], run: registerRepair },
  { on: 'PUT /updateAsStatus', run: setStep(repairs, 'as_order_id', 'A/S 상태가 변경되었습니다.') },
  { on: 'DELETE /cancelAsOrder/:asOrderId', run: cancel(repairs, 'as_order_id', 'A/S가 취소되었습니다.') },
]
