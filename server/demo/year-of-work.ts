/*
 * Builds a year of business in buffered records and writes them out at the end. `addYearOfWork`
 * first creates goods, institutions and customers, then puts restocking, orders and office work on
 * the timeline, and replays them by time. The steps after the replay build on the records it
 * produced. All steps share one `company` object, including its seeded `random`, so moving a step
 * changes what the later ones draw.
 */
import { BufferedRecords, inThePast, type Scope } from '../engine'
import { changeItem, moveStock } from '../effects'
import { addBankLog, addCardAccount, addCardLog, addLedger } from './bank-log'
import { Random } from './random'
import { addCustomers } from './clients'
import type { Company } from './company'
import { dayAfter, weekdayOf } from './days'
import { Timeline } from './timeline'
import { addGoods, scarce } from './goods'
import { addInstitutions } from './institutions'
import { addFolders, addInsurerRows } from './insurer'
import { addTodaysWork, RECENT_ORDERS, scheduleRecentOrders } from './recent'
import { removeSomeClients, scheduleOfficeWork } from './office'
import { addInsurerProducts, addUnits, planOrder } from './order-kinds'
import { scheduleOrder } from './orders'
import { addOxygenCare } from './oxygen-care'
import { addCompanyDocuments } from './documents'
import { showClaimStages } from './shown-stages'
import { addTransfers } from './transfers'

interface Size {
  clients: number
  /**
   * Includes the `RECENT_ORDERS`, which are left to `scheduleRecentOrders`.
   */
  orders: number
}

/** Sorted days of the orders: more in recent months, fewer on Saturdays, hardly any on Sundays. */
function orderDays({ random, timeline }: Company, count: number): string[] {
  const days: string[] = []
  while (days.length < count) {
    // The exponent pulls the draw towards today: 0.5 becomes about 0.42, which is 154 days ago
    // instead of 182.
    const day = dayAfter(timeline.today, -Math.ceil(364 * random.next() ** 1.25))
    // The list holds the chance of rejecting a day, with Sunday first. A rejected day is drawn
    // again, so the result still has `count` days.
    if (!random.isTrue([0.97, 0, 0, 0, 0, 0, 0.75][weekdayOf(day)])) days.push(day)
  }
  return days.sort()
}

/** Schedules deliveries of scarce goods every Monday. */
function scheduleRestocking({ scope, timeline, goods }: Company, plenty: number): void {
  for (let days = 364; days > 0; days--) {
    const day = dayAfter(timeline.today, -days)
    if (weekdayOf(day) !== 1) continue
    timeline.schedule(`${day} 08:30:00`, () => {
      for (const { num, safety, pieces_per_box = 1 } of goods.values()) {
        // A change is counted in boxes: with a safety stock of 10, 4 pieces per box and `plenty`
        // 2, ceil(30 / 4) × 2 = 16.
        const change = Math.ceil((safety * 3) / pieces_per_box) * plenty
        const { all_quantity } = scope.records.get('stock_items', num)!
        // The quantity is read when the event runs, so it reflects the sales replayed up to that
        // morning.
        if (all_quantity < safety * 2) moveStock(scope, num, { change, reason: '발주 입고' })
      }
    })
  }
}

/** Creates the records of a company that has worked for a year. */
export function addYearOfWork(stored: Scope, seed: number, { clients, orders }: Size): void {
  const records = new BufferedRecords(stored.records)
  const random = new Random(seed)
  const timeline = new Timeline()
  const staff = records.list('staff', { userId: { not: 'test' } }).map(({ name }) => name)
  // `files` is bound to the same buffered records, and the first of the staff acts as the user.
  // With more than 1,000 orders, `documentsSince` is only ten days ago instead of a year.
  const company: Company = {
    scope: { ...stored, records, files: stored.files.of(records), user: { ...stored.user, name: staff[0] } },
    random,
    timeline,
    staff,
    customers: [],
    goods: new Map(),
    institutions: [],
    issuedDocuments: 0,
    documentsSince: dayAfter(timeline.today, orders > 1000 ? -10 : -365),
  }
  // Stock grows with the number of orders: 1,500 orders give 3.
  const plenty = Math.ceil(orders / 600)

  // This day lies before the earliest possible order, 364 days ago.
  inThePast(`${dayAfter(timeline.today, -370)} 09:00:00`, () => {
    for (const item of addGoods(company.scope, plenty)) company.goods.set(item.name4, item)
    company.institutions = addInstitutions(company)
    addCompanyDocuments(company)
    addInsurerProducts(company)
  })
  company.customers = addCustomers(company, clients)
  inThePast(`${dayAfter(timeline.today, -369)} 09:30:00`, () => addUnits(company))
  scheduleRestocking(company, plenty)

  // Some clients never order.
  const willCome = clients * 0.93
  // Customers below this index have ordered already.
  let known = 0
  for (const [index, day] of orderDays(company, orders - RECENT_ORDERS).entries()) {
    // The chance of a new customer is the number still to come divided by the orders left: 60
    // customers and 400 orders give 0.15. The first order has to take a new one, since nobody is
    // known yet.
    const isFirst = !known || (known < willCome && random.isTrue((willCome - known) / (orders - index)))
    const customer = company.customers[isFirst ? known++ : random.between(0, known - 1)]
    scheduleOrder(company, customer, day, planOrder(company, customer, day, isFirst))
  }
  scheduleRecentOrders(company)
  scheduleOfficeWork(company)
  // Orders and office work take effect only here, so whatever reads their results has to come
  // later.
  timeline.replay()

  // Set after the replay, so that the past year's sales and deliveries cannot alter these
  // quantities.
  for (const [model, quantity] of Object.entries(scarce)) {
    changeItem(company.scope, company.goods.get(model)!.num, { quantity }, { reason: '재고 실사' })
  }
  addTodaysWork(company)
  removeSomeClients(company)
  // Reads claims and rejections, so it has to follow the steps that create them.
  showClaimStages(company)
  addOxygenCare(company)
  addInsurerRows(company)
  addFolders(company)
  addBankLog(company)
  addCardAccount(company)
  addCardLog(company)
  addLedger(company)
  addTransfers(company)
  // Has to stay last: rows added to the buffer afterwards would not be written.
  records.write()
}
