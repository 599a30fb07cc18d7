import { Draft, inThePast, type Scope } from '../engine'
import { changeItem, moveStock } from '../effects'
import { ownLines, requestRepair, requestReturn } from './after-sales'
import { addBankLog, addCardLog, addLedger } from './bank-log'
import { Chance } from './chance'
import { showClaimStages } from './claims'
import { addCustomer, addCustomers, type Need } from './clients'
import { ask, type Company } from './company'
import { dayAfter } from './days'
import { Diary } from './diary'
import { addGoods, scarce } from './goods'
import { addInstitutions } from './institutions'
import { addFolders, addInsurerRows } from './insurer'
import { addTransfers } from './transfers'
import { addInsurerProducts, addUnits, planOrder } from './order-kinds'
import { trashOrder } from '../orders/order'
import { lineOf, noteOrder } from './orders'
import { addOxygenCare } from './oxygen-care'
import { addCompanyPapers } from './papers'
import { inventPhone } from './people'

export interface Size {
  clients: number
  orders: number
}

/**
 * What some customers of the last days came for, so that today shows a bit of everything, and oxygen claims at each of
 * their first stages: how many days ago, the need, and the eligibility where it matters.
 */
const lately: [number, Need, string?][] = [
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

/** The days of the orders, in order: more of them lately, few on Saturdays, next to none on Sundays. */
function orderDays({ chance, diary }: Company, count: number): string[] {
  const weekday = (day: string) => new Date(day).getUTCDay()
  const days: string[] = []
  while (days.length < count) {
    const day = dayAfter(diary.today, -Math.ceil(364 * chance.next() ** 1.4))
    if (!chance.isTrue([0.97, 0, 0, 0, 0, 0, 0.75][weekday(day)])) days.push(day)
  }
  return days.sort()
}

/** On Mondays the store is filled up again. */
function noteDeliveries({ scope, diary, goods }: Company, plenty: number): void {
  for (let days = 364; days > 0; days--) {
    const day = dayAfter(diary.today, -days)
    if (new Date(day).getUTCDay() !== 1) continue
    diary.note(`${day} 08:30:00`, () => {
      for (const { num, safety, pieces_per_box = 1 } of goods.values()) {
        const change = Math.ceil((safety * 3) / pieces_per_box) * plenty
        const { all_quantity } = scope.records.get('stock_items', num)!
        if (all_quantity < safety * 2) moveStock(scope, num, { change, reason: '발주 입고' })
      }
    })
  }
}

/** Something came back today, something broke, and an order had been taken by mistake. */
function addTodaysRequests(company: Company): void {
  const { records } = company.scope
  const lately = {
    delivery_status: 1,
    deleted_at: null,
    orderdate: { from: dayAfter(company.diary.today, -25) },
  }
  const [order, other, mistake] = records
    .list('orders', { ...lately, kind: 'normal' })
    .filter((order) => !records.first('sale_returns', { original_order_id: order.num }))
    .filter((order) => ownLines(company, order).length)
  if (!mistake) return
  requestReturn(company, order, ownLines(company, order), [4, '사이즈가 맞지 않음'])
  requestRepair(company, other, ownLines(company, other)[0], '전원이 켜지지 않음')
  trashOrder(company.scope, mistake.num)
}

/** Two people of one name bought the same thing and pay the same way: only the telephone tells whose deposit came. */
function addNamesakes(company: Company): void {
  const item = company.goods.get('DH-F1')!
  for (const days of [6, 5]) {
    const day = dayAfter(company.diary.today, -days)
    const customer = addCustomer(company, day, 'sale', { name: '김영수', eligibility: '일반' })
    const fields = { payment: '가상계좌', phone1: inventPhone(company.chance) }
    noteOrder(company, customer, day, { fields, lines: () => [lineOf(item)] })
  }
}

/** Some rentals are over; somebody is on the way to fetch the devices. */
function sendForCollection({ scope, diary }: Company): void {
  const running = { kind: 'rental', delivery_status: 1, orderdate: { to: dayAfter(diary.today, -30) } }
  for (const { num } of scope.records.list('orders', running, { limit: 3 })) {
    scope.records.change('orders', num, { delivery_status: 3 })
  }
}

/** Some customers have the portable concentrator on an order of its own. */
function splitOrders(company: Company): void {
  const { records } = company.scope
  const claims = records.list('oxygen_claims', { status: '청구정보저장' })
  const joint = claims.filter(({ receipt_type }) => receipt_type === '동시접수')
  for (const { num, order_id } of joint.slice(0, 3)) {
    const lines = records.list('order_lines', { order_id, quantity: { from: 1 } })
    const productIds = lines.filter(({ name2 }) => name2 === '휴대용')
    if (productIds.length) ask(company, 'POST /separateClaim', { oxygenDataId: num, productIds })
  }
}

/** Makes a company that has been at work for a year, up to today. */
export function addYearOfWork(stored: Scope, seed: number, { clients, orders }: Size): void {
  const records = new Draft(stored.records)
  const chance = new Chance(seed)
  const diary = new Diary()
  const staff = records.list('staff', { userId: { not: 'test' } }).map(({ name }) => name)
  const company: Company = {
    scope: { ...stored, records, files: stored.files.of(records), user: { ...stored.user, name: staff[0] } },
    ...{ chance, diary, staff },
    ...{ customers: [], goods: new Map(), institutions: [], issuedPapers: 0 },
    keepsPapersSince: dayAfter(diary.today, orders > 1000 ? -10 : -365),
  }
  const plenty = Math.ceil(orders / 600)

  inThePast(`${dayAfter(diary.today, -370)} 09:00:00`, () => {
    for (const item of addGoods(company.scope, plenty)) company.goods.set(item.name4, item)
    company.institutions = addInstitutions(company)
    addCompanyPapers(company)
    addInsurerProducts(company)
  })
  company.customers = addCustomers(company, clients)
  inThePast(`${dayAfter(diary.today, -369)} 09:30:00`, () => addUnits(company))
  noteDeliveries(company, plenty)

  // Some clients never order, all others come once before they come again.
  const willCome = clients * 0.93
  let known = 0
  for (const [index, day] of orderDays(company, orders - lately.length).entries()) {
    const isFirst = !known || (known < willCome && chance.isTrue((willCome - known) / (orders - index)))
    const customer = company.customers[isFirst ? known++ : chance.between(0, known - 1)]
    noteOrder(company, customer, day, planOrder(company, customer, day, isFirst))
  }
  for (const [days, need, eligibility] of lately) {
    const day = dayAfter(diary.today, -days)
    const customer = addCustomer(company, dayAfter(day, -1), need, { eligibility })
    noteOrder(company, customer, day, planOrder(company, customer, day, true))
  }
  addNamesakes(company)
  diary.playBack()

  for (const [model, quantity] of Object.entries(scarce)) {
    changeItem(company.scope, company.goods.get(model)!.num, { quantity }, { reason: '재고 실사' })
  }
  sendForCollection(company)
  addTodaysRequests(company)
  splitOrders(company)
  showClaimStages(company)
  addOxygenCare(company)
  addInsurerRows(company)
  addFolders(company)
  addBankLog(company)
  addCardLog(company)
  addLedger(company)
  addTransfers(company)
  records.write()
}
