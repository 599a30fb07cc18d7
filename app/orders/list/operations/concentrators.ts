import { entriesOf } from '@/core/order/comma-list'
import { isCollected } from '@/core/order/line'
import { numberOf, textOf } from '@/core/order/order-record'
import { concentratorsOf, deviceKindOf, type DeviceKind } from '@/core/order/oxygen-items'
import type { OrderListRow } from '../order-row'
import { rangeQuery, readAllOrders } from '../order-requests'
import type { OrderList } from '../useOrderList'

/** An oxygen concentrator on an order. */
export interface Concentrator {
  type: DeviceKind | ''
  model: string
}

/** The concentrators in a row of oxygen orders, without collected ones. The row has no trade for each line. */
export function listedConcentrators(order: OrderListRow): Concentrator[] {
  const subcategories = String(order.b_name1 ?? '').split(',')
  const [kinds, names] = [order.b_name2, order.b_name3].map((list) => entriesOf(list, subcategories.length))
  /** False if, for example, a name contains a comma. */
  const isForEachLine = (list: unknown) => String(list ?? '').split(',').length === subcategories.length
  const hasNames = isForEachLine(order.b_name3)
  const quantities = isForEachLine(order.item_quantities) ? String(order.item_quantities).split(',') : []
  const lines = subcategories.map((subcategory, line) => ({
    item: { subcategory, kind: kinds[line], name: hasNames ? names[line] : '' },
    trade: '대여',
    model: textOf(names[line]),
    quantity: numberOf(quantities[line]),
  }))
  return concentratorsOf(lines)
    .filter((line) => !isCollected(line))
    .map(({ item, model }) => ({ type: deviceKindOf(item), model }))
}

export const typesOf = (units: readonly Concentrator[]): string[] => [
  ...new Set(units.map(({ type }) => type).filter(Boolean)),
]

export const customerName = ({ name, order_name }: OrderListRow): string => textOf(name) || textOf(order_name)

/** All oxygen orders of the list's range, regardless of tab and search. */
export const readOxygenOrders = (list: OrderList): Promise<OrderListRow[]> =>
  readAllOrders({ ...rangeQuery(list.range), orderType: 'oxygen' })
