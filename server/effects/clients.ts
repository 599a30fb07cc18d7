import {
  peopleAmong,
  wholeNumber,
  withoutSpaces,
  type FoundPerson,
  type PersonRecord,
} from '@bridge/imports/person'
import type { Records, Row } from '../engine'

/** Clients with the same name or the same complete number. */
export function clientsLike(records: Records, person: PersonRecord): Row[] {
  const numbers = [person.number, person.resident].map(wholeNumber).filter(Boolean)
  const name = withoutSpaces(person.name)
  const candidates = [
    ...(name ? records.list('clients', { plain_name: name }) : []),
    ...numbers.flatMap((whole_number) => records.list('clients', { whole_number })),
  ]
  return [...new Map(candidates.map((client) => [client.id, client])).values()]
}

/** Finds the client for a person. `exceptId` excludes the client being changed. */
export const findClient = (records: Records, person: PersonRecord, exceptId?: unknown): FoundPerson<Row> =>
  peopleAmong(clientsLike(records, person).filter(({ id }) => id !== exceptId)).find(person)

/** Orders keep the old name after a correction, so an equal number is enough. */
const certainMatch = ({ same, sameNumber }: FoundPerson<Row>) => same ?? sameNumber

/** The client of an order; undefined if several people are possible. */
export const clientOf = (records: Records, order: PersonRecord): Row | undefined =>
  certainMatch(findClient(records, order))

/** Like `clientOf`, for many orders: `const clientFor = clientsFor(records)`, then `clientFor(order)?.sub_type`. */
export function clientsFor(records: Records): (order: PersonRecord) => Row | undefined {
  const people = peopleAmong(records.list('clients'))
  return (order) => certainMatch(people.find(order))
}

/** SQL column with the customer of a joined order, for `withClients`. */
export const customerOfOrder = `json_object('name', orders.name, 'number', orders.number,
  'resident', json_extract(orders.rest, '$.resident'), 'phone1', orders.phone1, 'phone2', orders.phone2) as customer`

/** Replaces `customerOfOrder` in rows with fields of the client. */
export function withClients(records: Records, rows: Row[], factsOf: (client?: Row) => Row): Row[] {
  const clientFor = clientsFor(records)
  return rows.map(({ customer, ...row }) => ({ ...row, ...factsOf(clientFor(JSON.parse(customer))) }))
}

/** Orders with the same name or number. */
export function ordersLike(records: Records, { name, digits }: Row, where: Row = {}): Row[] {
  const named = records.list('orders', { ...where, name })
  const numbered = digits ? records.list('orders', { ...where, digits }) : []
  return [...new Map([...named, ...numbered].map((order) => [order.num, order])).values()]
}

/** The orders of a client. */
export const ordersOf = (records: Records, client: Row, where?: Row): Row[] =>
  ordersLike(records, client, where).filter((order) => clientOf(records, order)?.id === client.id)
