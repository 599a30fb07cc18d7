import type { Records, Row } from '../engine'
import { keepBasicRecipient } from '../effects/basic-recipients'
import { digitsOf } from './tables'

/** The client that is the same person: same name, same number. Without a number nobody can tell namesakes apart. */
export function samePerson(records: Records, { name, number }: Row): Row | undefined {
  const digits = digitsOf(number)
  return digits ? records.first('clients', { name: String(name ?? '').trim(), digits }) : undefined
}

export function addClient(records: Records, fields: Row): Row {
  const client = records.add('clients', { ...fields, name: String(fields.name).trim() })
  keepBasicRecipient(records, client)
  return client
}

/** Somebody who has moved does not keep the postcode. */
export function changeClient(records: Records, id: unknown, fields: Row): Row | undefined {
  const before = 'address' in fields && !('address_num' in fields) && records.get('clients', id)
  const hasMoved = before && (before.address || '') !== (fields.address || '')
  const client = records.change('clients', id, hasMoved ? { ...fields, address_num: '' } : fields)
  if (client) keepBasicRecipient(records, client)
  return client
}

/** What tells a client from his namesakes in a picker. */
export const briefOf = (client: Row): Row => ({
  id: client.id,
  name: client.name,
  // A number of long-term care tells no birth date.
  birth6: client.digits.length === 13 ? client.digits.slice(0, 6) : null,
  phone: client.phone1 || client.phone2,
})
