import type { OrderListRow, Repair, ReturnedLine, SaleReturn } from '@bridge/server'
import { EITHER_TRADE, numberOf, textOf } from '@/core/order/order-record'

export type { OrderListRow }

/** Goods that a customer sends back, as a row. */
export interface ReturnRow extends OrderListRow {
  return_order_id: number
  return_date: string
  memo: string
  return_request_note?: string
  return_status: number
  return_type: number
}

/** A device that came in for repair, as a row. */
export interface AsRow extends OrderListRow {
  as_order_id: number
  as_date: string
  product_names?: string
  comment_memo?: string | null
  as_request_note?: string
  as_status: number
}

/** An order can be on two pages if another one is added between the requests. */
function withoutRepeats<Row extends { num: number }>(rows: Row[]): Row[] {
  const seen = new Set<number>()
  return rows.filter(({ num }) => !seen.has(num) && seen.add(num))
}

function shownTarget({ rental_id, target }: OrderListRow): string | undefined {
  if (rental_id) return '대여'
  return target === EITHER_TRADE ? '구입' : target
}

/** Omits deleted orders and repairs. */
export function toOrderRows(orders: OrderListRow[]): OrderListRow[] {
  const shown = orders.filter((order) => Number(order.status) !== 5 && !order.as_start_date)
  return withoutRepeats(shown).map((order) => ({ ...order, target: shownTarget(order) }))
}

const productName = (product: ReturnedLine): string =>
  product.name3 || product.name2 || product.name1 || product.name0 || product.product_name || '반품품목'

/** One for each item, or their sum if the record has no items. */
const quantitiesOf = ({ products, total_quantity }: SaleReturn | Repair): number[] =>
  products?.length
    ? products.map((product: ReturnedLine) => numberOf(product.quantity))
    : [numberOf(total_quantity)]

/** Adds the fields of an order, so that a return or repair can be shown, opened and copied like one. */
export function toReturnRows(records: SaleReturn[]): ReturnRow[] {
  const rows = records.map((record): ReturnRow => {
    const products = record.products ?? []
    const names = products.length ? products.map(productName).join(', ') : record.product_names || '반품품목'
    const quantities = quantitiesOf(record)
    const quantity = quantities.reduce((sum, one) => sum + one, 0)
    return {
      ...record,
      num: record.return_order_id,
      return_order_id: record.return_order_id,
      return_date: record.return_date,
      return_start_date: record.return_date,
      orderdate: record.return_date,
      order_name: record.original_order_name,
      b_name3: names,
      name2: names,
      item_quantities: quantities.join(','),
      quantity,
      total_quantity: quantity,
      memo: textOf(record.comment_memo),
      comment: textOf(record.comment_memo),
      return_status: record.return_status ?? 0,
      return_type: record.return_type ?? 0,
    }
  })
  return withoutRepeats(rows)
}

export function toAsRows(records: Repair[]): AsRow[] {
  const rows = records.map((record): AsRow => ({
    ...record,
    num: record.as_order_id,
    as_order_id: record.as_order_id,
    as_date: record.as_date,
    orderdate: record.as_date,
    order_name: record.original_order_name,
    b_name3: record.product_names,
    item_quantities: quantitiesOf(record).join(','),
    comment: textOf(record.comment_memo),
    as_status: record.as_status ?? 0,
  }))
  return withoutRepeats(rows)
}
