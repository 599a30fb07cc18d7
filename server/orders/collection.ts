/*
 * Registers the return of an order's goods, as a whole or line by line, and undoes it. A collected
 * line keeps its amount as a negative quantity, together with the number of the collection that
 * took it, and undoing looks for exactly that number. Both directions change lines between
 * trackHoldings and settle, then leave an entry in the rental history. Cancelled orders are
 * refused in both directions, and a partial collection can't be undone while the whole order
 * counts as collected.
 */
import { dayText, plainDay, refuse, timeText, type Route, type Row, type Scope } from '../engine'
import { barcodesOf, isRentalLine, trackHoldings, unitOf } from '../effects'
import { summarize } from './lines'
import { findOrder } from './order'
import { lineName } from './summary'

/** Adds an entry to the history that the rental detail shows. */
export function addRentalHistory(
  { records }: Scope,
  order: Row,
  type: string,
  memo: string,
  day?: string,
): void {
  records.add('rental_history', {
    order_id: order.num,
    rental_id: order.rental_id,
    type,
    memo,
    date: day ?? timeText(),
  })
}

/**
 * The kind can stand in either name field. Only an exact match counts, and other goods get an
 * empty kind.
 */
const kindOf = (line: Row) => [line.name2, line.name].find((name) => /^(가정용|휴대용)$/.test(name)) ?? ''

/** Every unit that comes back needs an inspection. `collection` is null for a replaced one. */
export function addInspections(
  { records }: Scope,
  order: Row,
  numbers: string[],
  day: string,
  collection: number | null,
): void {
  for (const number of numbers) {
    const unit = unitOf(records, number)
    // Barcodes without a registered unit are skipped, so such goods cause no inspection.
    if (!unit) continue
    records.add('retrieval_inspections', {
      product_name: unit.oxy_name,
      product_barcode: number,
      return_date: day,
      inspection_date: null,
      order_id: order.num,
      collection,
    })
  }
}

interface Collection {
  returnDate?: unknown
  returnReason?: unknown
  returnManager?: unknown
}

/**
 * Collects lines of an order. If nothing rented is left, the whole order is collected. Otherwise each line gets an
 * entry that can be undone separately.
 */
export function collect(scope: Scope, order: Row, lines: Row[], about: Collection): void {
  const { records } = scope
  // All three refusals come before the first write, so a refused request leaves the order as it
  // was.
  if (order.is_canceled) refuse(409, '취소된 주문서는 회수할 수 없습니다.')
  if (order.return_date) refuse(409, '이미 회수된 주문서입니다.')
  if (!lines.length) refuse(400, '회수할 물품을 선택해주세요.')
  // Without a usable return date, today counts.
  const day = plainDay(about.returnDate) ?? dayText()
  const facts = {
    return_date: day,
    return_reason: String(about.returnReason ?? ''),
    return_manager: String(about.returnManager ?? ''),
  }
  // Lines collected earlier have a negative quantity, so the lower bound of 1 already leaves them
  // out.
  const taken = lines.map((line) => line.id)
  const staying = records
    .list('order_lines', { order_id: order.num, quantity: { from: 1 } })
    .filter((line) => !taken.includes(line.id))
  // If a rented line is among the chosen ones, only rented lines can keep the order open. An order
  // with one device and sold strips is therefore whole once the device is back, but collecting
  // just the strips is partial.
  const isWhole = !(lines.some(isRentalLine) ? staying.filter(isRentalLine) : staying).length

  // Opened before the first line changes and settled after the last. New changes to lines belong
  // between the two calls.
  const settle = trackHoldings(scope, order.num)
  for (const line of lines) {
    const entry = isWhole
      ? undefined
      : records.add('partial_collections', {
          order_id: order.num,
          product_kind: kindOf(line),
          product_name: lineName(line),
          oxy_number: barcodesOf(line)[0] ?? '',
          ...facts,
        })
    // 0 stands for the whole collection. Lines from earlier partial ones keep their own numbers,
    // so undoing the whole doesn't touch them.
    const collection = entry?.num ?? 0
    // Flipping the sign keeps the amount for the undo: 3 becomes -3 and later 3 again.
    records.change('order_lines', line.id, { quantity: -line.quantity, collection })
    if (isRentalLine(line)) addInspections(scope, order, barcodesOf(line), day, collection)
  }
  if (isWhole) records.change('orders', order.num, { ...facts, delivery_status: 4, rental_status: 2 })
  summarize(records, order.num)
  settle({ reason: '회수', back: '회수', notes: facts.return_reason, day })
  // The history names the goods only if something rented or unchosen stays behind.
  const names = isWhole ? '' : ` (부분 회수: ${lines.map(lineName).join(', ')})`
  addRentalHistory(scope, order, '회수', `${facts.return_reason}${names}`, day)
}

function undoCollection(scope: Scope, order: Row, collection: number, type: string): void {
  const { records } = scope
  // A cancelled order must not hold devices again.
  if (order.is_canceled) refuse(409, '취소된 주문서입니다. 주문서 취소를 먼저 철회해주세요.')
  const settle = trackHoldings(scope, order.num)
  const lines = records.list('order_lines', { order_id: order.num }).filter((line) => line.quantity < 0)
  // A negative line without a collection number is treated as part of the whole collection.
  for (const line of lines.filter((line) => (line.collection ?? 0) === collection)) {
    records.change('order_lines', line.id, { quantity: -line.quantity, collection: null })
  }
  // Completed inspections stay.
  records.remove('retrieval_inspections', { order_id: order.num, collection, inspection_date: null })
  summarize(records, order.num)
  settle({ reason: '회수 취소', out: '재개' })
  addRentalHistory(scope, order, type, '')
}

function undoWhole(scope: Scope, num: unknown): void {
  const { records } = scope
  const order = findOrder(scope, num)
  if (!order.return_date) refuse(400, '회수등록된 주문서가 아닙니다.')
  const open = { return_date: null, return_reason: null, return_manager: null }
  // The order returns to delivery status 2, whatever it had before the collection.
  records.change('orders', order.num, { ...open, delivery_status: 2, rental_status: 0 })
  undoCollection(scope, order, 0, '회수취소')
}

function undoPartial(scope: Scope, num: unknown): void {
  const { records } = scope
  const entry = records.get('partial_collections', num)
  if (!entry) refuse(404, '부분 회수 기록을 찾을 수 없습니다.')
  const order = findOrder(scope, entry.order_id)
  // While the order counts as collected, reopening one line would contradict it, so the whole has
  // to be undone first.
  if (order.return_date) refuse(409, '주문서 전체 회수를 먼저 취소하세요.')
  undoCollection(scope, order, entry.num, '부분회수취소')
  // Removed last, because the entry's number is what finds the lines and inspections to restore.
  records.remove('partial_collections', { num: entry.num })
}

/** Finds the order lines of the products in the form. Of two equal ones, the quantity decides. */
function chosenLines({ records }: Scope, order: Row, products: Row[]): Row[] {
  const open = records.list('order_lines', { order_id: order.num, quantity: { from: 1 } })
  // Products that match no open line are dropped. If none matches, collect receives an empty list
  // and refuses it.
  return products.flatMap(({ b_product_id, product_id, return_quantity }) => {
    const isNamed = (line: Row) =>
      (line.b_product_id ?? null) === (b_product_id ?? null) &&
      (line.product_id ?? null) === (product_id ?? null)
    const named = open.filter(isNamed)
    // With equal lines of 1 and 3, a return quantity of 3 picks the second. Without an exact match
    // the first is taken, and collect takes a line with its full quantity.
    const line = named.find(({ quantity }) => quantity === Number(return_quantity)) ?? named[0]
    // Taking the line out of the open ones keeps two equal products in the form from choosing the
    // same line twice.
    return line ? open.splice(open.indexOf(line), 1) : []
  })
}

/**
 * Works for orders and partial collections alike, as both use the same three column names.
 */
const shown = ({ return_date, return_reason, return_manager }: Row) => ({
  returnDate: return_date,
  returnReason: return_reason ?? '',
  returnManager: return_manager ?? '',
})

/** The collected goods of an order, in the fields of the order and rental screens. */
export function collectionOf({ records }: Pick<Scope, 'records'>, order: Row): Row {
  const entries = records.list('partial_collections', { order_id: order.num })
  return {
    isReturned: Boolean(order.return_date),
    returnInfo: order.return_date ? shown(order) : null,
    partialReturns: entries.map((entry) => ({
      num: entry.num,
      productKind: entry.product_kind,
      productName: entry.product_name,
      oxyNumber: entry.oxy_number,
      ...shown(entry),
    })),
  }
}

export const collectionRoutes: Route[] = [
  {
    on: 'GET /checkReturnStatus/:orderId',
    run: (call) => collectionOf(call, findOrder(call, call.input.order_id)),
  },
  {
    on: 'POST /registerReturn',
    required: ['orderId', 'products[]'],
    // The lines are found through the snake case input, while the return details are read in camel
    // case from the request as sent.
    run: (call) => {
      const order = findOrder(call, call.input.order_id)
      collect(call, order, chosenLines(call, order, call.input.products ?? []), call.sent)
      return { message: '회수등록이 완료되었습니다.' }
    },
  },
  {
    on: 'POST /cancelReturnRental',
    run: (call) => {
      undoWhole(call, call.input.order_id)
      return { message: '회수등록이 취소되었습니다.' }
    },
  },
  {
    on: 'POST /cancelPartialReturn',
    run: (call) => {
      undoPartial(call, call.input.return_num)
      return { message: '부분 회수가 취소되었습니다.' }
    },
  },
]
