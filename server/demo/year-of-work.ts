import { Draft, inThePast, type Scope } from '../engine'
import { changeItem, moveStock } from '../effects'
import { Chance } from './chance'
import { showClaimStages } from './claims'
import { addClients } from './clients'
import type { Company } from './company'
import { dayAfter, Diary } from './diary'
import { addGoods, scarce } from './goods'
import { addUnits, planOrder } from './order-kinds'
import { noteOrder } from './orders'

export interface Size {
  clients: number
  orders: number
}

/** Days back from today, rising to 0: every day has orders, Saturdays few and Sundays next to none. */
function orderDays({ chance, diary }: Company, count: number): string[] {
  const weekday = (day: string) => new Date(day).getUTCDay()
  const days: string[] = Array.from({ length: Math.min(7, Math.ceil(count / 40)) }, () => diary.today)
  while (days.length < count) {
    const day = dayAfter(diary.today, -chance.between(1, 364))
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
      for (const { num, safety } of goods.values()) {
        const { quantity } = scope.records.get('stock_items', num)!
        if (quantity < safety * 2) moveStock(scope, num, { change: safety * 3 * plenty, reason: '발주 입고' })
      }
    })
  }
}

/** Makes a company that has been at work for a year, up to today. */
export function addYearOfWork(stored: Scope, seed: number, size: Size): void {
  const records = new Draft(stored.records)
  const scope = { ...stored, records }
  const chance = new Chance(seed)
  const diary = new Diary()
  const staff = records.list('staff', { userId: { not: 'test' } }).map(({ name }) => name)
  const company: Company = { scope, chance, diary, staff, customers: [], goods: new Map(), institutions: [] }
  const plenty = Math.ceil(size.orders / 600)
  inThePast(`${dayAfter(diary.today, -365)} 09:00:00`, () => {
    for (const item of addGoods(scope, plenty)) company.goods.set(item.model ?? item.name4, item)
  })
  company.customers = addClients(scope, company, size.clients)
  inThePast(`${dayAfter(diary.today, -365)} 09:30:00`, () => addUnits(company))
  company.institutions = scope.allRecords
    .list('institutions', { companykey: [32, scope.company] })
    .map((row) => row.company_name)
  noteDeliveries(company, plenty)
  // Some clients never order, all others come once before they come again.
  const willCome = size.clients * 0.93
  let known = 0
  for (const [index, day] of orderDays(company, size.orders).entries()) {
    const isFirst = !known || (known < willCome && chance.isTrue((willCome - known) / (size.orders - index)))
    const customer = company.customers[isFirst ? known++ : chance.between(0, known - 1)]
    noteOrder(company, customer, day, planOrder(company, customer, day, isFirst))
  }
  diary.playBack()
  for (const [model, quantity] of Object.entries(scarce)) {
    changeItem(scope, company.goods.get(model)!.num, { quantity }, { reason: '재고 실사' })
  }
  showClaimStages(company)
  records.write()
}
