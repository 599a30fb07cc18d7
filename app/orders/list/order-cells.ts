import { commaList } from '@/core/order/comma-list'
import { CATALOG_SITE_LABELS, isCatalogSite } from '@/core/order/line-kinds'
import { numberOf } from '@/core/order/order-record'
import type { OrderListRow } from './order-row'

/** "휠체어 외 2개": the first entry of a list and how many follow. */
function firstAndRest(...lists: (string | undefined)[]): string {
  const [first = '', ...rest] = lists.flatMap(commaList)
  return rest.length ? `${first} 외 ${rest.length}개` : first
}

/** The name of the set that was ordered, if it was one. */
export const setNameOf = (order: OrderListRow): string => (order.hasSetProduct ? (order.set_names ?? '') : '')

/** The items of an order in a few words; empty if it has none. */
export const itemSummary = (order: OrderListRow): string =>
  setNameOf(order) ||
  firstAndRest(order.b_name3, order.name2) ||
  firstAndRest(order.hub_name1) ||
  firstAndRest(order.catalog_name)

export const shortMemo = (memo: string | undefined): string =>
  memo && memo.length > 8 ? `${memo.slice(0, 8)}...` : (memo ?? '')

export const cancellationOf = (order: OrderListRow): string =>
  [order.cancel_date, order.cancel_reason, order.cancel_manager && `담당: ${order.cancel_manager}`]
    .filter(Boolean)
    .join(' / ') || '취소된 주문'

interface OrderMark {
  kind: 'canceled' | 'shopOrder' | 'logistics' | 'installation' | 'catalog'
  text: string
  title?: string
}

/** The small marks below the items. */
export function marksOf(order: OrderListRow): OrderMark[] {
  const marks: OrderMark[] = []
  if (order.is_canceled) marks.push({ kind: 'canceled', text: '취소', title: cancellationOf(order) })
  if (order.shop_order_number)
    marks.push({ kind: 'shopOrder', text: '쇼핑몰', title: order.shop_order_number })
  if (order.logistics_order_number)
    marks.push({ kind: 'logistics', text: '물류', title: order.logistics_order_number })
  if (order.install_confirm_time)
    marks.push({ kind: 'installation', text: '확정', title: `설치확정시간: ${order.install_confirm_time}` })
  for (const shop of new Set(commaList(order.catalog_source)))
    marks.push({ kind: 'catalog', text: isCatalogSite(shop) ? CATALOG_SITE_LABELS[shop] : shop })
  return marks
}

/** Number of returned pieces; 0 if the whole order was returned. */
export const returnedOf = (order: OrderListRow): number =>
  numberOf(order.total_quantity) < 0 ? 0 : Math.max(0, numberOf(order.returned_quantity))

/** Returned or cancelled. */
export const isEndedDelivery = (status: OrderListRow['delivery_status']): boolean =>
  [4, 6].includes(Number(status))
