import type { StoredClientFields } from '@bridge/server'
import { normalizeSubType, storedFields } from '../client'
import type { ClientGridRow } from './columns'

/** A changed row of the grid as the server accepts it. */
export function changedClient(
  { num, ...client }: ClientGridRow,
  stored: ClientGridRow,
): StoredClientFields & { num: number } {
  const isTyped = (name: keyof typeof client) => client[name] !== stored[name]
  // A colleague may have changed the other of the two fields.
  if (isTyped('customer_type') || isTyped('sub_type'))
    client.sub_type = normalizeSubType(client.customer_type, client.sub_type)
  // A typed address has no postcode.
  if (isTyped('address')) client.address_num = ''
  return { num, ...storedFields(client) }
}
