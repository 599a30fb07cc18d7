import type { Row, Scope } from '../engine'

/** A line that takes more than there is; the order stands all the same. */
export interface StockWarning {
  productId: number
  productName: string
  before: number
  requested: number
  after: number
}

export interface StockMove {
  /** Units of the item: pieces, or boxes where the item is counted in boxes. Below 0 takes out. */
  change: number
  reason: string
  customer?: string
  /** The order that the move belongs to. */
  order?: number
}

const kinds = { in: 'stock_in', out: 'stock_out', adjustment: 'stock_adjustment' }

/** Every change of a quantity goes through here: it writes the stock log and warns when the stock falls short. */
export function moveStock(
  { records, user }: Scope,
  item: number,
  move: StockMove,
  kind: keyof typeof kinds = move.change < 0 ? 'out' : 'in',
): StockWarning | undefined {
  const product: Row | undefined = records.get('stock_items', item)
  if (!product || !move.change) return undefined
  const before = Number(product.quantity) || 0
  const after = before + move.change
  records.change('stock_items', item, { quantity: after })
  records.add('stock_logs', {
    item,
    change_type: kinds[kind],
    quantity_change: move.change,
    change_reason: move.reason,
    customer_name: move.customer ?? '',
    product_name: product.name3,
    order_id: move.order ?? null,
    manager: user.name,
  })
  if (move.change > 0 || after >= 0) return undefined
  return { productId: item, productName: product.name3, before, requested: -move.change, after }
}
