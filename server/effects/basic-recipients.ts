import type { Records, Row } from '../engine'

/** Whether the client belongs to the basic-livelihood recipients of the oxygen therapy. */
const isBasicRecipient = (client: Row) => client.customer_type === '산소' && client.sub_type === '기초'

/** Keeps the list of basic recipients in step with a client's class: on it exactly while the class says so. */
export function keepBasicRecipient(records: Records, client: Row): void {
  const entry = records.first('basic_recipients', { client_id: client.id })
  if (!isBasicRecipient(client)) {
    if (entry) records.remove('basic_recipients', { num: entry.num })
  } else if (entry) records.change('basic_recipients', entry.num, { patient_name: client.name })
  else records.add('basic_recipients', { client_id: client.id, patient_name: client.name })
}
