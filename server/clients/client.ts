import { wholeNumber, withoutSpaces } from '@bridge/imports/person'
import { digitsOf, type Records, type Row } from '../engine'
import { syncBasicRecipient } from '../effects/basic-recipients'
import { clientOf, findClient, ordersOf } from '../effects/clients'

/** The client with the same name and the same complete number. */
export function registered(records: Records, { name, number }: Row, exceptId?: unknown): Row | undefined {
  return wholeNumber(number) ? findClient(records, { name, number }, exceptId).same : undefined
}

export function addClient(records: Records, fields: Row): Row {
  const client = records.add('clients', { ...fields, name: String(fields.name).trim() })
  syncBasicRecipient(records, client)
  return client
}

/** The device is with the customer, or the goods still have to be delivered. */
const isRunning = ({ is_canceled, return_date, rental_id, delivery_status }: Row) =>
  !is_canceled && !return_date && Boolean(rental_id || delivery_status === 2)

/** Orders that have a client's old telephone take the new one, running ones with the old address also the new address. */
function newContact(order: Row, before: Row, client: Row): Row {
  const phones = ['phone1', 'phone2'].map((name) => [digitsOf(before[name]), client[name]])
  const phoneOf = (phone: unknown) =>
    phones.find(([old, now]) => old && now && old === digitsOf(phone))?.[1] ?? phone
  const hasOldAddress =
    withoutSpaces(order.address) === withoutSpaces(before.address) &&
    withoutSpaces(order.addressdetail) === withoutSpaces(before.address_detail)
  return {
    phone1: phoneOf(order.phone1),
    phone2: phoneOf(order.phone2),
    ...(hasOldAddress &&
      client.address &&
      isRunning(order) && {
        addressnum: client.address_num,
        address: client.address,
        addressdetail: client.address_detail,
      }),
  }
}

/** A new address drops the postcode and the flat of the old one; a new category drops an eligibility that it lacks. */
export function changeClient(records: Records, id: unknown, fields: Row): Row | undefined {
  const before = records.get('clients', id)
  if (!before) return
  const { address, customer_type: category, sub_type } = { ...before, ...fields }
  const hasMoved = withoutSpaces(before.address) !== withoutSpaces(address)
  const isKept = 'sub_type' in fields || !category || category === before.customer_type
  const isKnown = category !== '일반' && !(category === '산소' && sub_type === '의료급여')
  const hasNewContact = ['phone1', 'phone2', 'address', 'address_detail'].some(
    (name) => name in fields && (fields[name] ?? '') !== (before[name] ?? ''),
  )
  const orders = hasNewContact ? ordersOf(records, before) : []
  const client = records.change('clients', id, {
    ...(hasMoved && { address_num: '', address_detail: '' }),
    ...fields,
    sub_type: isKept || isKnown ? sub_type : '일반',
  })
  if (!client) return
  syncBasicRecipient(records, client)
  for (const order of orders) records.change('orders', order.num, newContact(order, before, client))
  return client
}

/** Moves automatic transfers to the client's other card, if there is one. */
export function removeClients(records: Records, clients: Row[]): void {
  const ids = clients.map(({ id }) => id)
  records.remove('clients', { id: ids })
  records.remove('basic_recipients', { client_id: ids })
  for (const { id, client_id } of records.list('cms_members', { client_id: ids })) {
    const other = clientOf(
      records,
      clients.find((client) => client.id === client_id)!,
    )
    records.change('cms_members', id, { client_id: other?.id ?? null })
  }
}

/** Fields that distinguish namesakes in a picker. */
export const briefOf = (client: Row): Row => ({
  id: client.id,
  name: client.name,
  // Care numbers contain no birthday.
  birth6: client.digits.length === 13 ? client.digits.slice(0, 6) : null,
  phone: client.phone1 || client.phone2,
})
