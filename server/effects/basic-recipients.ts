import type { Records, Row } from '../engine'

/** Whether the client belongs to the basic-livelihood recipients of the oxygen therapy. */
const isBasicRecipient = (client: Row) => client.customer_type === '산소' && client.sub_type === '기초'

/**
 * Keeps the list of basic recipients in step with a client's class: on it exactly while the class says so. Whoever comes back
 * finds institutions and account as they were.
 */
export function keepBasicRecipient(records: Records, client: Row): void {
  const entry = records.first('basic_recipients', { client_id: client.id })
  const now = { patient_name: client.name, ended: Number(!isBasicRecipient(client)) }
  if (entry) records.change('basic_recipients', entry.num, now)
  else if (!now.ended) records.add('basic_recipients', { client_id: client.id, ...now })
}
