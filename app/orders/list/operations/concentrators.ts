import { entriesOf } from '@/core/order/comma-list'
import { numberOf, textOf } from '@/core/order/order-record'
import { deviceKindOf, isConcentrator, type DeviceKind } from '@/core/order/oxygen-items'
import type { OrderListRow } from '../order-row'
import { rangeQuery, readAllOrders } from '../order-requests'
import type { OrderList } from '../useOrderList'

/** An oxygen concentrator on an order. */
export interface Concentrator {
  type: DeviceKind | ''
  model: string
}

/** The concentrators in a row of the list, without collected ones. */
export function concentratorsOf(order: OrderListRow): Concentrator[] {
  const subcategories = String(order.b_name1 ?? '').split(',')
  const [kinds, names] = [order.b_name2, order.b_name3].map((list) => entriesOf(list, subcategories.length))
  /** False if, for example, a name contains a comma. */
  const isForEachLine = (list: unknown) => String(list ?? '').split(',').length === subcategories.length
  const hasNames = isForEachLine(order.b_name3)
  const quantities = isForEachLine(order.item_quantities) ? String(order.item_quantities).split(',') : []
  return subcategories.flatMap((subcategory, line) => {
    const item = { subcategory, kind: kinds[line], name: hasNames ? names[line] : '' }
    return isConcentrator(item) && numberOf(quantities[line]) >= 0
      ? [{ type: deviceKindOf(item), model: textOf(names[line]) }]
      : []
  })
}

export const typesOf = (units: readonly Concentrator[]): string[] => [
  ...new Set(units.map(({ type }) => type).filter(Boolean)),
]

export const customerName = ({ name, order_name }: OrderListRow): string => textOf(name) || textOf(order_name)

/** All oxygen orders of the list's range, regardless of tab and search. */
export const readOxygenOrders = (list: OrderList): Promise<OrderListRow[]> =>
  readAllOrders({ ...rangeQuery(list.range), orderType: 'oxygen' })
