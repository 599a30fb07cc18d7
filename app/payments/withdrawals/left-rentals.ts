import type { ClientBrief, CmsMember } from '@bridge/server'
import { ask, forEachLimited, isResponseLost } from '@/core'

const silent = { silent: true }

/** The client with the running rentals; undefined if the server does not list it. */
async function findClient({ id, name }: ClientBrief): Promise<ClientBrief | undefined> {
  for (let offset = 0; ;) {
    const { data, hasMore } = await ask('GET /searchRecipientsBrief', { search: name, offset }, silent)
    const client = data.find((one) => one.id === id)
    if (client || !hasMore || !data.length) return client
    offset += data.length
  }
}

/**
 * IDs of the members whose clients have no rental left: their transfers may have stayed because a withdrawal was pending when the
 * device was collected. Members without a known client are not among them.
 */
export async function findMembersWithoutRental(
  members: readonly CmsMember[],
): Promise<{ ids: Set<string>; isComplete: boolean }> {
  const ids = new Set<string>()
  let isComplete = true
  async function read({ member_id, recipients }: CmsMember) {
    try {
      const clients = await Promise.all((recipients ?? []).map(findClient))
      if (clients.length && clients.every((client) => client?.orders?.length === 0)) ids.add(member_id)
    } catch (error) {
      isComplete = false
      if (isResponseLost(error)) throw error
    }
  }
  await forEachLimited(members, read).catch((error) =>
    console.error('대여 여부 조회 실패:', (error as Error).message),
  )
  return { ids, isComplete }
}
