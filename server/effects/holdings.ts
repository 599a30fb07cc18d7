import { refuse, type Records, type Row, type Scope } from '../engine'
import { addHistory, isRented, rentedSentence, setUnitState, unitOf, type DeviceEvent } from './devices'
import { isRentalLine } from './order-kind'
import { moveStock, type StockWarning } from './stock'

/** Goods that orders have taken out of stock: quantities by item, and rented units by barcode. */
interface Holdings {
  items: Map<number, { quantity: number; pieces: number }>
  units: Map<string, Row>
  /** Barcodes of all units in the lines. Staff may have released some of them manually. */
  named: Set<string>
}

/** Entry for the stock log and the histories of units. */
interface LogEntry {
  reason: string
  /** History events of a unit that is rented out, and of one that is returned. */
  out?: DeviceEvent
  back?: DeviceEvent
  notes?: string
  /** Day of the event, by default now. */
  day?: string
}

/** From this `return_status` on, returned goods are back in stock. */
export const GOODS_ARE_BACK = 3

/** The barcodes of a line: those chosen for the order, else the item's own. */
export function barcodesOf({ options, bcode }: Row): string[] {
  const chosen = [options?.bcode ?? []].flat().map((code) => String(code ?? '').trim())
  return chosen.some(Boolean) ? chosen.filter(Boolean) : bcode ? [String(bcode)] : []
}

/** Id of a line's item: in the own stock, the insurer's list or a shop's catalogue. */
export const itemNumber = (line: Row): unknown =>
  line.b_product_id || line.product_id || line.catalog_product_id

/** Returned quantity of each item of an order. */
function returnedBy(records: Records, original_order_id: number): Map<unknown, number> {
  const back = { original_order_id, return_status: { from: GOODS_ARE_BACK }, deleted_at: null }
  const returned = new Map<unknown, number>()
  for (const product of records.list('sale_returns', back).flatMap(({ products }): Row[] => products ?? [])) {
    const count = Math.abs(Number(product.quantity) || 0)
    returned.set(itemNumber(product), (returned.get(itemNumber(product)) ?? 0) + count)
  }
  return returned
}

/**
 * Goods in the lines, without returned ones. A unit counts once: if its own record names one of the orders, or if its
 * line is new since `before`.
 */
function heldBy(records: Records, orders: number[], before?: Holdings): Holdings {
  const held: Holdings = { items: new Map(), units: new Map(), named: new Set() }
  const count = (item: number, quantity: unknown, pieces: unknown) => {
    const entry = held.items.get(item) ?? { quantity: 0, pieces: 0 }
    entry.quantity += Number(quantity) || 0
    entry.pieces += Number(pieces) || 0
    held.items.set(item, entry)
  }
  const isOut = ({ oxy_number, order_id }: Row) =>
    !held.units.has(oxy_number) && (orders.includes(order_id) || (before && !before.named.has(oxy_number)))
  // Cancelled and deleted orders hold nothing. Collected lines have a negative quantity.
  for (const num of orders) {
    const order = records.get('orders', num)
    if (!order || order.deleted_at || order.is_canceled) continue
    const returned = returnedBy(records, order.num)
    for (const line of records.list('order_lines', { order_id: order.num, quantity: { from: 1 } })) {
      const item = itemNumber(line)
      const back = Math.min(line.quantity, returned.get(item) ?? 0)
      if (back) returned.set(item, returned.get(item)! - back)
      if (back === line.quantity) continue
      const devices = isRentalLine(line)
        ? barcodesOf(line).flatMap((code) => unitOf(records, code) ?? [])
        : []
      const out = devices.filter(isOut)
      for (const { oxy_number } of devices) held.named.add(oxy_number)
      for (const { oxy_number } of out) held.units.set(oxy_number, order)
      const inStore = back + devices.length - out.length
      if (line.b_product_id) count(line.b_product_id, line.quantity - inStore, line.piece_quantity)
    }
  }
  return held
}

/**
 * Updates stock and units after changes to orders: call it before the changes, and the returned function afterwards.
 * Refuses a unit that is rented to another customer.
 *
 *     const settle = trackHoldings(scope, order.num)
 *     ...changes of the order and its lines...
 *     return { stockWarnings: settle({ reason: '주문 수정' }) }
 */
export function trackHoldings(scope: Scope, ...orders: number[]) {
  const before = heldBy(scope.records, orders)
  return (entry: LogEntry, ...more: number[]): StockWarning[] => {
    const all = [...orders, ...more]
    const after = heldBy(scope.records, all, before)
    settleUnits(scope, before, after, all, entry)
    return settleItems(scope, before, after, all, entry)
  }
}

/** A corrected name, or a number added later, does not make another customer. */
const isOtherCustomer = (one: Row, other: Row) => one.name !== other.name && one.digits !== other.digits

function settleUnits(scope: Scope, before: Holdings, after: Holdings, orders: number[], entry: LogEntry) {
  const { records } = scope
  const { out = '대여', back = '해제', reason, notes = reason, day } = entry
  const wanted = [...after.units].map(([number, order]) => ({ unit: unitOf(records, number)!, order }))
  const elsewhere = wanted.filter(({ unit }) => isRented(unit) && !orders.includes(unit.order_id))
  if (elsewhere.length) refuse(409, elsewhere.map(({ unit }) => rentedSentence(unit)).join(' '))

  const log = (unit: Row, event: DeviceEvent, order: Row) =>
    addHistory(scope, unit.oxy_number, event, {
      customer: order.name,
      rental: order.rental_id,
      notes,
      day,
    })
  for (const [number, order] of before.units) {
    const unit = unitOf(records, number)
    if (!unit || !orders.includes(unit.order_id) || after.units.has(number)) continue
    setUnitState(records, number, null)
    log(unit, back, order)
  }
  for (const { unit, order } of wanted) {
    setUnitState(records, unit.oxy_number, order)
    const held = before.units.get(unit.oxy_number)
    if (held && !isOtherCustomer(held, order)) continue
    if (held) log(unit, back, held)
    log(unit, out, order)
  }
}

function settleItems(
  scope: Scope,
  before: Holdings,
  after: Holdings,
  orders: number[],
  { reason }: LogEntry,
): StockWarning[] {
  const none = { quantity: 0, pieces: 0 }
  const order = orders.at(-1)!
  const customer = scope.records.get('orders', order)?.name
  return [...new Set([...before.items.keys(), ...after.items.keys()])].flatMap((item) => {
    const had = before.items.get(item) ?? none
    const has = after.items.get(item) ?? none
    const change = had.quantity - has.quantity
    const pieces = had.pieces - has.pieces
    if (!change && !pieces) return []
    return moveStock(scope, item, { change, pieces, reason, customer, order }) ?? []
  })
}
