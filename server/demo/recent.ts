/*
 * Gives the demo company the recent orders and open tasks that random orders might not produce.
 * The work has two phases that share the company's records. scheduleRecentOrders schedules orders
 * of fixed ages, counted back from the timeline's today, some with prescriptions placed so that
 * they end around today. addTodaysWork then acts at once on the orders, claims and customers it
 * finds, so it must run after the scheduled orders have been stored. Several of its steps send
 * requests through ask, backdated with inThePast where the age of a record matters.
 */
import { inThePast, type Row } from '../engine'
import { cancelOrder, trashOrder } from '../orders/order'
import { ownLines, requestRepair, requestReturn } from './after-sales'
import { rejections } from './claim-steps'
import { addCustomer, type Need } from './clients'
import { ask, type Company } from './company'
import { dayAfter, monthsOn } from './days'
import { planOrder, planTherapy } from './order-kinds'
import { issueOrderDocument } from './order-documents'
import { lineOf, scheduleOrder } from './orders'
import { inventName, inventPhone } from './people'

/**
 * Orders of the last days, so that today has examples of everything, and oxygen claims at each of their first stages:
 * days ago, need, and eligibility where it matters.
 */
const recentOrders: [number, Need, string?][] = [
  [14, 'assistive', '일반'],
  [11, 'assistive', '기초'],
  [9, 'diabetes', '일반'],
  [6, 'diabetes', '기초'],
  [5, 'diabetes', '일반'],
  [3, 'diabetes', '차상위'],
  [2, 'diabetes', '기초'],
  [36, 'oxygen', '기초'],
  [35, 'oxygen', '기초'],
  [8, 'oxygen', '일반'],
  [7, 'oxygen', '차상위'],
  [5, 'oxygen', '일반'],
  [4, 'oxygen', '차상위'],
  [2, 'oxygen', '일반'],
  [1, 'oxygen', '기초'],
  [1, 'oxygen', '일반'],
  [0, 'sale'],
  [0, 'oxygen', '일반'],
  [0, 'diabetes'],
  [0, 'care'],
  [0, 'assistive'],
  [0, 'diabetes'],
  [0, 'sale'],
  [0, 'oxygen', '기초'],
  [0, 'care'],
  [0, 'sale'],
]

export const RECENT_ORDERS = recentOrders.length

/** Schedules the orders that must exist, whatever the random ones are. */
export function scheduleRecentOrders(company: Company): void {
  for (const [days, need, eligibility] of recentOrders) {
    // A negative count goes back in time: for 14 the order falls 14 days before today and the
    // customer is added the day before that. isCertain stands after the spread, so it overrides
    // the planner's value.
    const day = dayAfter(company.timeline.today, -days)
    const customer = addCustomer(company, dayAfter(day, -1), need, { eligibility })
    scheduleOrder(company, customer, day, { ...planOrder(company, customer, day, true), isCertain: true })
  }
  scheduleNamesakes(company)
  scheduleExpiring(company)
  scheduleRenewals(company)
  scheduleOverdueRentals(company)
  scheduleManufacturerOrders(company)
  scheduleOtherSales(company)
}

/** Sales to people who are not clients: one over the counter, one with a care certificate number. */
function scheduleOtherSales(company: Company): void {
  const { random, timeline, goods, staff } = company
  // Both sales share this record and its one phone number. These people do not go through
  // addCustomer, so the record itself must carry the client's fields.
  const somebody = { phone1: inventPhone(random), phone2: '', address: '', guard_name: '', manager: staff[0] }
  for (const [days, client] of [
    [16, { ...somebody, name: '매장 판매', number: '' }],
    [12, { ...somebody, name: inventName(random), number: 'L0077120345' }],
  ] as const) {
    const plan = {
      isCertain: true,
      fields: { delivery_method: 1, payment: '카드' },
      lines: () => [lineOf(goods.get('DH-F1')!)],
    }
    scheduleOrder(company, { need: 'sale', client }, dayAfter(timeline.today, -days), plan)
  }
}

/** Orders that manufacturers have delivered: days ago, and the model. The older ones are paid. */
const manufacturerOrders: [number, string][] = [
  [29, 'DB-3M'],
  [27, 'NW-20'],
  [25, 'DM-A'],
  [24, 'DB-2M'],
  [20, 'DM-A'],
  [18, 'NW-20'],
  [17, 'DB-3M'],
  [13, 'DM-A'],
  [11, 'DB-2M'],
  [8, 'DH-F1'],
  [7, 'DM-A'],
  [5, 'DB-3M'],
  [4, 'DH-F1'],
  [2, 'DB-2M'],
  [1, 'DM-A'],
  [0, 'DB-3M'],
]

function scheduleManufacturerOrders(company: Company): void {
  const { timeline, goods, scope } = company
  for (const [days, model] of manufacturerOrders) {
    const day = dayAfter(timeline.today, -days)
    const customer = addCustomer(company, dayAfter(day, -1), 'care', { eligibility: '일반' })
    scheduleOrder(company, customer, day, {
      isCertain: true,
      fields: { delivery_method: 3 },
      lines: () => [lineOf(goods.get(model)!)],
      // The order of 13 days ago is cancelled. Those of 15 or more days ago get deposit_done on
      // each line, and the others are left as they are.
      then({ num, manager }) {
        if (days === 13) cancelOrder(scope, num, { reason: '고객 변심', manager })
        if (days < 15) return
        for (const { id } of scope.records.list('order_lines', { order_id: num }))
          scope.records.change('order_lines', id, { deposit_done: 1 })
      },
    })
  }
}

/** Therapies whose prescription was renewed some weeks ago. */
function scheduleRenewals(company: Company): void {
  const day = dayAfter(company.timeline.today, -130)
  for (const days of [52, 60, 68]) {
    const customer = addCustomer(company, day, 'oxygen', { eligibility: '일반' })
    // For 52, start lies twelve months before the day 51 days ago, so a year from start ends
    // exactly 52 days ago. The order itself, 130 days ago, falls while that year still runs.
    const start = monthsOn(dayAfter(company.timeline.today, 1 - days), -12)
    scheduleOrder(company, customer, day, { ...planTherapy(company, customer, day, start), isCertain: true })
  }
}

/** Rentals that ended some days ago and have not been extended. */
function scheduleOverdueRentals(company: Company): void {
  const { timeline, goods } = company
  for (const [days, model] of [
    [32, 'DB-2M'],
    [35, 'DM-A'],
  ] as const) {
    const day = dayAfter(timeline.today, -days)
    const customer = addCustomer(company, day, 'care', { eligibility: '일반' })
    // Adding 29 days makes 30 with the first one counted. A rental begun 32 days ago thus ended 3
    // days ago, and one begun 35 days ago ended 6 days ago.
    const fields = { rental_start: day, rental_end: dayAfter(day, 29) }
    scheduleOrder(company, customer, day, {
      fields,
      lines: () => [lineOf(goods.get(model)!, { rent: true })],
    })
  }
}

/** Prescriptions that expire soon or have just expired. One patient has no phone number for the notice. */
function scheduleExpiring(company: Company): void {
  const { today } = company.timeline
  const day = dayAfter(today, -65)
  // Days left until the end, negative once it has passed, then the phone number. Only the row with
  // 13 passes an empty phone; the others leave it undefined.
  for (const [days, phone] of [[30], [13, ''], [7], [1], [-2], [-3]] as [number, string?][]) {
    const customer = addCustomer(company, day, 'oxygen', { eligibility: '일반', phone })
    // The extra day makes the year end exactly on the wanted day: with 30, start is twelve months
    // before the 31st day from today.
    const start = monthsOn(dayAfter(today, days + 1), -12)
    scheduleOrder(company, customer, day, { ...planTherapy(company, customer, day, start), isCertain: true })
  }
}

/** Returns and repairs, one at each step, and deleted orders. */
function addReturnsAndRepairs(company: Company): void {
  const { records } = company.scope
  const { today } = company.timeline
  const lately = {
    delivery_status: 1,
    deleted_at: null,
    is_canceled: 0,
    orderdate: { from: dayAfter(today, -60) },
  }
  // Orders that already have a return or a repair are left out, so that the lookups by order
  // number below find the row of the request made here.
  const fresh = records
    .list('orders', { ...lately, kind: 'normal' })
    .filter(({ num }) => !records.first('sale_returns', { original_order_id: num }))
    .filter(({ num }) => !records.first('after_service_orders', { order_id: num }))
    .filter((order) => ownLines(company, order).length)
  // Five steps use two orders each and the deletion uses two more, which makes 12. With fewer,
  // nothing at all is added.
  if (fresh.length < 12) return
  for (const step of [0, 1, 2, 3, 4]) {
    const [returned, broken] = fresh.splice(-2)
    // The step is also the age in days, so the request that has reached step 3 was made 3 days
    // ago. Step 0 stays as it was requested today.
    inThePast(`${dayAfter(today, -step)} 00:10:00`, () => {
      requestReturn(company, returned, ownLines(company, returned))
      requestRepair(company, broken, ownLines(company, broken)[0])
      if (!step) return
      const { return_id: returnOrderId } = records.first('sale_returns', { original_order_id: returned.num })!
      const { as_id: asOrderId } = records.first('after_service_orders', { order_id: broken.num })!
      ask(company, 'POST /changeReturnOrderStatus', { returnOrderId, returnStatus: step })
      ask(company, 'PUT /updateAsStatus', { asOrderId, asStatus: step })
    })
  }
  for (const { num } of fresh.splice(-2)) trashOrder(company.scope, num)
}

/** Two customers with the same name, item and payment method: only the phone number shows whose deposit arrived. */
function scheduleNamesakes(company: Company): void {
  const item = company.goods.get('DH-F1')!
  for (const days of [6, 5]) {
    const day = dayAfter(company.timeline.today, -days)
    const customer = addCustomer(company, day, 'sale', { name: '김영수', eligibility: '일반' })
    const fields = { payment: '가상계좌', phone1: inventPhone(company.random) }
    scheduleOrder(company, customer, day, { fields, lines: () => [lineOf(item)] })
  }
}

/** Rentals whose devices are being collected. */
function startCollections({ scope, timeline }: Company): void {
  const running = { kind: 'rental', delivery_status: 1, orderdate: { to: dayAfter(timeline.today, -30) } }
  for (const { num } of scope.records.list('orders', running, { limit: 3 })) {
    scope.records.change('orders', num, { delivery_status: 3 })
  }
}

/** Some customers have a separate order for the portable concentrator. */
function splitOrders(company: Company): void {
  const { records } = company.scope
  const claims = records.list('oxygen_claims', { status: '청구정보저장' })
  const joint = claims.filter(({ receipt_type }) => receipt_type === '동시접수')
  for (const { num, order_id } of joint.slice(0, 3)) {
    const lines = records.list('order_lines', { order_id, quantity: { from: 1 } })
    const productIds = lines.filter(({ name2 }) => name2 === '휴대용')
    // An order with only one of the two units cannot be split.
    if (productIds.length && productIds.length < lines.length) {
      ask(company, 'POST /separateClaim', { oxygenDataId: num, productIds })
    }
  }
}

/** Virtual accounts of the last days, one in each state. */
function addVirtualAccounts(company: Company): void {
  const { records } = company.scope
  const { today } = company.timeline
  if (!records.count('virtual_account_numbers')) return
  const wanted: [days: number, state: string, item: string][] = [
    [9, 'expired', '기타'],
    [4, 'paid', '비급여'],
    [3, 'paid', '본인부담금'],
    [2, 'unpaid', '비급여'],
    [1, 'refused', '본인부담금'],
    [0, 'waiting', '비급여'],
  ]
  const customers = company.customers.filter(({ client }) => client.phone1)
  for (const [index, [days, state, payitemnm]] of wanted.entries()) {
    // Taking every second customer gives the six accounts to six different entries, and needs at
    // least 11 customers with a phone number.
    const { name, phone1 } = customers[index * 2].client
    const day = dayAfter(today, -days)
    inThePast(`${day} 00:15:00`, () => {
      // The expired account is made 9 days ago for 5 days, so its time ran out 4 days ago. The
      // others get 14 days, so even the one of 4 days ago has 10 left. The amounts rise from
      // 35,000 to 97,500, and no two are equal.
      ask(company, 'POST /virtualaccount/create', {
        cusnm: name,
        mobile: phone1,
        payitemnm,
        payamt: 35_000 + index * 12_500,
        vano: '신규생성',
        edate: dayAfter(day, state === 'expired' ? 5 : 14),
      })
      // The new account is recognised by having the highest REGSEQ, so nothing else may create one
      // in between.
      const [{ REGSEQ: vkey }] = records.list('virtual_accounts', {}, { sort: 'REGSEQ desc', limit: 1 })
      if (state === 'waiting') return
      const refused = { RESULTCD: 'E104', RESULTMSG: '휴대폰 번호 형식 오류' }
      // Only the refused account gets the error. The unpaid, expired and paid ones get D000, and a
      // deposit follows for the paid ones alone.
      records.change('virtual_accounts', vkey, state === 'refused' ? refused : { RESULTCD: 'D000' })
      if (state === 'paid') ask(company, 'POST /virtualaccount/simulateDeposit', { vkey })
    })
  }
}

/** Issues an invoice, a receipt and a statement today. */
function issueTodaysDocuments(company: Company): void {
  const { timeline, scope } = company
  const sold = scope.records
    .list('orders', {
      kind: 'normal',
      deleted_at: null,
      is_canceled: 0,
      orderdate: { from: dayAfter(timeline.today, -20) },
    })
    .filter((order) => !order.tax_invoice && !order.cash_receipt && !order.statement_mgt_key)
    .filter((order) => ownLines(company, order).length)
  inThePast(timeline.now, () => {
    for (const [index, wanted] of (['invoice', 'receipt', 'statement'] as const).entries()) {
      // Each document goes to a different order. With fewer than three suitable sales, the last
      // documents are not issued.
      if (sold[index]) issueOrderDocument(company, sold[index], wanted)
    }
  })
}

/** Claims that the insurer has rejected since yesterday, each for another reason. */
function addRejections(company: Company): void {
  const { records } = company.scope
  // A claim with neither end date counts as not over, because comparing a missing value with a
  // date text gives false.
  const isOver = (claim: Row) => (claim.home_end_date ?? claim.mobile_end_date) < company.timeline.today
  const oxygen = records.list('oxygen_claims', { status: '청구등록' }).filter(isOver).slice(-3)
  const diabetes = records.list('diabetes_claims', { status: '청구등록' }).slice(-1)
  for (const [index, { num, order_id: orderId, payment_days }] of [...oxygen, ...diabetes].entries()) {
    // Reasons are assigned by position, so rejections needs an entry for each of up to four
    // claims, three for oxygen and one for diabetes.
    const [rejectCategory, rejectReason] = rejections[index]
    const claimType = payment_days ? 'diabetes' : 'oxygen'
    ask(company, 'POST /claimReject', { orderId, claimType, claimDataId: num, rejectCategory, rejectReason })
  }
}

/** Adds the open tasks of today. */
export function addTodaysWork(company: Company): void {
  startCollections(company)
  addReturnsAndRepairs(company)
  splitOrders(company)
  addRejections(company)
  addVirtualAccounts(company)
  issueTodaysDocuments(company)
}
