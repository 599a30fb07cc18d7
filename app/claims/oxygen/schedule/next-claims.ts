import { ask, createOnce } from '@/core'
import type { HistoryEntry } from '../history'
import { isRetrievalComplete, nextClaim } from '../next-claim'
import { fileClaim, readOrderClaims } from '../order-claims'
import { sentClaim, type OxygenClaimForm } from '../record'
import { findSameCycle } from './same-cycle'

/** The claim of a board from which the next one is made. */
export interface ClaimSource {
  /** The number of its record. */
  id: number
  orderId: number
  isReturned: boolean
  returnDate: string
}

export type NextClaimEnd =
  | { end: 'made'; claim: OxygenClaimForm }
  /** The devices are back, and all days of their use are claimed. */
  | { end: 'over'; collectedOn: string }
  /** Somebody has made it already: this one. */
  | { end: 'exists'; claim: OxygenClaimForm }
  /** The claim that it would follow has been deleted. */
  | { end: 'gone' }

interface Wanted {
  claim: OxygenClaimForm
  source: HistoryEntry
  history: readonly HistoryEntry[]
}
/** `same` was there already. */
type Made = { id: number; same?: HistoryEntry }
const creators = new Map<number, (wanted: Wanted) => Promise<Made>>()

function creatorFor(orderId: number) {
  const known = creators.get(orderId)
  if (known) return known
  const creator = createOnce<Wanted, Made>(
    async ({ claim, source, history }) => {
      const same = findSameCycle(claim, history, source.id)
      if (same) return { id: same.id, same }
      const sent = { orderId, ...sentClaim(claim), ...source.certificate }
      const { data } = await ask('POST /oxygenClaimData', sent, { silent: true })
      return { id: data.oxygenDataId }
    },
    async ({ claim, source }) => {
      const same = findSameCycle(claim, (await readOrderClaims(orderId)).history, source.id)
      return same && { id: same.id }
    },
  )
  creators.set(orderId, creator)
  return creator
}

/** Makes the claim that follows one of a board. What the server says now counts, not what the board shows. */
export async function makeNextClaim(row: ClaimSource): Promise<NextClaimEnd> {
  const { orderId } = row
  const { history, facts } = await readOrderClaims(orderId)
  const source = history.find(({ id }) => id === row.id)
  if (!source) return { end: 'gone' }
  const collectedOn = facts.collectedOn || (row.isReturned ? row.returnDate : '')
  const [newest] = [...history].sort((one, other) => other.createdOn.localeCompare(one.createdOn))
  const claim = isRetrievalComplete(newest.claim, collectedOn)
    ? null
    : nextClaim(source.claim, { ...facts, collectedOn })
  if (!claim) return { end: 'over', collectedOn }

  const { id, same } = await creatorFor(orderId)({ claim, source, history })
  if (same) return { end: 'exists', claim: same.claim }
  // A colleague can have made it at the same moment.
  const first = findSameCycle(claim, (await readOrderClaims(orderId)).history, source.id)
  if (first && first.id < id) {
    await ask('DELETE /oxygenClaimData/:num', { num: id }, { silent: true })
    return { end: 'exists', claim: first.claim }
  }
  await fileClaim(id, claim)
  return { end: 'made', claim }
}
