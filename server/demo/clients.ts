import { inThePast, type Row } from '../engine'
import { addClient } from '../clients/client'
import type { Chance } from './chance'
import type { Company } from './company'
import { dayAfter } from './days'
import { inventAddress, inventName, inventPhone, inventResidentNumber } from './people'

/** The main need of a client, which decides most of the orders. */
export type Need = 'oxygen' | 'diabetes' | 'assistive' | 'care' | 'sale'

export interface Customer {
  need: Need
  client: Row
}

const needs = { oxygen: 23, diabetes: 25, assistive: 12, care: 26, sale: 14 }
const categories = { oxygen: '산소', diabetes: '당뇨', assistive: '보장구', sale: '일반' }
const remarks = [
  '오전에만 통화 가능',
  '초인종이 고장 나 전화로 도착을 알릴 것',
  '청력이 약해 보호자에게 연락',
  '엘리베이터 없음, 4층',
]

/** Clients of long-term care have a care certificate number, the others a resident number. */
function classesOf(chance: Chance, need: Need, eligibility?: string, isWoman?: boolean): Row {
  if (need === 'care') {
    const target = eligibility ?? chance.of({ 일반: 55, 감경: 25, 기초: 12, 의료급여: 8 })
    return { type: '급여', target, number: `L00${chance.digits(8)}` }
  }
  const [oldest, youngest] = need === 'diabetes' ? [1941, 2012] : [1932, 1968]
  return {
    type: '비급여',
    customer_type: categories[need],
    sub_type: eligibility ?? chance.of({ 일반: 72, 차상위: 12, 기초: 16 }),
    number: inventResidentNumber(chance, oldest, youngest, isWoman),
  }
}

/** Some client records are incomplete. */
function isLeftOut(chance: Chance): boolean {
  return chance.isTrue(0.05)
}

/** Adds a client who registered on that day. */
export function addCustomer(
  { scope, chance, staff }: Company,
  day: string,
  need: Need,
  known: { name?: string; eligibility?: string; phone?: string } = {},
): Customer {
  // The given names are all male.
  const classes = classesOf(chance, need, known.eligibility, known.name ? false : undefined)
  const kind = { isYoung: /-[34]|^[7-9]\d{5}-/.test(classes.number), isWoman: /-[24]/.test(classes.number) }
  const hasGuardian = need === 'care' || chance.isTrue(0.3)
  const fields = {
    name: known.name ?? inventName(chance, need === 'care' ? {} : kind),
    ...classes,
    phone1: known.phone ?? (isLeftOut(chance) ? '' : inventPhone(chance)),
    phone2: chance.isTrue(0.25) ? inventPhone(chance) : '',
    ...(isLeftOut(chance) ? {} : inventAddress(chance)),
    guard_name: hasGuardian ? inventName(chance, { isYoung: true }) : '',
    guard_target: hasGuardian
      ? chance.pick(['자녀', '배우자', '며느리', '사위', '손자녀', '요양보호사'])
      : '',
    manager: chance.pick(staff),
    remark: chance.isTrue(0.12) ? chance.pick(remarks) : '',
  }
  return { need, client: inThePast(`${day} 10:00:00`, () => addClient(scope.records, fields)) }
}

/** Adds the customers, sorted by the day of their registration. */
export function addCustomers(company: Company, count: number): Customer[] {
  const { chance, diary } = company
  return Array.from({ length: count }, (_, index) => {
    const day = dayAfter(diary.today, -Math.round(370 * (1 - index / count)) - 1)
    // Some customers have the same name, to test how screens distinguish them.
    const name = index % 97 < 3 ? '김영수' : undefined
    return addCustomer(company, day, chance.of(needs), { name })
  })
}
