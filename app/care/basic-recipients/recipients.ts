import type { BasicRecipient, ClientInShort } from '@bridge/server'
import { ask, HttpError, isReported } from '@/core'

/** Recipients of basic livelihood are the oxygen clients of this class. */
export const RECIPIENT = { customerType: '산소', subType: '기초' }
const ORDINARY = { customerType: '산소', subType: '일반' }

type Recipient = Pick<BasicRecipient, 'num' | 'client_id' | 'patient_name'>
type Request = { signal?: AbortSignal; silent: true }

export const isOxygenClient = ({ customer_type }: ClientInShort): boolean =>
  customer_type === RECIPIENT.customerType
export const isRecipient = (client: ClientInShort): boolean =>
  isOxygenClient(client) && client.sub_type === RECIPIENT.subType

export async function readClients(request: Request): Promise<ClientInShort[]> {
  const { data } = await ask('GET /getClientsLite/:companykey', { type: '비급여' }, request)
  return data ?? []
}

/** The clients that a recipient may be: one, unless namesakes cannot be told apart. */
export function clientsOf({ client_id, patient_name }: Recipient, clients: readonly ClientInShort[]) {
  return clients.filter(({ id, name }) => (client_id ? id === client_id : !!name && name === patient_name))
}

/** Answers how many were changed: a colleague may have deleted some of them. */
export async function changeClass(recipientIds: number[], to: typeof RECIPIENT): Promise<number> {
  const reply = await ask('PUT /bulkUpdateTarget', { recipientIds, ...to }, { silent: true })
  return reply.affectedRows ?? recipientIds.length
}

export interface Ended<Row> {
  /** Who is no longer on the list of recipients, and who still is. */
  removed: Row[]
  failed: Row[]
  /** Who was left alone: nobody can say which of several namesakes it is. */
  unclear: Row[]
  /** How many clients have become ordinary ones. */
  changed: number
}

/**
 * Takes people off the list of recipients and makes them ordinary oxygen clients. The class comes first: whoever is left
 * over when something comes between still stands on the list, and is taken off it by another press.
 */
export async function endRecipients<Row extends Recipient>(rows: readonly Row[]): Promise<Ended<Row>> {
  const silent = { silent: true } as const
  const clients = (await readClients(silent)).filter(isRecipient)
  const unclear = rows.filter((row) => clientsOf(row, clients).length > 1)
  const clear = rows.filter((row) => !unclear.includes(row))
  const recipientIds = clear.flatMap((row) => clientsOf(row, clients).map(({ id }) => id))
  const changed = recipientIds.length ? await changeClass(recipientIds, ORDINARY) : 0

  const ended: Ended<Row> = { removed: [], failed: [], unclear, changed }
  for (const row of clear) {
    try {
      await ask('DELETE /deleteBasicRecipient', { num: row.num }, silent)
      ended.removed.push(row)
    } catch (error) {
      if (isReported(error)) throw error
      // With another class the server itself may have taken somebody off the list.
      const isGone = error instanceof HttpError && error.response?.status === 404
      ended[isGone ? 'removed' : 'failed'].push(row)
    }
  }
  return ended
}
