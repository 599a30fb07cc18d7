import {
  peopleAmong,
  plainName,
  wholeNumber,
  type FoundPerson,
  type PersonRecord,
} from '@bridge/imports/person'
import type { Records, Row } from '../engine'

/** Clients with the name or the whole number of a person. */
export function clientsLike(records: Records, person: PersonRecord): Row[] {
  const numbers = [person.number, person.resident].map(wholeNumber).filter(Boolean)
  const name = plainName(person.name)
  const candidates = [
    ...(name ? records.list('clients', { plain_name: name }) : []),
    ...numbers.flatMap((whole_number) => records.list('clients', { whole_number })),
  ]
  return [...new Map(candidates.map((client) => [client.id, client])).values()]
}

/** The client who is the same person; `exceptId` is the client being changed. */
export const findClient = (records: Records, person: PersonRecord, exceptId?: unknown): FoundPerson<Row> =>
  peopleAmong(clientsLike(records, person).filter(({ id }) => id !== exceptId)).find(person)

/** An order keeps the name from before a correction; its number still names the client. */
const certain = ({ same, sameNumber }: FoundPerson<Row>) => same ?? sameNumber

/** The client of an order, which holds its customer by value; nobody if it could be several people. */
export const clientOf = (records: Records, order: PersonRecord): Row | undefined =>
  certain(findClient(records, order))

/** The same for long lists: `const clientFor = clientsFor(records)`, then `clientFor(order)?.sub_type`. */
export function clientsFor(records: Records): (order: PersonRecord) => Row | undefined {
  const people = peopleAmong(records.list('clients'))
  return (order) => certain(people.find(order))
}

/** The customer of a joined order, for `withClients`. */
export const customerOfOrder = `json_object('name', orders.name, 'number', orders.number,
  'resident', json_extract(orders.rest, '$.resident'), 'phone1', orders.phone1, 'phone2', orders.phone2) as customer`

/** Adds to rows with a `customerOfOrder` what `factsOf` takes from their client. */
export function withClients(records: Records, rows: Row[], factsOf: (client?: Row) => Row): Row[] {
  const clientFor = clientsFor(records)
  return rows.map(({ customer, ...row }) => ({ ...row, ...factsOf(clientFor(JSON.parse(customer))) }))
}

/** Orders with the name or the number of a person, among those that `where` finds. */
export function ordersLike(records: Records, { name, digits }: Row, where: Row = {}): Row[] {
  const named = records.list('orders', { ...where, name })
  const numbered = digits ? records.list('orders', { ...where, digits }) : []
  return [...new Map([...named, ...numbered].map((order) => [order.num, order])).values()]
}

/** The orders of a client, among those that `where` finds. */
export const ordersOf = (records: Records, client: Row, where?: Row): Row[] =>
  ordersLike(records, client, where).filter((order) => clientOf(records, order)?.id === client.id)
