import {
  peopleAmong,
  plainName,
  wholeNumber,
  type FoundPerson,
  type PersonRecord,
} from '@bridge/imports/person'
import { digitsOf, type Records, type Row } from '../engine'

/** The client who is the same person as a record with a name or a whole number; `exceptId` is the client being changed. */
export function findClient(records: Records, person: PersonRecord, exceptId?: unknown): FoundPerson<Row> {
  const numbers = [person.number, person.resident].map(wholeNumber).filter(Boolean)
  const name = plainName(person.name)
  const candidates = [
    ...(name ? records.list('clients', { plain_name: name }) : []),
    ...numbers.flatMap((whole_number) => records.list('clients', { whole_number })),
  ]
  const known = new Map(candidates.map((client) => [client.id, client]))
  known.delete(exceptId)
  return peopleAmong(known.values()).find(person)
}

/** The same for long lists: `const clientFor = clientsFor(records)`, then `clientFor(order)?.sub_type`. */
export function clientsFor(records: Records): (person: PersonRecord) => Row | undefined {
  const people = peopleAmong(records.list('clients'))
  return (person) => {
    const { same, sameNumber } = people.find(person)
    return same ?? sameNumber
  }
}

/**
 * Orders hold their customer by value: the client with the same number, else the one with the same name. A namesake with
 * another number is another person, and where several are left, nobody can say who it is.
 */
export function clientOf(records: Records, order: Row): Row | undefined {
  const digits = digitsOf(order.number)
  const name = String(order.name ?? '').trim()
  const byNumber = digits && records.first('clients', { digits })
  if (byNumber || !name) return byNumber || undefined
  const namesakes = records.list('clients', { name }).filter((client) => !digits || !client.digits)
  const likeHim = namesakes.filter((client) => client.digits === digits)
  return [likeHim, namesakes].find((found) => found.length === 1)?.[0]
}

/** The same rule for views over many orders: `left join clients on ${clientOfOrder}`, beside a table `orders`. */
export const clientOfOrder = `clients.id = coalesce(
  (select min(id) from clients where digits = orders.digits and orders.digits <> ''),
  (select iif(count(*) = 1, min(id), null) from clients where name = trim(orders.name)
     and digits = '' and orders.digits = ''),
  (select iif(count(*) = 1, min(id), null) from clients where name = trim(orders.name)
     and (digits = '' or orders.digits = '')))`
