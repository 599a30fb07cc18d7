/*
 * Turns order rows into a table for a spreadsheet export. One column list drives both halves of
 * the result: its headers and widths become the column definitions, and its value functions are
 * run on every order to fill the cells. Small helpers above it pick the barcodes, convert the
 * quantity and translate the order kind into the label shown. Nothing is fetched or stored here,
 * so a cell can only hold what the list row already carries.
 */
import { deliveryMethodLabel, deliveryStatusLabel, type ExportTable } from '@/core'
import { commaList } from '@/core/order/comma-list'
import { orderKind, type OrderKind } from '../../shared/order-kind'
import { dayOf } from '../../shared/periods'
import type { OrderListRow } from '../order-row'

const kindLabels: Record<OrderKind, string> = {
  oxygen: '산소발생기',
  rental: '대여',
  diabetes: '당뇨',
  assistance: '보장구',
  normal: '구입',
}

/**
 * The two barcode fields are alternatives and are not merged: product_bcode is used only when
 * bcode yields no entries.
 */
const barcodes = ({ bcode, product_bcode }: OrderListRow) =>
  [bcode, product_bcode].map(commaList).find((list) => list.length) ?? []

/** "3" → 3, so that spreadsheets can add it up; "1,3" are two items. */
function quantity({ item_quantities, total_quantity }: OrderListRow) {
  const text = String(item_quantities ?? total_quantity ?? '')
  // The pattern needs at least one digit, so a missing quantity stays an empty cell; Number('')
  // would put 0 there.
  return /^\d+$/.test(text) ? Number(text) : text
}

/** The columns of the sheet: header, width in characters, and value. */
const columns: [
  header: string,
  width: number,
  value: (order: OrderListRow) => string | number | null | undefined,
][] = [
  ['주문일자', 12, (order) => dayOf(order.orderdate)],
  ['고객명', 12, (order) => order.order_name],
  ['인정번호', 16, (order) => order.number],
  ['우편번호', 9, (order) => order.addressnum],
  ['주소', 32, (order) => order.address],
  ['상세주소', 16, (order) => order.addressdetail],
  ['우편번호2', 9, (order) => order.addressnum2],
  ['주소2', 32, (order) => order.address2],
  ['상세주소2', 16, (order) => order.address2detail],
  ['보호자명', 10, (order) => order.guardname],
  ['보호자관계', 10, (order) => order.guardtarget],
  ['연락처1', 14, (order) => order.phone1],
  ['연락처2', 14, (order) => order.phone2],
  ['거래처', 16, (order) => order.centername],
  ['담당자', 10, (order) => order.manager],
  ['배송방법', 12, (order) => deliveryMethodLabel(order.delivery_method) || '-'],
  ['배송상태', 10, (order) => deliveryStatusLabel(order.delivery_status)],
  ['구분', 11, (order) => kindLabels[orderKind(order)]],
  ['대여시작일', 12, (order) => dayOf(order.rental_start)],
  ['대여종료일', 12, (order) => dayOf(order.rental_end)],
  ['제품명', 30, (order) => order.b_name3 || order.name2 || order.hub_name1 || order.catalog_name],
  ['바코드', 22, (order) => barcodes(order).join(', ')],
  ['수량', 10, quantity],
  ['산소 최초시작일', 14, (order) => dayOf(order.oxygen_first_start)],
  ['처방시작일', 12, (order) => dayOf(order.oxygen_start)],
  ['처방종료일', 12, (order) => dayOf(order.oxygen_end)],
  ['메모', 30, (order) => order.comment],
]

/**
 * Cells have no key and belong to their header by position alone, which holds because both maps
 * walk the same array. Without orders, the table still has its headers.
 */
export const orderSheet = (name: string, orders: readonly OrderListRow[]): ExportTable => ({
  name,
  columns: columns.map(([header, width]) => ({ header, width })),
  rows: orders.map((order) => columns.map(([, , value]) => value(order))),
})
