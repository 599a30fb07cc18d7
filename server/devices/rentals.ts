/*
 * Lists rentals and extends, pauses, resumes or collects them. A rental is an order here, and its
 * state is kept on that order: `rental_status` 2 means paused, 0 running, and `return_date` marks
 * a collected one. Each of these actions finds the order, refuses what its state does not allow,
 * and only then changes data. Pausing and resuming share `setRentalStatus`, while full and partial
 * returns both go through `collect`.
 */
import {
  monthsLater,
  plainDay,
  refuse,
  unwrapped,
  writableFields,
  type Call,
  type Reply,
  type Route,
  type Row,
} from '../engine'
import { addHistory, barcodesOf, isRentalLine, unitOf } from '../effects'
import { addRentalHistory, collect } from '../orders/collection'
import { pageOf, searchFor } from '../orders/list'
import { changeOrder, findOrder } from '../orders/order'

const kinds: Row = {
  basic: 'rental',
  oxygen: 'oxygen',
  assistance: 'assistance',
  diabetes: 'diabetes',
}

/**
 * The only columns that a request can sort by. The chosen name becomes part of the sort text, so
 * other keys are ignored and the list falls back to the order date.
 */
const sortColumns: Row = { name: 'name', rental_start: 'period_start', rental_end: 'period_end' }

/** Empty filters are sent as null or "". */
const chosen = (value: unknown) => (value === null || value === '' ? undefined : value)

/** Orders of one kind whose period overlaps the requested one. */
function list({ records, sent }: Call): Reply {
  // Filters may be sent inside `params` or directly.
  const wanted: Row = sent.params ?? sent
  const { limit, offset, page } = pageOf({ contents_size: wanted.contentsSize, page: wanted.page })
  // Two periods overlap when each starts no later than the other ends. A rental from 1 to 31 March
  // matches a request for 20 March to 10 April, because 1 March is before 10 April and 31 March is
  // after 20 March. An unknown type selects all four kinds.
  const where = {
    kind: kinds[wanted.type] ?? Object.values(kinds),
    deleted_at: null,
    delivery_status: chosen(wanted.delivery_status),
    rental_status: chosen(wanted.rental_status),
    period_start: { to: plainDay(wanted.endDate) },
    period_end: { from: plainDay(wanted.startDate) },
  }
  const search = searchFor(wanted.rentalSearch)
  const column = sortColumns[wanted.sort_key]
  const direction = wanted.sort_dir === 'desc' ? 'desc' : 'asc'
  // The final `num desc` gives rentals with equal sort values a fixed order, so that they do not
  // jump between pages.
  const rentals = records.list('orders', where, {
    search,
    sort: `${column ? `${column} ${direction}` : 'orderdate desc'}, num desc`,
    limit,
    offset,
  })
  // Uses the same conditions and search as the list, because the number of pages is derived from
  // it.
  const totalItems = records.count('orders', where, search)
  // `period_end` is compared as text: '2025-03-31' sorts before '9999' and is shown, while a value
  // from '9999' on is reported as no end. An empty result still has one page, and 41 rentals at a
  // limit of 20 give three.
  return unwrapped({
    rentals: rentals.map((order) => ({
      num: order.num,
      name: order.name,
      number: order.number,
      product_name: order.product_names ?? '',
      manager: order.manager,
      rental_id: order.rental_id,
      rental_start: order.period_start,
      rental_end: order.rental_end ?? (order.period_end < '9999' ? order.period_end : null),
      diabetes_start: order.diabetes_start ?? null,
      diabetes_end: order.diabetes_end ?? null,
      rental_status: order.rental_status,
      delivery_status: order.delivery_status,
      claim_status: order.claim_display_status,
      orderdate: order.orderdate,
    })),
    totalItems,
    totalPages: Math.max(1, Math.ceil(totalItems / limit)),
    currentPage: page,
  })
}

/** Requests contain the number of the order, of its rental, or both. The two are equal. */
function rentalOf(call: Call): Row {
  // The order number wins when both are sent. A deleted order is refused in the same way as one
  // that does not exist.
  const num = call.input.order_id || call.input.rental_id
  const order = num && call.records.get('orders', num)
  return order && !order.deleted_at ? order : refuse(404, '연결된 대여 주문이 없습니다.')
}

function extend(call: Call): Row {
  const order = rentalOf(call)
  // Whole months from 1 to 120: '2.9' gives 2, 500 gives 120, and a missing, zero or negative
  // value gives 1.
  const months = Math.min(Math.max(Math.trunc(Number(call.input.extend_months)) || 1, 1), 120)
  // Extends from the present end, not from today. The result is stored in `rental_end`, which is
  // read first, so a second extension continues from the first.
  const end = plainDay(order.rental_end ?? order.oxygen_end)
  if (order.rental_status || order.is_canceled) refuse(400, '대여 중인 주문만 연장할 수 있습니다.')
  if (!end) refuse(400, '대여 종료일이 없습니다.')
  const rental_end = monthsLater(end, months)
  changeOrder(call, order.num, { rental_end })
  const memo = `대여 종료일이 ${months}개월 연장되어 ${rental_end}로 변경되었습니다.`
  addRentalHistory(call, order, '연장', memo)
  return { message: '대여가 연장되었습니다.', data: { rental_end } }
}

/** Barcodes of the units that an order has. */
function unitsOf({ records }: Call, order: Row): string[] {
  // Barcodes without a known unit are left out, because the callers write history for each unit.
  return records
    .list('order_lines', { order_id: order.num, quantity: { from: 1 } })
    .filter(isRentalLine)
    .flatMap(barcodesOf)
    .filter((number) => unitOf(records, number))
}

/**
 * Pauses with 2 and resumes with 0. The units and the rental have separate histories, and a
 * resumption is called '재개' in the first and '중지취소' in the second.
 */
function setRentalStatus(call: Call, order: Row, rental_status: 0 | 2): void {
  if (order.is_canceled) refuse(409, '취소된 주문서입니다.')
  call.records.change('orders', order.num, { rental_status })
  const about = { customer: order.name, rental: order.rental_id }
  for (const number of unitsOf(call, order)) addHistory(call, number, rental_status ? '중지' : '재개', about)
  addRentalHistory(call, order, rental_status ? '중지' : '중지취소', '')
}

/** With a return date, the rental ends and all rented goods are collected. Without one, it pauses. */
function stop(call: Call): Row {
  // A collected rental is refused for both uses. The check for an earlier pause applies only to
  // pausing, so a paused rental can still be collected.
  const order = rentalOf(call)
  if (order.return_date) refuse(400, '이미 회수된 대여입니다.')
  if (!call.input.return_date) {
    if (order.rental_status === 2) refuse(400, '이미 중지된 대여입니다.')
    setRentalStatus(call, order, 2)
    return { message: '대여가 중지되었습니다.' }
  }
  const lines = call.records
    .list('order_lines', { order_id: order.num, quantity: { from: 1 } })
    .filter(isRentalLine)
  collect(call, order, lines, call.sent)
  return { message: '대여가 중지되고 회수 등록되었습니다.' }
}

function stopSome(call: Call): Row {
  const order = rentalOf(call)
  const nums: unknown[] = call.input.oxygen_nums ?? []
  // The request names units by their row number, but order lines hold barcodes, so the numbers are
  // translated first.
  const numbers = call.records.list('oxygen_devices', { num: nums }).map((unit) => unit.oxy_number)
  const lines = call.records
    .list('order_lines', { order_id: order.num, quantity: { from: 1 } })
    .filter((line) => barcodesOf(line).some((number) => numbers.includes(number)))
  if (!lines.length) refuse(400, '회수할 산소발생기가 이 대여에 없습니다.')
  collect(call, order, lines, call.sent)
  return { message: '선택한 산소발생기가 회수 등록되었습니다.' }
}

function resume(call: Call): Row {
  const order = findOrder(call, call.input.order_id)
  if (order.return_date) refuse(409, '회수된 대여입니다. 회수등록을 먼저 취소해주세요.')
  // Refusing a rental that is not paused also keeps a repeated request from adding the history
  // entries twice.
  if (order.rental_status !== 2) refuse(400, '중지된 대여가 아닙니다.')
  setRentalStatus(call, order, 0)
  return { message: '대여 중지가 취소되었습니다.' }
}

export const rentalRoutes: Route[] = [
  { on: 'POST /getRentalList', run: list },
  { on: 'POST /extendRental', run: extend },
  {
    on: 'POST /updateRental/:orderId',
    required: ['products[]?'],
    // Only the fields that `writableFields` returns for orders are passed on, not the whole input.
    run: (call) => {
      changeOrder(call, call.input.order_id, writableFields(call, 'orders'))
      return { message: '주문이 수정되었습니다.' }
    },
  },
  { on: 'POST /stopRental', run: stop },
  { on: 'POST /partialStopRental', required: ['oxygenNums[]'], run: stopSome },
  { on: 'POST /cancelStopRental/:orderId', run: resume },
  { on: 'GET /getRentalHistory/:orderId', list: 'rental_history', matchBy: ['order_id'], sort: 'num desc' },
  { on: 'POST /saveRentalHistory', required: ['orderId', 'type'], create: 'rental_history' },
  { on: 'DELETE /deleteRentalHistory/:num', remove: 'rental_history' },
  { on: 'PUT /updateRentalHistoryMemo/:num', update: 'rental_history', only: ['memo'] },
  { on: 'PUT /updateRentalHistoryPaymentStatus/:num', update: 'rental_history', only: ['payment_status'] },
]
