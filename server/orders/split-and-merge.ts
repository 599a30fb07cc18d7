/*
 * Splits an oxygen order in two, merges several into one, and switches an order between insured
 * and private rental. Each handler loads its orders and refuses unsuitable input before its first
 * write. It then calls `trackHoldings`, changes the records, and calls the returned `settle` last.
 * Split and merge also run `summarize` before settling, because moved lines change the totals
 * stored in the orders.
 */
import { documentColumns, hasDocuments } from '../claims/issued-documents'
import { refuse, without, type Call, type Records, type Route, type Row } from '../engine'
import { barcodesOf, concentratorsOf, orderKind, trackHoldings } from '../effects'
import { isInProgress, mergeClaims, splitClaims } from './joined-claims'
import { summarize } from './lines'
import { findOrder } from './order'

/** Lists of devices, with the columns of the order and of the device's number. */
const deviceLists = [
  ['inspection_targets', 'order_id', 'oxy_number'],
  ['electric_discounts', 'order_id', 'oxy_number'],
  ['care_cards', 'patient_id', 'device_number'],
]

/** Moves the portable concentrators to a new order with the same customer and files. */
function split(call: Call): Row {
  const { records, files, input } = call
  // The request names a claim, not an order; the order to split is the one this claim belongs to.
  const claim = records.get('oxygen_claims', input.oxygen_data_id)
  if (!claim) refuse(404, '청구 정보를 찾을 수 없습니다.')
  const order = findOrder(call, claim.order_id)
  const wanted: Row[] = input.product_ids ?? []
  // Collected lines have a negative quantity, so `from: 1` leaves only devices the customer still
  // has.
  const units = concentratorsOf(records.list('order_lines', { order_id: order.num, quantity: { from: 1 } }))
  // `b_product_id` decides if the request has one, else `product_id`. The check `product_id &&`
  // keeps an entry with neither from matching lines that lack a `product_id` too.
  const moving = units.filter((line) =>
    wanted.some(({ b_product_id, product_id }) =>
      b_product_id ? b_product_id === line.b_product_id : product_id && product_id === line.product_id,
    ),
  )
  if (!moving.length) refuse(400, '분리할 휴대용 품목이 없습니다.')
  // With two concentrators, one may move; asking for both ends here, since the old order would
  // keep none.
  if (moving.length === units.length) refuse(400, '원래 주문서에 남을 산소발생기가 없습니다.')

  const settle = trackHoldings(call, order.num)
  // The copy drops its number, timestamps, shop references and document columns, but still carries
  // the old totals until `summarize` runs below.
  const { num } = records.add(
    'orders',
    without(order, 'num', 'created_at', 'updated_at', 'shop_order_number', 'order_key', ...documentColumns),
  )
  for (const { id } of moving) records.change('order_lines', id, { order_id: num })
  for (const [table, owner, device] of deviceLists) {
    // Only rows with a barcode of a moved line change owner; those of the remaining devices stay.
    // For `care_cards` the order's number is in `patient_id`.
    for (const row of records.list(table, { [owner]: order.num, [device]: moving.flatMap(barcodesOf) }))
      records.change(table, row.num, { [owner]: num })
  }
  // Suspensions are copied, not moved, so both orders have them afterwards.
  for (const suspension of records.list('claim_suspensions', { order_id: order.num }))
    records.add('claim_suspensions', { ...without(suspension, 'num'), order_id: num })
  for (const part of [order.num, num]) summarize(records, part)
  // `trackHoldings` was called before the new order existed, so its number is passed here. A merge
  // knows all its orders beforehand and passes none.
  settle({ reason: '주문서 분리' }, num)
  files.copyAll('order', order.num, num)
  const { narrowed, pending } = splitClaims(records, order.num, num)
  // A count of 0 is falsy and drops out in `filter(Boolean)`; with two zeros the message is empty.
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
  // The tables are found by their schema: a column of type `orders`, such as `original_order_id`
  // of `sale_returns`, is a reference to follow. A new table is included once its column is
  // declared that way.
  for (const [name, table] of Object.entries(records.tables)) {
    const references = Object.entries(table.columns ?? {}).filter(([, type]) => type === 'orders')
    for (const [column] of references) {
      for (const row of records.list(name, { [column]: from }))
        records.change(name, row[records.key(name)], { [column]: to })
    }
  }
}

/** Merges orders of one customer into the target. */
function merge(call: Call): Row {
  const { records, files, input } = call
  const target = findOrder(call, input.target_order_id)
  // For target 5 and sources "7", 7 and 5, this gives 7 and 5, and the next line leaves only order
  // 7.
  const nums = [...new Set<number>((input.source_order_ids ?? []).map(Number))]
  const sources = nums.filter((num) => num !== target.num).map((num) => findOrder(call, num))
  if (!sources.length) refuse(400, '병합할 주문서를 선택해주세요.')
  for (const order of [target, ...sources]) {
    if (orderKind(order) !== 'oxygen') refuse(400, '산소 주문서만 병합할 수 있습니다.')
    if (order.is_canceled || order.return_date) {
      refuse(400, '취소되거나 회수된 주문서는 병합할 수 없습니다.')
    }
    // Numbers are compared only if both orders have one, so an order without a number can still be
    // merged.
    if (order.digits && target.digits && order.digits !== target.digits) {
      refuse(400, '인정번호가 다른 고객의 주문서는 병합할 수 없습니다.')
    }
    if (order !== target && hasDocuments(order))
      refuse(409, `발행한 문서가 있는 주문서(${order.num})는 유지할 주문서로만 선택할 수 있습니다.`)
  }
  const settle = trackHoldings(call, target.num, ...sources.map((order) => order.num))
  const counts = { removed: 0, overlaps: 0 }
  for (const { num, comment } of sources) {
    // The claims are merged while those of the source can still be told apart by order number. The
    // source itself is removed last, after its records and files have gone to the target.
    const { removed, overlaps } = mergeClaims(records, target.num, num)
    counts.removed += removed
    counts.overlaps += overlaps
    moveRecords(records, num, target.num)
    for (const { key } of files.list('order', num)) files.change(key, { owner: String(target.num) })
    records.remove('orders', { num })
    // The target keeps its own comment; if it has none, it gets the first one found among the
    // sources. The result is written once, after the loop.
    target.comment ||= comment
  }
  records.change('orders', target.num, { comment: target.comment })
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
    // The kind must be the one being left, so repeating a finished conversion is refused.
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

/**
 * Both conversions set both fields, so nothing of the former kind remains: `private_rental: 1` is
 * what makes an order with a concentrator a plain rental.
 */
export const splitAndMergeRoutes: Route[] = [
  { on: 'POST /separateClaim', required: ['oxygenDataId', 'productIds[]'], run: split },
  { on: 'POST /mergeOrders', required: ['targetOrderId', 'sourceOrderIds[]'], run: merge },
  { on: 'PUT /order/:id/convertToOxygen', run: convert('rental', { rental_type: 'o', private_rental: 0 }) },
  { on: 'PUT /order/:id/convertToRental', run: convert('oxygen', { rental_type: '', private_rental: 1 }) },
]
