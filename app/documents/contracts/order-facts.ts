/*
 * Turns an order into the formatted texts that its documents share. `factsOf` drops collected
 * lines first and derives devices, names and flags from what is left; the company and its account
 * come from the signed-in user, not from the order.
 */
import { formatPhoneNumber, joinAddress } from '@/core'
import { isSensor } from '@/core/order/line-kinds'
import { concentratorsOf, deviceKindOf } from '@/core/order/oxygen-items'
import { dayOf } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import { dottedDay } from '@/shell/papers'
import type { PaperOrder } from '../screens'
import { companyAccount, joinBankLine, ownCompany, type ContractDevice } from './standard/standard-contract'

/** Data of an order, formatted for its documents. Dates are "YYYY-MM-DD". */
export type OrderFacts = ReturnType<typeof factsOf>

type Line = PaperOrder['lines'][number]
/**
 * Only the texts are lower-cased, so the words must be given in lower case.
 */
const includesAny = (texts: string[], ...words: string[]) =>
  texts.some((text) => words.some((word) => text.toLowerCase().includes(word)))

/** "900101-1234567" */
export function residentNumberText(number: string): string {
  // Other lengths are returned as typed, so an incomplete number is not split.
  const digits = digitsOf(number)
  return digits.length === 12 || digits.length === 13 ? `${digits.slice(0, 6)}-${digits.slice(6)}` : number
}

/** Adds the hyphens that the bank uses. */
export function accountText(number: string, bank: string): string {
  const digits = digitsOf(number)
  const { length } = digits
  if (length < 10) return number
  // Sizes of the leading groups; the remaining digits form the last one. 11 digits give 3-2-6, 12
  // give 3-3-6 and 14 give 3-4-7.
  const groups = /농협|NH|농업협동조합/.test(bank) ? [3, 4, 4] : [3, length < 12 ? 2 : length < 14 ? 3 : 4]
  let at = 0
  // `at` is read before it is advanced, so each slice starts where the previous one ended.
  const parts = groups.map((size) => digits.slice(at, (at += size)))
  // An 11-digit 농협 number is used up by 3-4-4; the filter then prevents a trailing hyphen.
  return [...parts, digits.slice(at)].filter(Boolean).join('-')
}

export function factsOf(order: PaperOrder) {
  const { customer } = order
  // Collected devices have a negative quantity.
  const lines = order.lines.filter(({ quantity }) => quantity > 0)
  const items = lines.map(({ item }) => item)
  // `isHomeUse` looks lines up in this list by identity, so it must hold the same objects as
  // `lines`, not copies.
  const concentrators = concentratorsOf(lines)
  /** Without a stated kind, concentrators count as home devices and all others as portable. */
  const isHomeUse = (line: Line) =>
    (deviceKindOf(line.item) || (concentrators.includes(line) ? '가정용' : '휴대용')) === '가정용'
  const start = dayOf(customer.rental_start) || dayOf(customer.oxygen_start)
  const end = dayOf(customer.rental_end) || dayOf(customer.oxygen_end)
  // Without a start the period is empty, even if the end is known. Without an end it is just the
  // first day.
  const period = start && dottedDay(start) + (end && ` ~ ${dottedDay(end)}`)
  const { bank, number, holder } = companyAccount()
  // Without concentrators both oxygen flags are false, since `every` is true for an empty list,
  // yet `devices` falls back to all lines. `bankLine` has the account number as stored; only
  // `account` has the hyphens.
  return {
    customer: {
      name: customer.name,
      number: residentNumberText(customer.number),
      phone: formatPhoneNumber(customer.phone1),
      address: joinAddress(customer.address, customer.addressdetail),
    },
    guardian: { name: customer.guardname, relation: customer.guardtarget },
    company: ownCompany(),
    account: { bank, holder, number: accountText(number, bank) },
    bankLine: joinBankLine(bank, number, holder),
    orderDay: dayOf(customer.orderdate),
    start,
    devices: (concentrators.length ? concentrators : lines).map((line): ContractDevice => ({
      kind: isHomeUse(line) ? 'home' : 'mobile',
      model: line.item.name,
      number: line.units[0]?.barcode ?? '',
      amount: line.price > 0 ? line.price.toLocaleString('ko-KR') : '',
      period,
    })),
    names: items.map(({ name }) => name.trim()).filter(Boolean),
    has: {
      homeOxygen: concentrators.some(isHomeUse),
      portableOxygen: !concentrators.every(isHomeUse),
      diabetes: items.some(({ category, subcategory, kind, name }) =>
        includesAny([category, subcategory, kind, name], '당뇨', 'diabetes'),
      ),
      glucoseSensor: items.some(isSensor),
    },
  }
}
