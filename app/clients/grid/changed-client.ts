import type { ClientFields, StoredClientFields } from '@bridge/server'
import { normalizeSubType, storedFields } from '../client'
import type { ClientGridRow } from './columns'

/**
 * A row of the grid as it is sent: what was typed into it, over the client as he is by `now`. Colleagues may have changed
 * the rest since the grid was read.
 */
export function changedClient(
  { num, ...row }: ClientGridRow,
  { num: _, ...read }: ClientGridRow,
  now: ClientFields = read,
): StoredClientFields & { num: number } {
  const isTyped = (name: string) => row[name as keyof ClientFields] !== read[name as keyof ClientFields]
  const typed = Object.entries(row).filter(([name]) => isTyped(name))
  const client = { ...now, ...(Object.fromEntries(typed) as Partial<ClientFields>) }
  // A colleague may have changed the other half of the class.
  if (isTyped('customer_type') || isTyped('sub_type'))
    client.sub_type = normalizeSubType(client.customer_type, client.sub_type)
  // An address that is typed comes without a postcode.
  if (client.address !== now.address) client.address_num = ''
  return { num, ...storedFields(client) }
}
