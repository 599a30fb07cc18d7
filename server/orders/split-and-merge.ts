import { refuse, without, type Call, type Records, type Route, type Row } from '../engine'
import { concentratorsOf, orderKind, trackHoldings } from '../effects'
import { isInProgress, mergeClaims, splitClaims } from './joined-claims'
import { summarize } from './lines'
import { findOrder } from './order'

/** Moves the portable concentrators to a new order with the same customer and documents. */
function split(call: Call): Row {
  const { records, files, input } = call
  const claim = records.get('oxygen_claims', input.oxygen_data_id)
  if (!claim) refuse(404, '청구 정보를 찾을 수 없습니다.')
  const order = findOrder(call, claim.order_id)
  const wanted: Row[] = input.product_ids ?? []
  const units = concentratorsOf(records.list('order_lines', { order_id: order.num, quantity: { from: 1 } }))
  const moving = units.filter((line) =>
    wanted.some(({ b_product_id, product_id }) =>
      b_product_id ? b_product_id === line.b_product_id : product_id && product_id === line.product_id,
    ),
  )
  if (!moving.length) refuse(400, '분리할 휴대용 품목이 없습니다.')
  if (moving.length === units.length) refuse(400, '원래 주문서에 남을 산소발생기가 없습니다.')

  const settle = trackHoldings(call, order.num)
  const { num } = records.add(
    'orders',
    without(order, 'num', 'created_at', 'updated_at', 'shop_order_number', 'order_key'),
  )
  for (const { id } of moving) records.change('order_lines', id, { order_id: num })
  for (const part of [order.num, num]) summarize(records, part)
  settle({ reason: '주문서 분리' }, num)
  files.copyAll('order', order.num, num)
  const { narrowed, pending } = splitClaims(records, order.num, num)
  const notes = [
    narrowed && `동시접수 청구 ${narrowed}건을 가정용과 휴대용으로 나누었습니다.`,
    pending && `진행 중인 동시접수 청구 ${pending}건은 원래 주문서에 그대로 두었습니다.`,
  ]
  return {
    message: '주문서가 분리되었습니다.',
    data: {
      orderId: num,
      narrowedClaimCount: narrowed,
      keptPendingCombinedCount: pending,
      message: notes.filter(Boolean).join(' '),
    },
  }
}

/** Moves all records of an order to another one. */
function moveRecords(records: Records, from: number, to: number): void {
  for (const [name, table] of Object.entries(records.tables)) {
    if (!table.columns?.order_id) continue
    for (const row of records.list(name, { order_id: from })) {
      records.change(name, row[records.key(name)], { order_id: to })
    }
  }
  for (const { return_id } of records.list('sale_returns', { original_order_id: from })) {
    records.change('sale_returns', return_id, { original_order_id: to })
  }
  for (const { num } of records.list('oxygen_history', { rental_id: from })) {
    records.change('oxygen_history', num, { rental_id: to })
  }
}

/** Merges orders of one customer into the target. */
function merge(call: Call): Row {
  const { records, files, input } = call
  const target = findOrder(call, input.target_order_id)
  const nums = [...new Set<number>((input.source_order_ids ?? []).map(Number))]
  const sources = nums.filter((num) => num !== target.num).map((num) => findOrder(call, num))
  if (!sources.length) refuse(400, '병합할 주문서를 선택해주세요.')
  for (const order of [target, ...sources]) {
    if (orderKind(order) !== 'oxygen') refuse(400, '산소 주문서만 병합할 수 있습니다.')
    if (order.is_canceled || order.return_date) {
      refuse(400, '취소되거나 회수된 주문서는 병합할 수 없습니다.')
    }
    if (order.digits && target.digits && order.digits !== target.digits) {
      refuse(400, '인정번호가 다른 고객의 주문서는 병합할 수 없습니다.')
    }
  }
  const settle = trackHoldings(call, target.num, ...sources.map((order) => order.num))
  const counts = { removed: 0, overlaps: 0 }
  for (const { num } of sources) {
    const { removed, overlaps } = mergeClaims(records, target.num, num)
    counts.removed += removed
    counts.overlaps += overlaps
    moveRecords(records, num, target.num)
    for (const { key } of files.list('order', num)) files.change(key, { owner: String(target.num) })
    records.remove('orders', { num })
  }
  summarize(records, target.num)
  settle({ reason: '주문서 병합' })
  const notes = [
    counts.removed && `중복된 청구 ${counts.removed}건을 정리했습니다.`,
    counts.overlaps && `기간이 겹치는 청구 ${counts.overlaps}건은 그대로 두었습니다. 확인해주세요.`,
  ]
  return {
    message: '주문서가 병합되었습니다.',
    data: {
      removedDuplicateClaimCount: counts.removed,
      keptOverlapClaimCount: counts.overlaps,
      message: notes.filter(Boolean).join(' '),
    },
  }
}

/** Changes an insured rental to a private one, or back. */
const convert =
  (from: 'oxygen' | 'rental', fields: Row) =>
  (call: Call): Row => {
    const order = findOrder(call, call.input.id)
    if (orderKind(order) !== from) {
      refuse(409, '산소 주문서 또는 일반 대여 주문서만 전환할 수 있습니다.')
    }
    if (order.is_canceled) refuse(409, '취소된 주문서는 전환할 수 없습니다.')
    if (call.records.list('oxygen_claims', { order_id: order.num }).some(isInProgress))
      refuse(409, '공단에 청구 중인 주문서는 전환할 수 없습니다.')
    const settle = trackHoldings(call, order.num)
    call.records.change('orders', order.num, fields)
    settle({ reason: '주문서 전환' })
    return { message: '주문서가 전환되었습니다.' }
  }

export const splitAndMergeRoutes: Route[] = [
  { on: 'POST /separateClaim', required: ['oxygenDataId', 'productIds[]'], run: split },
  { on: 'POST /mergeOrders', required: ['targetOrderId', 'sourceOrderIds[]'], run: merge },
  { on: 'PUT /order/:id/convertToOxygen', run: convert('rental', { rental_type: 'o', private_rental: 0 }) },
  { on: 'PUT /order/:id/convertToRental', run: convert('oxygen', { rental_type: '', private_rental: 1 }) },
]
