import { numberOf, textOf } from '../shared/order-record'
import type { OrderTypeFlags } from '../shared/order-kind'

/**
 * An order as the list shows it and its operations read it. Texts called "list" hold one entry for each line of the
 * order, commas between them (see `commaList`).
 */
export interface OrderListRow extends OrderTypeFlags {
  /** The order's number; of a return or a repair, the number under which it is opened. */
  num: number
  status?: number
  orderdate?: string
  /** The customer. */
  order_name?: string
  name_tag?: string
  name?: string
  /** 인정번호 */
  number?: string
  phone1?: string
  phone2?: string
  guardname?: string
  guardtarget?: string
  addressnum?: string
  address?: string
  addressdetail?: string
  addressnum2?: string
  address2?: string
  address2detail?: string
  /** The partner institution. */
  centername?: string
  manager?: string
  comment?: string
  delivery_method?: number | string | null
  delivery_status?: number | string | null
  delivery_request?: string
  install_hope_time?: string
  install_confirm_time?: string
  shop_order_number?: string
  logistics_order_number?: string
  target?: string
  rental_id?: number | string | null
  rental_start?: string
  rental_end?: string
  oxygen_first_start?: string
  oxygen_start?: string
  oxygen_end?: string
  is_canceled?: boolean | number
  cancel_date?: string
  cancel_reason?: string
  cancel_manager?: string
  /** Lists: the five name levels of own stock, then names of other sources. */
  b_name0?: string
  b_name1?: string
  b_name2?: string
  b_name3?: string
  b_name4?: string
  name2?: string
  hub_name1?: string
  catalog_name?: string
  /** List of supplier shops. */
  catalog_source?: string
  /** Lists. */
  bcode?: string
  product_bcode?: string
  size?: string
  note?: string
  item_quantities?: string
  quantity?: number
  total_quantity?: number
  returned_quantity?: number | string
  hasSetProduct?: boolean
  set_names?: string
  payment?: string
  /** How far the claim is, as it is shown. */
  claim_display_status?: string
  as_start_date?: string
  return_start_date?: string
}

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
  comment_memo?: string
  as_request_note?: string
  as_status: number
}

type Reply = Record<string, any>

/** Whatever is read page by page may come twice when an order is added meanwhile. */
function withoutRepeats<Row extends { num: number }>(rows: Row[]): Row[] {
  const seen = new Set<number>()
  return rows.filter(({ num }) => !seen.has(num) && seen.add(num))
}

function shownTarget({ rental_id, target }: OrderListRow): string | undefined {
  if (rental_id) return '대여'
  return target === '구입 또는 대여' ? '구입' : target
}

/** Deleted orders and repairs do not belong into a list of orders. */
export function toOrderRows(orders: OrderListRow[]): OrderListRow[] {
  const shown = orders.filter((order) => Number(order.status) !== 5 && !order.as_start_date)
  return withoutRepeats(shown).map((order) => ({ ...order, target: shownTarget(order) }))
}

const productName = (product: Reply): string =>
  product.name3 || product.name2 || product.name1 || product.name0 || product.product_name || '반품품목'

/** One for each item; where the items are not told, their sum. */
const quantitiesOf = ({ products, total_quantity }: Reply): number[] =>
  products?.length ? products.map((product: Reply) => numberOf(product.quantity)) : [numberOf(total_quantity)]

/** Returns and repairs lack an order's own fields; with them, they can be shown, opened and copied like one. */
export function toReturnRows(records: Reply[]): ReturnRow[] {
  const rows = records.map((record): ReturnRow => {
    const products: Reply[] = Array.isArray(record.products) ? record.products : []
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

export function toAsRows(records: Reply[]): AsRow[] {
  const rows = records.map((record): AsRow => ({
    ...record,
    num: record.as_order_id,
    as_order_id: record.as_order_id,
    as_date: record.as_date,
    orderdate: record.as_date,
    order_name: record.original_order_name,
    b_name3: record.product_names,
    item_quantities: quantitiesOf(record).join(','),
    comment: record.comment_memo,
    as_status: record.as_status ?? 0,
  }))
  return withoutRepeats(rows)
}
