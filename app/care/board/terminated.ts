import type { TerminatedOrder } from '@bridge/server'
import { $format } from '@/core'
import { dayOf } from '@/core/text/days'
import { groupBy } from '@/core/group-by'
import { distinctParts, personKey, textOf } from '../texts'

/** An order whose units were returned. Dates are "YYYY-MM-DD", unknown values "". */
export interface EndedOrder {
  orderId: number
  regDate: string
  expDate: string
  oxyNumber: string
  oxyName: string
  rentalType: string
}

/** A person who returned units, with the orders they belonged to, newest first. */
export interface TerminatedPerson extends EndedOrder {
  key: string
  name: string
  /** `ssn` and `phone` are formatted for display. */
  ssn: string
  phone: string
  rawPhone: string
  address: string
  /** Each of the orders still has rented units. */
  isPartial: boolean
  orders: EndedOrder[]
}

/** One kind, or "동시접수". */
const kindOf = (kinds: readonly string[]) => (kinds.length > 1 ? '동시접수' : (kinds[0] ?? ''))

function orderOf(rows: readonly TerminatedOrder[]): EndedOrder {
  const [first] = rows
  return {
    orderId: first.num,
    regDate: dayOf(first.orderdate),
    expDate: lastReturn(rows),
    oxyNumber: distinctParts(...rows.map(({ oxy_numbers }) => oxy_numbers)).join(', '),
    oxyName: distinctParts(...rows.map(({ oxy_names }) => oxy_names)).join(', '),
    rentalType: kindOf(distinctParts(...rows.map(({ oxy_types }) => oxy_types))),
  }
}
const newest = (one: string, other: string) => (one < other ? 1 : one > other ? -1 : 0)
const lastReturn = (rows: readonly TerminatedOrder[]) =>
  rows.map(({ return_date }) => dayOf(return_date)).reduce((last, day) => (day > last ? day : last), '')

function personOf(key: string, rows: readonly TerminatedOrder[]): TerminatedPerson {
  const [first] = rows
  const newestFirst = [...rows].sort((a, b) => newest(textOf(a.orderdate), textOf(b.orderdate)))
  const orders = [...groupBy(newestFirst, ({ num }) => num).values()].map(orderOf)
  return {
    ...orderOf(rows),
    orderId: orders[0].orderId,
    regDate: orders[0].regDate,
    key,
    name: textOf(first.order_name),
    ssn: $format.residentNumber(first.number),
    phone: $format.phone(textOf(first.phone1)),
    rawPhone: textOf(first.phone1),
    address: textOf(first.address),
    isPartial: rows.every(({ is_partial }) => is_partial),
    orders,
  }
}

/** The same name with another resident number, or without one, is another person. */
export const terminatedPeople = (rows: readonly TerminatedOrder[]): TerminatedPerson[] =>
  [...groupBy(rows, ({ order_name, number }) => personKey(textOf(order_name), textOf(number)))].map(
    ([key, own]) => personOf(key, own),
  )
