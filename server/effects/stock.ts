import type { Row, Scope } from '../engine'

/** An order took more than the stock. The order is stored anyway. Quantities are in pieces. */
export interface StockWarning {
  productId: number
  productName: string
  before: number
  requested: number
  after: number
}

/** Fields of the stock log. */
interface StockReason {
  reason: string
  customer?: string
  /** The order that the change belongs to. */
  order?: number
}

const number = (value: unknown) => Number(value) || 0

/** All quantity changes go through here, so that the stock log has them, in pieces. */
export function changeItem(
  { records, user }: Scope,
  item: unknown,
  fields: Row,
  { reason, customer = '', order }: StockReason,
  isMove = false,
): { before: Row; after: Row } | undefined {
  const before = records.get('stock_items', item)
  const after = before && records.change('stock_items', before.num, fields)
  if (!before || !after) return undefined
  const change = number(after.all_quantity) - number(before.all_quantity)
  if (change) {
    records.add('stock_logs', {
      item: before.num,
      change_type: isMove ? (change < 0 ? 'stock_out' : 'stock_in') : 'stock_adjustment',
      quantity_change: change,
      change_reason: reason,
      customer_name: customer,
      product_name: after.name3 || after.name2,
      order_id: order ?? null,
      manager: user.name,
    })
  }
  return { before, after }
}

/** Adds `change` (boxes, if the item is counted in boxes) and loose `pieces`. Negative numbers take goods out. */
export function moveStock(
  scope: Scope,
  item: number,
  move: StockReason & { change: number; pieces?: number },
): StockWarning | undefined {
  const product = scope.records.get('stock_items', item)
  if (!product) return undefined
  const perBox = product.type === '박스' ? number(product.pieces_per_box) : 0
  const loose = number(product.piece_quantity) + (move.pieces ?? 0)
  // Missing loose pieces come from the next box.
  const opened = perBox && loose < 0 ? Math.ceil(-loose / perBox) : 0
  const { before, after } = changeItem(
    scope,
    item,
    {
      quantity: number(product.quantity) + move.change - opened,
      piece_quantity: loose + opened * perBox,
    },
    move,
    true,
  )!
  const requested = before.all_quantity - after.all_quantity
  if (requested <= 0 || after.all_quantity >= 0) return undefined
  return {
    productId: item,
    productName: after.name3 || after.name2,
    before: before.all_quantity,
    requested,
    after: after.all_quantity,
  }
}
