import { refuse, type Records, type Row, type Scope } from '../engine'
import { addHistory, isRented, rentedSentence, setUnitState, unitOf, type DeviceEvent } from './devices'
import { isOxygenLine } from './order-kind'
import { moveStock, type StockWarning } from './stock'

/** What orders have out of the store: how much of each item, and the rented units by their barcode. */
interface Holdings {
  items: Map<number, { quantity: number; pieces: number }>
  units: Map<string, Row>
  /** All units that the lines name. Staff may have freed some of them by hand. */
  named: Set<string>
}

/** Why stock moves and units change hands. */
interface Occasion {
  reason: string
  /** What a unit's history calls it when the unit goes out, and when it comes back. */
  out?: DeviceEvent
  back?: DeviceEvent
  notes?: string
  /** The day on which it happened, when that is not now. */
  day?: string
}

/** From this step of a sale return on the goods are in the store again. */
export const GOODS_ARE_BACK = 3

/** The barcodes of a line: those chosen for the order, else the item's own. */
export function barcodesOf({ options, bcode }: Row): string[] {
  const chosen = [options?.bcode ?? []].flat().map((code) => String(code ?? '').trim())
  return chosen.some(Boolean) ? chosen.filter(Boolean) : bcode ? [String(bcode)] : []
}

/** The number of what a line is of: of the own stock, of the insurer's list or of a shop's catalogue. */
export const itemNumber = (line: Row): unknown =>
  line.b_product_id || line.product_id || line.catalog_product_id

/** How many of each item of an order its customer has sent back. */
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
 * Orders hold what their lines name, without what has come back. A device is with the order that its own record names,
 * once, however many lines name it; a line takes it out of the store only when it did not name it `before`.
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
  // A cancelled order and one in the trash hold nothing, a collected line has a quantity below zero.
  for (const num of orders) {
    const order = records.get('orders', num)
    if (!order || order.deleted_at || order.is_canceled) continue
    const returned = returnedBy(records, order.num)
    for (const line of records.list('order_lines', { order_id: order.num, quantity: { from: 1 } })) {
      const item = itemNumber(line)
      const back = Math.min(line.quantity, returned.get(item) ?? 0)
      if (back) returned.set(item, returned.get(item)! - back)
      if (back === line.quantity) continue
      const devices = isOxygenLine(line)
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
 * Stock and units follow the orders: note what some orders hold before you change them, and settle afterwards.
 * What they then hold more leaves the store, what they hold less comes back. Refuses a unit that is rented to
 * somebody else.
 *
 *     const settle = trackHoldings(scope, order.num)
 *     ...changes of the order and its lines...
 *     return { stockWarnings: settle({ reason: '주문 수정' }) }
 */
export function trackHoldings(scope: Scope, ...orders: number[]) {
  const before = heldBy(scope.records, orders)
  return (occasion: Occasion, ...more: number[]): StockWarning[] => {
    const all = [...orders, ...more]
    const after = heldBy(scope.records, all, before)
    settleUnits(scope, before, after, all, occasion)
    return settleItems(scope, before, after, all, occasion)
  }
}

/** The order was entered for the wrong person. Who only changes his name, or only gets a number, is no other. */
const isOtherCustomer = (one: Row, other: Row) => one.name !== other.name && one.digits !== other.digits

function settleUnits(scope: Scope, before: Holdings, after: Holdings, orders: number[], occasion: Occasion) {
  const { records } = scope
  const { out = '대여', back = '해제', reason, notes = reason, day } = occasion
  const wanted = [...after.units].map(([number, order]) => ({ unit: unitOf(records, number)!, order }))
  const elsewhere = wanted.filter(({ unit }) => isRented(unit) && !orders.includes(unit.order_id))
  if (elsewhere.length) refuse(409, elsewhere.map(({ unit }) => rentedSentence(unit)).join(' '))

  const tell = (unit: Row, event: DeviceEvent, order: Row) =>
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
    tell(unit, back, order)
  }
  for (const { unit, order } of wanted) {
    setUnitState(records, unit.oxy_number, order)
    const held = before.units.get(unit.oxy_number)
    if (held && !isOtherCustomer(held, order)) continue
    if (held) tell(unit, back, held)
    tell(unit, out, order)
  }
}

function settleItems(
  scope: Scope,
  before: Holdings,
  after: Holdings,
  orders: number[],
  { reason }: Occasion,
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
