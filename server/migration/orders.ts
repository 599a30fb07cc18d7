import { ORDER_COLUMNS } from '@bridge/imports/columns'
import { dayOfText } from '@bridge/imports/day'
import { orderFault, piecesOf } from '@bridge/imports/orders'
import { fieldsUnder, filled, uploadedRows, type Call, type Route, type Row, type Scope } from '../engine'
import { addHistory, clientOf, isRented, setUnitState, unitOf } from '../effects'
import { addCustomer, categories } from '../clients/from-orders'
import { writeLines } from '../orders/lines'

const methods: Record<string, number> = { 내방: 1, 직접전달: 1, 택배: 2, 물류: 3, 소독업체: 4, 공급업체: 5 }
const states: Record<string, number> = { 배송완료: 1, 배송대기: 2, 회수중: 3, 회수완료: 4, 배송중: 5 }
const kinds: Record<string, string> = { 산소: 'o', 당뇨: 'd', 보장구: 'a' }
const days = ['rental_start', 'rental_end', 'oxygen_first_start', 'oxygen_start', 'oxygen_end']

const lookUp = (table: Record<string, number>, text: string) =>
  Object.entries(table).find(([name]) => text.startsWith(name))?.[1]

/**
 * Takes over an order of another program. Its goods left the store long before the stock was counted here, so the stock
 * stays as it is; a concentrator that is free here goes to its customer.
 */
function takeOver(scope: Scope, row: Row): Row {
  const { records } = scope
  const { product_name, product_category, product_bcode, product_quantity, order_type = '', ...fields } = row
  const isRental = order_type.includes('대여') || Boolean(row.rental_start)
  const rental_type =
    kinds[order_type.slice(0, 3)] ?? kinds[order_type.slice(0, 2)] ?? (row.oxygen_start ? 'o' : '')
  const delivery_status = lookUp(states, row.delivery_status ?? '') ?? 2
  const { num } = records.add('orders', {
    ...fields,
    ...Object.fromEntries(['orderdate', ...days].map((name) => [name, dayOfText(row[name])])),
    rental_type,
    delivery_status,
    delivery_method: lookUp(methods, row.delivery_method ?? '') ?? 0,
    ...(delivery_status === 4 && { rental_status: 2 }),
    phone1: String(row.phone1 ?? '').replace(/-/g, ''),
    phone2: String(row.phone2 ?? '').replace(/-/g, ''),
  })
  const item =
    (product_bcode && records.first('stock_items', { bcode: product_bcode })) ||
    (product_name && records.first('stock_items', { name3: product_name }))
  if (item || product_name || product_category) {
    const target = isRental || rental_type === 'o' ? '대여' : '구입'
    const known = item
      ? { id: item.num }
      : { name: product_category || product_name, name3: product_name ?? '' }
    const options = { bcode: [product_bcode ?? ''] }
    writeLines(records, num, [
      { ...known, quantity: piecesOf(product_quantity), selected_target: target, options },
    ])
  }
  const order = records.get('orders', num)!
  const unit = unitOf(records, product_bcode)
  if (unit && !isRented(unit) && delivery_status !== 4) {
    setUnitState(records, unit.oxy_number, order)
    const about = {
      customer: order.name,
      rental: order.rental_id,
      notes: '주문서 이관',
      day: order.orderdate,
    }
    addHistory(scope, unit.oxy_number, '대여', about)
  }
  return order
}

/** More rows than anybody reads would make the answer as large as the workbook. */
const MOST_SHOWN = 1000
const shownColumns = ['주문일자', '고객명', '인정번호', '구분', '제품명', '수량']

/** Every row becomes an order; a customer who is no client yet becomes one when there is a number to know them by. */
function upload(call: Call): Row {
  const { records } = call
  const clients = { recipientsInserted: 0, recipientsExisting: 0, recipientsSkipped: 0 }
  const failedRows: Row[] = []
  const processedRows: Row[] = []
  for (const { rowIndex, ...cells } of uploadedRows(call, Object.keys(ORDER_COLUMNS))) {
    const row = filled(fieldsUnder(ORDER_COLUMNS, cells))
    const error = orderFault(cells)
    if (error) {
      failedRows.push({ rowIndex, error, data: row })
      continue
    }
    const order = takeOver(call, row)
    if (clientOf(records, order)) clients.recipientsExisting++
    else if (!order.digits) clients.recipientsSkipped++
    else {
      addCustomer(records, order, {
        customer_type: categories[order.rental_type] ?? '일반',
        sub_type: '일반',
      })
      clients.recipientsInserted++
    }
    processedRows.push({ status: 'inserted', ...row })
  }
  const columns = shownColumns.map((label) => ({ label, key: ORDER_COLUMNS[label] }))
  const counts = {
    rowsProcessed: processedRows.length,
    rowsFailed: failedRows.length,
    processedRowsTruncated: Math.max(0, processedRows.length - MOST_SHOWN),
  }
  return {
    data: {
      ...counts,
      ...clients,
      failedRows,
      processedRows: processedRows.slice(0, MOST_SHOWN),
      columns,
    },
  }
}

export const orderImportRoutes: Route[] = [{ on: 'POST /uploadOrderExcel', run: upload }]
