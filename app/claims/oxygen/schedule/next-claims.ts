import type { StoredOrder } from '@bridge/server'
import { ask, isOutcomeUnknown } from '@/core'
import { patientMismatch } from '../../patient'
import { isRetrievalComplete, nextClaim } from '../next-claim'
import { fileClaim, readOrderClaims, yieldToEarlier } from '../order-claims'
import { sentClaim, type OxygenClaimForm } from '../record'
import { findSameCycle } from './same-cycle'

/** The claim of a board from which the next one is made. */
export interface ClaimSource {
  /** The number of its record. */
  id: number
  orderId: number
  isReturned: boolean
  returnDate: string
  isSuspended: boolean
}

type NextClaimEnd =
  | { end: 'made'; claim: OxygenClaimForm }
  /** The devices are back, and all days of their use are claimed. */
  | { end: 'over'; collectedOn: string }
  /** Somebody has made it already: this one. */
  | { end: 'exists'; claim: OxygenClaimForm }
  /** The therapy rests, or has ended with the patient's death. */
  | { end: 'suspended' }
  /** The claim that it would follow has been deleted. */
  | { end: 'gone' }
  /** Nobody has said whose it is: the order has another customer than the claim. */
  | { end: 'unclear'; order: StoredOrder; claim: OxygenClaimForm }

/** Orders whose next claim may be stored, though nobody has said so: it is ours, and has yet to be filed. */
const unsure = new Set<number>()

async function create(orderId: number, claim: ReturnType<typeof sentClaim>): Promise<number> {
  try {
    return (await ask('POST /oxygenClaimData', { orderId, ...claim }, { silent: true })).data.oxygenDataId
  } catch (error) {
    if (isOutcomeUnknown(error)) unsure.add(orderId)
    throw error
  }
}

/**
 * Makes the claim that follows one of a board. What the server says now counts, not what the board shows. `isSure`: it is for
 * the patient of that claim, whoever the order's customer is.
 */
export async function makeNextClaim(row: ClaimSource, isSure = false): Promise<NextClaimEnd> {
  const { orderId, isSuspended } = row
  if (isSuspended) return { end: 'suspended' }
  const [{ history, facts }, { order }] = await Promise.all([
    readOrderClaims(orderId),
    ask('GET /orderDetail/:id', { id: orderId }, { silent: true }),
  ])
  const source = history.find(({ id }) => id === row.id)
  if (!source) return { end: 'gone' }
  if (!isSure && patientMismatch(order, source.claim)) return { end: 'unclear', order, claim: source.claim }
  const collectedOn = facts.collectedOn || (row.isReturned ? row.returnDate : '')
  const [newest] = [...history].sort((one, other) => other.createdOn.localeCompare(one.createdOn))
  const claim = isRetrievalComplete(newest.claim, collectedOn)
    ? null
    : nextClaim(source.claim, { ...facts, collectedOn })
  if (!claim) return { end: 'over', collectedOn }

  const same = findSameCycle(claim, history, source.id)
  if (same && !unsure.has(orderId)) return { end: 'exists', claim: same.claim }
  const id = same?.id ?? (await create(orderId, { ...sentClaim(claim), ...source.certificate }))
  unsure.delete(orderId)
  const first = await yieldToEarlier(orderId, id, (others) => findSameCycle(claim, others, source.id))
  if (first) return { end: 'exists', claim: first.claim }
  await fileClaim(id, claim)
  return { end: 'made', claim }
}
