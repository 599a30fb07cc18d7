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

/** The clients that match a recipient: several if only the name is known and several have it. */
export function clientsOf({ client_id, patient_name }: Recipient, clients: readonly ClientInShort[]) {
  return clients.filter(({ id, name }) => (client_id ? id === client_id : !!name && name === patient_name))
}

/** Returns the number of changed clients; a colleague may have deleted some. */
export async function changeClass(recipientIds: number[], to: typeof RECIPIENT): Promise<number> {
  const reply = await ask('PUT /bulkUpdateTarget', { recipientIds, ...to }, { silent: true })
  return reply.affectedRows ?? recipientIds.length
}

export interface Ended<Row> {
  /** Removed from the list of recipients. */
  removed: Row[]
  failed: Row[]
  /** Not changed, because several clients have this name. */
  unclear: Row[]
  /** Number of clients whose class was changed. */
  changed: number
}

/**
 * Removes people from the list of recipients and makes them ordinary oxygen clients. The class is changed first: after an
 * interruption the remaining recipients are still listed, and the user can try again.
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
      // The server may have removed the recipient itself when the class changed.
      const isGone = error instanceof HttpError && error.response?.status === 404
      ended[isGone ? 'removed' : 'failed'].push(row)
    }
  }
  return ended
}
