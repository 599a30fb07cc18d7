import { commaList } from '@/core/order/comma-list'
import { textOf, wholeNumber } from '@/core/order/order-record'
import { dayOf } from '../../shared/periods'
import type { OrderListRow } from '../order-row'

const plain = (value: unknown): string => (textOf(value) === 'null' ? '' : textOf(value))

/** Entries of a list, including empty ones. */
const entries = (list: unknown): string[] => plain(list).split(',').map(plain)

const itemLine = (name: string, size: string, note: string, quantity: unknown) =>
  `${[name, size, note].filter(Boolean).join(' | ')} - ${wholeNumber(quantity) || 1}개`

/**
 * A line of text for each item. Lists of equal length have an entry for every line of the order, so entries at the same
 * position belong together. The first entry of a shorter list belongs to the first item.
 */
function itemLines(order: OrderListRow): string[] {
  const names = [order.b_name3, order.name2, order.hub_name1, order.catalog_name]
    .map(entries)
    .filter((list) => list.some(Boolean))
  if (!names.length) {
    const { b_name0, b_name1, b_name2, b_name4 } = order
    const path = [b_name0, b_name1, b_name2, b_name4].map(plain).filter(Boolean).join(' > ')
    return path ? [itemLine(path, plain(order.size), plain(order.note), order.quantity)] : ['품목 정보 없음']
  }
  const isWhole = (list: string[]) => list.length === names[0].length
  const items = names[0].flatMap((_, place) => {
    const name = names.filter(isWhole).find((list) => list[place])?.[place]
    return name ? [{ name, place }] : []
  })
  return items.map(({ name, place }, index) => {
    const own = (list: unknown) =>
      (isWhole(entries(list)) ? entries(list)[place] : commaList(list)[index]) ?? ''
    return itemLine(name, own(order.size), own(order.note), own(order.item_quantities))
  })
}

/** The order as text, for colleagues and drivers. */
export function orderText(order: OrderListRow): string {
  const address = [order.addressnum, order.address, order.addressdetail].map(plain).filter(Boolean)
  const text = [
    `주문일자: ${dayOf(order.orderdate)}`,
    `고객명: ${plain(order.order_name)}`,
    `인정번호: ${plain(order.number)}`,
    '품목:',
    ...itemLines(order),
    `배송주소: ${address.join(' ')}`,
    `보호자성함: ${plain(order.guardname)}`,
    `연락처: ${plain(order.phone1)}`,
    `담당자: ${plain(order.manager)}`,
    `메모: ${plain(order.comment)}`,
  ]
  if (plain(order.logistics_order_number)) {
    const barcodes = [order.bcode, order.product_bcode].map(commaList).find((list) => list.length) ?? []
    const more = {
      바코드: barcodes.join(', '),
      설치희망시간: plain(order.install_hope_time),
      배송요청사항: plain(order.delivery_request),
      비고: commaList(order.note).join(', '),
    }
    for (const [label, value] of Object.entries(more)) if (value) text.push(`${label}: ${value}`)
  }
  return text.join('\n')
}
