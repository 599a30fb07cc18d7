import { inThePast, type Row } from '../engine'
import { addClient } from '../clients/client'
import type { Random } from './random'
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
function classesOf(random: Random, need: Need, eligibility?: string, isWoman?: boolean): Row {
  if (need === 'care') {
    const target = eligibility ?? random.weighted({ 일반: 55, 감경: 25, 기초: 12, 의료급여: 8 })
    return { type: '급여', target, number: `L00${random.digits(8)}` }
  }
  const [oldest, youngest] = need === 'diabetes' ? [1941, 2012] : [1932, 1968]
  return {
    type: '비급여',
    customer_type: categories[need],
    sub_type: eligibility ?? random.weighted({ 일반: 72, 차상위: 12, 기초: 16 }),
    number: inventResidentNumber(random, oldest, youngest, isWoman),
  }
}

/** Some client records are incomplete. */
function isLeftOut(random: Random): boolean {
  return random.isTrue(0.05)
}

/** Adds a client who registered on that day. */
export function addCustomer(
  { scope, random, staff }: Company,
  day: string,
  need: Need,
  known: { name?: string; eligibility?: string; phone?: string } = {},
): Customer {
  // Callers pass only male names.
  const classes = classesOf(random, need, known.eligibility, known.name ? false : undefined)
  const kind = { isYoung: /-[34]|^[7-9]\d{5}-/.test(classes.number), isWoman: /-[24]/.test(classes.number) }
  const hasGuardian = need === 'care' || random.isTrue(0.3)
  const fields = {
    name: known.name ?? inventName(random, need === 'care' ? {} : kind),
    ...classes,
    phone1: known.phone ?? (isLeftOut(random) ? '' : inventPhone(random)),
    phone2: random.isTrue(0.25) ? inventPhone(random) : '',
    ...(isLeftOut(random) ? {} : inventAddress(random)),
    guard_name: hasGuardian ? inventName(random, { isYoung: true }) : '',
    guard_target: hasGuardian
      ? random.pick(['자녀', '배우자', '며느리', '사위', '손자녀', '요양보호사'])
      : '',
    manager: random.pick(staff),
    remark: random.isTrue(0.12) ? random.pick(remarks) : '',
  }
  return { need, client: inThePast(`${day} 10:00:00`, () => addClient(scope.records, fields)) }
}

/** Adds the customers, sorted by the day of their registration. */
export function addCustomers(company: Company, count: number): Customer[] {
  const { random, timeline } = company
  return Array.from({ length: count }, (_, index) => {
    const day = dayAfter(timeline.today, -Math.round(370 * (1 - index / count)) - 1)
    // Some customers have the same name, to test how screens distinguish them.
    const name = index % 97 < 3 ? '김영수' : undefined
    return addCustomer(company, day, random.weighted(needs), { name })
  })
}
