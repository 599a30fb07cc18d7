/*
 * Imports past orders from a sheet: a row becomes an order with its lines and, for a new customer
 * with a number, a client. Concentrators move in two passes. While rows are read, handOver rents a
 * unit to the order with the latest start, and upload notes the latest start of collected orders
 * per unit number. After the last row, takeBack compares these dates with the current holders, so
 * the result does not depend on collected orders coming last in the sheet.
 */
import { piecesOf } from '@bridge/imports/fields'
import { careNumber } from '@bridge/imports/numbers'
import { wholeNumber } from '@bridge/imports/person'
import type { FieldsOf } from '@bridge/imports/read-rows'
import { isByResident, ORDER_SHEET } from '@bridge/imports/columns'
import { importRows, without, type Call, type Records, type Route, type Row, type Scope } from '../engine'
import { addHistory, changeItem, clientOf, isRented, setUnitState, unitOf } from '../effects'
import { addCustomer, categories } from '../clients/from-orders'
import { numbersOf, withNumbers, withPhones } from '../clients/import-contact'
import { writeLines } from '../orders/lines'

const methods: Record<string, number> = { 내방: 1, 택배: 2, 물류: 3, 소독업체: 4, 공급업체: 5 }
const states: Record<string, number> = {
  배송완료: 1,
  배송대기: 2,
  회수중: 3,
  회수완료: 4,
  배송중: 5,
  취소: 6,
}
/**
 * An order type outside this table counts as 'o' if the row has an oxygen start, else its rental
 * type is empty.
 */
const kinds: Record<string, string> = { 산소: 'o', 당뇨: 'd', 보장구: 'a' }
const [COLLECTED, CANCELLED] = [states.회수완료, states.취소]

type Fields = FieldsOf<typeof ORDER_SHEET>

/** The order lines of a row. Exports join several lines with commas. */
function linesOf(records: Records, fields: Fields, target: string): Row[] {
  const { product_name = '', product_category = '', product_bcode = '', product_quantity = '1' } = fields
  if (!product_name && !product_category && !product_bcode) return []
  const quantities = piecesOf(product_quantity, product_name.split(',').length)
  // The number of quantities decides, not the commas in the name: with a single quantity, a name
  // that contains commas stays whole.
  const names = quantities.length > 1 ? product_name.split(',') : [product_name]
  // Commas separate the codes of different lines, spaces the codes within one line.
  const codes = product_bcode.split(',').map((text) => text.trim().split(/\s+/))
  return names.map((written, at) => {
    const name = written.trim()
    // With two names, "A1 A2,B1" gives the lines [A1, A2] and [B1]. With one name, that line gets
    // all three codes. With three names the codes cannot be assigned, so no line gets one.
    const bcode = codes.length === names.length ? codes[at] : names.length > 1 ? [] : codes.flat()
    // An unknown barcode is another item of that name, for example a scrapped device.
    const item =
      records.first('stock_items', { bcode: bcode[0] || null }) ??
      records.list('stock_items', { name3: name || null }).find((one) => !bcode[0] || !one.bcode)
    return {
      ...(item ? { id: item.num } : { name: product_category || name, name2: name, name3: name }),
      quantity: quantities[at],
      selected_target: target,
      options: { bcode },
    }
  })
}

/**
 * Dates are compared as text, so they must be written year first. An order without a date gives
 * '', which sorts before any date.
 */
const startOf = (order: Row): string => order.rental_start ?? order.oxygen_start ?? order.orderdate ?? ''

/** Sets the customer and the stock of a concentrator. `order`: null if it is in the store. */
function moveUnit(scope: Scope, number: string, order: Row | null): void {
  setUnitState(scope.records, number, order)
  const item = scope.records.first('stock_items', { bcode: number })
  const about = { reason: '주문서 이관', customer: order?.name, order: order?.num }
  // The quantity is a new total, not a difference, so moving the same unit twice still leaves 0 or
  // 1.
  if (item) changeItem(scope, item.num, { quantity: order ? 0 : 1 }, about, true)
}

/** Rents an order's concentrators to its customer, unless a later order has them. */
function handOver(scope: Scope, order: Row, lines: Row[]): void {
  const { records } = scope
  for (const unit of lines.flatMap(({ options }) => options.bcode).map((code) => unitOf(records, code))) {
    const holder = unit && isRented(unit) ? records.get('orders', unit.order_id) : undefined
    // Skips codes that are no unit, units whose holding order is not found, and units whose holder
    // started on the same day or later. If the holder started on 2024-03-01, an order of
    // 2024-01-10 changes nothing, but one of 2024-05-02 takes the unit over.
    if (!unit || (isRented(unit) && (!holder || startOf(holder) >= startOf(order)))) continue
    moveUnit(scope, unit.oxy_number, order)
    const about = { notes: '주문서 이관', day: startOf(order) }
    if (holder) addHistory(scope, unit.oxy_number, '해제', { ...about, customer: holder.name })
    addHistory(scope, unit.oxy_number, '대여', { ...about, customer: order.name, rental: order.rental_id })
  }
}

/** Puts concentrators into the store that a later order has returned. `collected`: by number, the start of that order. */
function takeBack(scope: Scope, collected: ReadonlyMap<string, string>): void {
  for (const [number, day] of collected) {
    const unit = unitOf(scope.records, number)
    const holder = unit && isRented(unit) ? scope.records.get('orders', unit.order_id) : undefined
    // A unit that is not rented has no holder and stays as it is. A holder that started on or
    // after the collected order keeps the unit, because that rental is the newer one.
    if (!holder || startOf(holder) >= day) continue
    moveUnit(scope, number, null)
    addHistory(scope, number, '회수', { customer: holder.name, notes: '주문서 이관', day })
  }
}

const GOODS = ['product_name', 'product_category', 'product_bcode', 'product_quantity']

/** Adds a past order from another program. The stock of other goods than concentrators stays unchanged, because it was counted after they had left. */
function takeOver(scope: Scope, row: Fields, tell: (text: string) => void): Row {
  const { records } = scope
  const { order_type = '', delivery_status, delivery_method, rental_start, oxygen_start } = row
  const rental_type = kinds[order_type] ?? (oxygen_start ? 'o' : '')
  const customer_type = categories[rental_type]
  const numbers = [row.number, row.other_number]
  // Needs both a care number and a category that is not billed by resident number.
  const type = numbersOf(...numbers).care && !isByResident(customer_type) ? '급여' : '비급여'
  const isRental = order_type === '대여' || Boolean(rental_start) || rental_type === 'o'
  const state = states[delivery_status ?? '배송대기']
  // Later keys win, so the numeric codes below replace the sheet's texts for delivery status and
  // method. The goods columns are left out because writeLines stores them as lines.
  const { num } = records.add('orders', {
    ...without(row, ...GOODS, 'other_number', 'mobile', 'landline'),
    ...withNumbers({ type, resident: row.resident }, numbers, tell),
    ...withPhones({}, row, tell),
    rental_type,
    // Orders with goods take it from these.
    line_kinds: isRental ? 'rental' : '',
    delivery_status: state,
    delivery_method: methods[delivery_method ?? ''] ?? 0,
    ...(state === COLLECTED && { rental_status: 2 }),
    ...(state === CANCELLED && { is_canceled: 1, rental_status: 3 }),
  })
  const lines = linesOf(records, row, isRental ? '대여' : '구입')
  if (lines.length) writeLines(records, num, lines)
  // Read again after the lines are written, because upload takes the barcodes and product names
  // from this row.
  const order = records.get('orders', num)!
  // Collected and cancelled orders hold no unit. The collected ones reach takeBack through upload.
  if (state !== COLLECTED && state !== CANCELLED) handOver(scope, order, lines)
  return order
}

/** Maximum number of rows in the response. */
const MOST_SHOWN = 1000
const SHOWN = ['orderdate', 'name', 'number', 'order_type', 'product_name', 'product_quantity'] as const

const likenessOf = ({ orderdate, name, phone1, product_names }: Row): string =>
  [orderdate, name, phone1, product_names].join('\n')

/** Adds an order for each row, and a client for each new customer with a number. */
function upload(call: Call): Row {
  const { records } = call
  const clients = { recipientsInserted: 0, recipientsExisting: 0, recipientsSkipped: 0 }
  const processedRows: Row[] = []
  const collected = new Map<string, string>()
  // Taken before the import, so equal rows within the uploaded file do not count as repeated.
  // Repeated orders are still added; the count only leads to a remark.
  const earlier = new Set(records.list('orders').map(likenessOf))
  let repeated = 0
  const done = importRows(call, ORDER_SHEET, (fields, _, tell) => {
    const order = takeOver(call, fields, tell)
    if (earlier.has(likenessOf(order))) repeated++
    const returned = order.delivery_status === COLLECTED ? String(order.bcode ?? '').split(/[,\s]+/) : []
    // Keeps the latest start per number: of 2023-02-01 and 2024-02-01, the second stays. An order
    // without a date is not recorded.
    for (const number of returned)
      if (startOf(order) > (collected.get(number) ?? '')) collected.set(number, startOf(order))
    if (clientOf(records, order)) clients.recipientsExisting++
    else if (!wholeNumber(order.number)) clients.recipientsSkipped++
    else {
      const customer_type = categories[order.rental_type] ?? '일반'
      const isBenefit = careNumber(order.number) !== '' && !isByResident(customer_type)
      addCustomer(records, order, { customer_type, sub_type: '일반', isBenefit })
      clients.recipientsInserted++
    }
    // Only the response is cut off here; later rows are still stored and counted.
    if (processedRows.length < MOST_SHOWN)
      processedRows.push({ status: 'inserted', ...fields, number: order.number })
    return 'inserted'
  })
  // Must follow the whole import, since a later row can still change a unit's holder or raise its
  // collected date.
  takeBack(call, collected)
  // A colleague may have uploaded the same file.
  if (repeated)
    done.remarks.push(
      `날짜·고객·품목이 같은 주문서가 ${repeated}건 이미 있었습니다. 같은 파일이 이미 이관되었다면 주문 목록에서 지워주세요.`,
    )
  return {
    data: {
      ...without(done, 'rowsInserted', 'rowsUpdated', 'rowsSkipped'),
      processedRowsTruncated: done.rowsProcessed - processedRows.length,
      ...clients,
      processedRows,
      columns: SHOWN.map((key) => ({ label: ORDER_SHEET.fields[key].headers[0], key })),
    },
  }
}

export const orderImportRoutes: Route[] = [{ on: 'POST /uploadOrderExcel', run: upload }]
