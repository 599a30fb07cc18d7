import { dayText, inSnakeCase, plainDay, refuse, timeText, without, type Row, type Scope } from '../engine'
import { trackHoldings, type StockWarning } from '../effects'
import { writeLines } from './lines'

/** An order that is not in the trash. */
export function findOrder({ records }: Pick<Scope, 'records'>, num: unknown): Row {
  const order = records.get('orders', num)
  return order && !order.deleted_at ? order : refuse(404, '주문을 찾을 수 없습니다.')
}

/** Only cancelling, collecting, deleting and converting change these fields, although screens send them back. */
const protectedFields = [
  ...['id', 'num', 'order_id', 'rental_id', 'products'],
  ...['is_canceled', 'cancel_date', 'cancel_reason', 'cancel_manager', 'before_cancel', 'deleted_at'],
  ...['return_date', 'return_reason', 'return_manager', 'private_rental', 'line_kinds', 'total_amount'],
]

function fieldsOf(sent: Row): Row {
  const { orderdate, comment, ...fields } = without(inSnakeCase(sent), ...protectedFields)
  const day = plainDay(orderdate)
  // The order detail sends the memo thread back as `comment`. Memos have their own paths.
  return {
    ...fields,
    ...(day ? { orderdate: day } : {}),
    ...(typeof comment === 'string' ? { comment } : {}),
  }
}

/** Stores an order and takes its goods out of stock. If the stock is too low, it only warns. */
export function placeOrder(
  scope: Scope,
  sent: Row,
  lines: Row[] = [],
): { order: Row; stockWarnings: StockWarning[] } {
  const { records } = scope
  const { shop_order_number } = sent
  if (shop_order_number && records.first('orders', { shop_order_number, deleted_at: null })) {
    refuse(409, `이미 등록된 쇼핑몰 주문번호입니다. (${shop_order_number})`)
  }
  const settle = trackHoldings(scope)
  const { num } = records.add('orders', { orderdate: dayText(), ...fieldsOf(sent) })
  writeLines(records, num, lines)
  const stockWarnings = settle({ reason: '주문 등록' }, num)
  return { order: records.get('orders', num)!, stockWarnings }
}

/** Changes an order, and its lines when they are sent. */
export function changeOrder(scope: Scope, num: unknown, sent: Row, lines?: Row[]): StockWarning[] {
  const order = findOrder(scope, num)
  const settle = trackHoldings(scope, order.num)
  const now = scope.records.change('orders', order.num, fieldsOf(sent))!
  if (now.name !== order.name || now.digits !== order.digits) correctPatient(scope, order, now)
  if (lines) writeLines(scope.records, order.num, lines)
  return settle({ reason: '주문 수정' })
}

/** Inspections, electricity discounts and care cards follow a correction of the patient. */
function correctPatient({ records }: Scope, order: Row, { name, number }: Row): void {
  const lists = { inspection_targets: 'order_id', electric_discounts: 'order_id', care_cards: 'patient_id' }
  for (const [table, column] of Object.entries(lists)) {
    for (const { num, patient_name, patient_ssn } of records.list(table, { [column]: order.num })) {
      if (patient_name !== order.name) continue
      records.change(table, num, { patient_name: name, ...(patient_ssn && { patient_ssn: number }) })
    }
  }
}

/** Marks the order as cancelled and returns its goods to the store. */
export function cancelOrder(scope: Scope, num: unknown, { day, reason, manager }: Row): void {
  const order = findOrder(scope, num)
  if (order.is_canceled) refuse(409, '이미 취소된 주문서입니다.')
  if (order.return_date) refuse(409, '회수된 주문서는 취소할 수 없습니다. 회수등록을 먼저 취소해주세요.')
  const settle = trackHoldings(scope, order.num)
  scope.records.change('orders', order.num, {
    is_canceled: 1,
    cancel_date: plainDay(day) ?? dayText(),
    cancel_reason: reason ?? '',
    cancel_manager: manager ?? '',
    before_cancel: { delivery_status: order.delivery_status, rental_status: order.rental_status },
    delivery_status: 6,
    rental_status: 3,
  })
  settle({ reason: '주문 취소' })
}

export function revokeCancellation(scope: Scope, num: unknown): StockWarning[] {
  const order = findOrder(scope, num)
  if (!order.is_canceled) refuse(409, '취소된 주문서가 아닙니다.')
  const settle = trackHoldings(scope, order.num)
  scope.records.change('orders', order.num, {
    is_canceled: 0,
    cancel_date: null,
    cancel_reason: null,
    cancel_manager: null,
    before_cancel: null,
    ...(order.before_cancel ?? { delivery_status: 2, rental_status: 0 }),
  })
  return settle({ reason: '주문 취소 철회' })
}

/** Moves an order to the trash and its goods to the store. */
export function trashOrder(scope: Scope, num: unknown): void {
  const order = findOrder(scope, num)
  const settle = trackHoldings(scope, order.num)
  scope.records.change('orders', order.num, { deleted_at: timeText() })
  settle({ reason: '주문 삭제' })
}

function findInTrash({ records }: Scope, num: unknown): Row {
  const order = records.get('orders', num)
  return order?.deleted_at ? order : refuse(404, '휴지통에서 주문을 찾을 수 없습니다.')
}

export function restoreOrder(scope: Scope, num: unknown): StockWarning[] {
  const order = findInTrash(scope, num)
  const settle = trackHoldings(scope, order.num)
  scope.records.change('orders', order.num, { deleted_at: null })
  return settle({ reason: '주문 복원' })
}

/** Tables whose records are deleted with their order. */
const dependentTables = [
  ...['order_lines', 'order_payments', 'order_memos', 'order_feedbacks', 'partial_collections'],
  ...['rental_history', 'after_service_orders', 'claim_rejections', 'claim_suspensions', 'batteries'],
  ...['oxygen_claims', 'diabetes_claims', 'assistance_claims'],
]

export function eraseOrder(scope: Scope, num: unknown): void {
  const { records, files } = scope
  const order_id: number = findInTrash(scope, num).num
  for (const memo of records.list('order_memos', { order_id })) files.removeAll('memo', memo.num)
  files.removeAll('order', order_id)
  const claims = records.list('oxygen_claims', { order_id }).map((claim) => claim.num)
  records.remove('claim_groups', { oxygen_data_id: claims })
  records.remove('sale_returns', { original_order_id: order_id })
  for (const table of dependentTables) records.remove(table, { order_id })
  records.remove('orders', { num: order_id })
}
