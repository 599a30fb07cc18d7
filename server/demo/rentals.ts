/*
 * Plays out the life of a rental order: its payments, extensions, pause and partial return.
 * addRentPayments records the first payment at once and schedules one extension, which schedules
 * the following one when it runs. An order can change before a scheduled step comes due, so each
 * step reads it again and does nothing if it has been deleted, cancelled or returned.
 */
import { dayText, type Row } from '../engine'
import { ask, workingTime, type Company } from './company'
import { dayAfter, daysBetween } from './days'

const methods = { CMS: 45, 카드: 25, 현금: 20, 가상계좌: 10 }

/** The monthly rent of an order. */
const rentOf = ({ scope }: Company, order: Row): number =>
  scope.records
    .list('order_lines', { order_id: order.num, quantity: { from: 1 } })
    .reduce((sum, line) => sum + (Number(line.rentprice) || 0) * line.quantity, 0)

/** Adds the first monthly payment of a rental and schedules its extensions, each with another payment. */
export function addRentPayments(company: Company, order: Row): void {
  const { scope, random, timeline } = company
  // Drawn once, so the payments of a rental share one method, while the status is drawn anew for
  // each payment.
  const paymentType = random.weighted(methods)
  const base = { orderId: order.num, rentalId: order.rental_id, paymentType }
  const stateOf = (amount: Row) => ({
    ...base,
    ...amount,
    paymentStatus: random.weighted({ 납부: 90, 미납: 6, 대기: 4 }),
  })
  // Rent times quantity, summed over the lines: 61,200 for one device and 21,500 for each of two
  // others give 104,200. A line without a rent counts as 0.
  const first = rentOf(company, order)
  ask(company, 'POST /saveRentalHistory', {
    ...stateOf({ type: '결제', paymentAmount: String(first) }),
    // Midnight, so that an extension on the same day comes later.
    memo: null,
    date: `${order.orderdate} 00:00:00`,
  })

  const extendLater = (end: string) => {
    // Most rentals are extended some days before their end, some only afterwards.
    const day = dayAfter(end, random.isTrue(0.8) ? -random.between(1, 6) : random.between(1, 9))
    timeline.schedule(`${day} ${workingTime(random)}`, () => {
      const now = scope.records.get('orders', order.num)!
      const amount = rentOf(company, now)
      // Leaving here ends the chain, because only a completed extension schedules another. A
      // rental that is paused at this moment gets no further extension from it.
      if (now.deleted_at || now.is_canceled || now.return_date || now.rental_status || !amount) return
      // Counts from the stored end, not from today, so early and late extensions alike add exactly
      // 30 days.
      const next = dayAfter(now.rental_end, 30)
      ask(company, 'POST /updateRental/:orderId', { orderId: now.num, rental_end: next })
      ask(company, 'POST /saveRentalHistory', {
        ...stateOf({ type: '연장', paymentAmount: String(amount) }),
        memo: `대여 종료일이 1개월(30일) 연장되어 ${next}로 변경되었습니다.`,
        date: `${dayText()}T05:00:00.000Z`,
      })
      extendLater(next)
    })
  }
  // A rental of 30 days, first and last included, gives a difference of 29 and is extended.
  if (daysBetween(order.rental_start, order.rental_end) < 40) extendLater(order.rental_end)

  if (random.isTrue(0.08)) schedulePause(company, order)
}

/** Schedules a pause of the rental. */
function schedulePause(company: Company, order: Row): void {
  const { scope, random, timeline } = company
  const start = dayAfter(order.orderdate, random.between(10, 70))
  const isIn = (rental_status: number) => {
    const now = scope.records.get('orders', order.num)!
    return !now.deleted_at && !now.is_canceled && !now.return_date && now.rental_status === rental_status
  }
  timeline.schedule(`${start} 13:10:00`, () => {
    if (!isIn(0)) return
    ask(company, 'POST /stopRental', { orderId: order.num })
    // Planned only after the stop has been requested, so a rental that was never stopped is not
    // resumed.
    timeline.schedule(`${dayAfter(start, random.between(10, 60))} 13:10:00`, () => {
      if (isIn(2)) ask(company, 'POST /cancelStopRental/:orderId', { orderId: order.num })
    })
  })
}

/** Schedules the return of one device before the others. */
export function schedulePartialReturn(company: Company, order: Row): void {
  const { scope, random, timeline } = company
  const day = dayAfter(order.orderdate, random.between(12, 130))
  timeline.schedule(`${day} 15:40:00`, () => {
    const now = scope.records.get('orders', order.num)!
    const lines = scope.records.list('order_lines', { order_id: order.num, quantity: { from: 1 } })
    // At least two lines are needed, so that a device stays with the customer.
    if (now.deleted_at || now.is_canceled || now.return_date || lines.length < 2) return
    const { b_product_id, product_id, quantity } = random.pick(lines)
    ask(company, 'POST /registerReturn', {
      orderId: order.num,
      returnDate: day,
      returnManager: order.manager,
      returnReason: random.pick(['고장', '사용하지 않음', '다른 제품으로 변경']),
      products: [{ b_product_id, product_id, return_quantity: quantity }],
    })
  })
}
