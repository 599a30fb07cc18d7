/*
 * Swaps a rented unit for a free one while the order goes on. `candidates` offers the units to
 * choose from, and single and bulk requests both end in `replace`, which does all its checks
 * before its first change. From there the new number goes to the order line, the inspection
 * targets and the electricity discounts, and the swap is noted in the histories. A bulk request
 * also carries open claims along and reports success or failure for each pair.
 */
import {
  dayText,
  refuse,
  Refusal,
  type Call,
  type Records,
  type Route,
  type Row,
  type Scope,
} from '../engine'
import { barcodesOf, isRented, rentedSentence, trackHoldings, unitOf } from '../effects'
import { addInspections, addRentalHistory } from '../orders/collection'
import { summarize } from '../orders/lines'
import { findOrder } from '../orders/order'
import { isSold, unitKind } from './units'

/** Units that can replace a rented one: of the same kind, and not of the same rental. */
function candidates({ records, input }: Call): Row {
  // `<>` with null is never true in SQL, so units without a rental need their own null test to be
  // offered. The lowest item number is picked for each barcode, so that several stock items with
  // one barcode do not repeat the unit. Without an excluded rental, 0 is compared.
  const data = records.query(
    `select unit.num as oxy_num, unit.*, item.num as product_id, item.name2, item.name3,
       unit.oxy_status = '1' and unit.oxy_rental_name <> '매장' as is_rented,
       json_extract(orders.rest, '$.rental_start') as rental_start,
       json_extract(orders.rest, '$.rental_end') as rental_end,
       (select count(*) from oxygen_devices where rental_id = unit.rental_id) as rental_device_count
     from oxygen_devices unit
     left join orders on orders.num = unit.order_id
     left join stock_items item on item.num =
       (select min(num) from stock_items where bcode = unit.oxy_number)
     where ${unitKind} = ?1 and not ${isSold}
       and (unit.rental_id is null or unit.rental_id <> ?2)
     order by is_rented, unit.oxy_number`,
    [input.kind, Number(input.exclude_rental_id) || 0],
  )
  // Rented units are left out unless `include_rented` is 1. The query returns `is_rented` as a
  // number, which is turned into a boolean for the reply.
  const withRented = Number(input.include_rented) === 1
  return {
    data: data
      .map((unit) => ({ ...unit, is_rented: Boolean(unit.is_rented) }))
      .filter((unit) => withRented || !unit.is_rented),
  }
}

/** Changes the unit in open claims of an order and marks them. Completed claims keep their unit. */
export function renumberClaims(records: Records, order_id: number, from: string, to: string): void {
  for (const claim of records.list('oxygen_claims', { order_id, status: { not: '청구완료' } })) {
    // A claim can hold the old number as its home unit, its mobile unit or both. Only the matching
    // columns are changed: with A1 at home and B2 mobile, replacing A1 leaves B2 alone.
    const sides = ['home_oxygen_number', 'mobile_oxygen_number'].filter((name) => claim[name] === from)
    if (!sides.length) continue
    const numbers = Object.fromEntries(sides.map((name) => [name, to]))
    records.change('oxygen_claims', claim.num, { ...numbers, device_replaced: 1 })
  }
}

/** Inspections and electricity discounts continue with the new unit. */
function renumberTargets(records: Records, order_id: number, from: string, unit: Row): void {
  // The column that holds the unit's name differs by table. Only rows of this order are changed,
  // so entries of the same unit under other orders keep their number.
  const lists = { inspection_targets: 'oxy_name', electric_discounts: 'product_name' }
  for (const [table, name] of Object.entries(lists)) {
    for (const { num } of records.list(table, { order_id, oxy_number: from }))
      records.change(table, num, { oxy_number: unit.oxy_number, [name]: unit.oxy_name })
  }
}

/** Replaces a unit of a rental with a free one. The rental continues. */
function replace(scope: Scope, order: Row, from: string, to: string, reason: string): void {
  const { records } = scope
  if (order.is_canceled) refuse(409, '취소된 주문서의 산소발생기는 교체할 수 없습니다.')
  const unit = unitOf(records, to) ?? refuse(404, `산소발생기(${to})를 찾을 수 없습니다.`)
  const lines = records.list('order_lines', { order_id: order.num, quantity: { from: 1 } })
  const line = lines.find((line) => barcodesOf(line).includes(from))
  if (!line) refuse(404, `이 주문서에서 산소발생기(${from})를 찾을 수 없습니다.`)
  // This also refuses replacing a unit with itself, since `from` was just found on one of these
  // lines.
  if (lines.flatMap(barcodesOf).includes(to)) refuse(409, `이미 주문에 있는 산소발생기입니다. (${to})`)
  // Checked before the first change: `replaceMany` continues after a refusal, without undoing anything.
  if (isRented(unit)) refuse(409, rentedSentence(unit))
  // A stock item is optional. Without one, the line keeps its product fields and takes only the
  // name and number of the unit.
  const item = records.first('stock_items', { bcode: to })
  // Must come before the line is changed, and `settle` after it, so that the swap lies between the
  // two calls.
  const settle = trackHoldings(scope, order.num)
  records.change('order_lines', line.id, {
    ...(item && { b_product_id: item.num, product_id: null, name2: item.name2, code: item.code }),
    name3: item?.name3 ?? unit.oxy_name,
    bcode: to,
    options: { ...line.options, bcode: barcodesOf(line).map((number) => (number === from ? to : number)) },
  })
  // Existing targets move to the new unit before `addInspections` is called with the old number,
  // which is the unit that leaves the order. In the other order, targets just added under the old
  // number could be renamed as well.
  renumberTargets(records, order.num, from, unit)
  addInspections(scope, order, [from], dayText(), null)
  summarize(records, order.num)
  // Without a reason the note reads 'A1 → B2 (교체)'.
  const swap = `${from} → ${to} (${reason || '교체'})`
  settle({ reason: '산소발생기 교체', out: '교체', back: '교체', notes: swap })
  addRentalHistory(scope, order, '기타', `산소발생기 교체: ${swap}`)
}

function replaceOne(call: Call): Row {
  const { order_id, old_barcode, new_barcode, reason } = call.input
  const order = findOrder(call, order_id)
  // A missing value becomes an empty text here, not the word 'undefined'.
  replace(call, order, String(old_barcode ?? ''), String(new_barcode ?? ''), String(reason ?? ''))
  return { message: '산소발생기가 교체되었습니다.' }
}

/** A refused pair does not affect the others. */
function replaceMany(call: Call): Row {
  const { records, input } = call
  const results = { success: [] as Row[], failed: [] as Row[] }
  for (const { oxygenNum, newOxygenNum } of (input.replace_items ?? []) as Row[]) {
    // Both units are read inside the loop, not up front, so that a pair is judged by the state
    // that earlier pairs have left.
    const from = records.get('oxygen_devices', oxygenNum)
    const to = records.get('oxygen_devices', newOxygenNum)
    // Built before the checks, so that a failed pair is also reported with the numbers that could
    // be found.
    const pair = { oxygenNum, newOxygenNum, oldOxyNumber: from?.oxy_number, newOxyNumber: to?.oxy_number }
    try {
      if (!from || !to) refuse(404, '산소발생기를 찾을 수 없습니다.')
      if (!from.order_id) refuse(404, '연결된 대여 주문이 없습니다.')
      replace(call, findOrder(call, from.order_id), from.oxy_number, to.oxy_number, '')
      // Reached only when the swap went through, so a refused pair leaves its claims unchanged.
      renumberClaims(records, from.order_id, from.oxy_number, to.oxy_number)
      results.success.push(pair)
    } catch (error) {
      // Only refusals count as a failed pair. Any other error ends the whole request.
      if (!(error instanceof Refusal)) throw error
      results.failed.push({ ...pair, error: error.message })
    }
  }
  return { results }
}

export const replacementRoutes: Route[] = [
  { on: 'GET /getReplaceableOxygens', run: candidates },
  { on: 'POST /replaceOxygenItem', run: replaceOne },
  { on: 'POST /bulkReplaceOxygenItems', required: ['replaceItems[]'], run: replaceMany },
]
