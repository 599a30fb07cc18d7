import type { Records, Row } from '../engine'

const isBasicRecipient = (client: Row) => client.customer_type === '산소' && client.sub_type === '기초'

/**
 * Lists the client as a basic recipient, or ends the entry. Entries are kept: a client who becomes a recipient again
 * has the same institutions and account.
 */
export function syncBasicRecipient(records: Records, client: Row): void {
  const entry = records.first('basic_recipients', { client_id: client.id })
  const now = { patient_name: client.name, ended: Number(!isBasicRecipient(client)) }
  if (entry) records.change('basic_recipients', entry.num, now)
  else if (!now.ended) records.add('basic_recipients', { client_id: client.id, ...now })
}
