import type { Records, Row } from '../engine'
import { digitsOf } from '../clients/tables'

/** Whether the client belongs to the basic-livelihood recipients of the oxygen therapy. */
const isBasicRecipient = (client: Row) => client.customer_type === '산소' && client.sub_type === '기초'

/**
 * Keeps the list of basic recipients in step with a client's class: on it exactly while the class says so.
 * Order and devices come from the client's latest oxygen order.
 */
export function keepBasicRecipient(records: Records, client: Row): void {
  const entry = records.first('basic_recipients', { client_id: client.id })
  if (!isBasicRecipient(client)) {
    if (entry) records.remove('basic_recipients', { num: entry.num })
    return
  }
  if (entry) {
    records.change('basic_recipients', entry.num, { patient_name: client.name })
    return
  }
  const digits = digitsOf(client.number)
  const order = records.first(
    'orders',
    { rental_type: 'o', ...(digits ? { digits } : { name: client.name }) },
    { sort: 'num desc' },
  )
  const claim = order && records.first('oxygen_claims', { order_id: order.num }, { sort: 'num desc' })
  records.add('basic_recipients', {
    client_id: client.id,
    patient_name: client.name,
    order_id: order?.num ?? null,
    receipt_type: claim?.receipt_type ?? '',
    home_oxygen_number: claim?.home_oxygen_number ?? '',
    mobile_oxygen_number: claim?.mobile_oxygen_number ?? '',
  })
}
