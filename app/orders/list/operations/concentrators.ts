import { entriesOf } from '@/core/order/comma-list'
import { numberOf, textOf } from '@/core/order/order-record'
import type { OrderListRow } from '../order-row'
import { rangeQuery, readAllOrders } from '../order-requests'
import type { OrderList } from '../useOrderList'

/** An oxygen concentrator on an order. */
export interface Concentrator {
  /** "가정용" or "휴대용". */
  type: string
  model: string
}

export const HOME = '가정용'
export const PORTABLE = '휴대용'

export const isConcentrator = (category: unknown): boolean => textOf(category) === '산소발생기'

/** The concentrators in a row of the list, without collected ones. */
export function concentratorsOf(order: OrderListRow): Concentrator[] {
  const categories = String(order.b_name1 ?? '').split(',')
  const [types, models] = [order.b_name2, order.b_name3].map((list) => entriesOf(list, categories.length))
  const quantities = String(order.item_quantities ?? '').split(',')
  const isCollected = (line: number) =>
    quantities.length === categories.length && numberOf(quantities[line]) < 0
  return categories.flatMap((category, line) =>
    isConcentrator(category) && !isCollected(line)
      ? [{ type: textOf(types[line]), model: textOf(models[line]) }]
      : [],
  )
}

export const typesOf = (units: readonly Concentrator[]): string[] => [
  ...new Set(units.map(({ type }) => type).filter(Boolean)),
]

export const customerName = ({ name, order_name }: OrderListRow): string => textOf(name) || textOf(order_name)

/** All oxygen orders of the list's range, regardless of tab and search. */
export const readOxygenOrders = (list: OrderList): Promise<OrderListRow[]> =>
  readAllOrders({ ...rangeQuery(list.range), orderType: 'oxygen' })
