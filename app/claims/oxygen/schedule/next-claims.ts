import type { StoredOrder } from '@bridge/server'
import { ask, isOutcomeUnknown } from '@/core'
import { patientMismatch } from '../../patient'
import { newestFirst } from '../history'
import { isRetrievalComplete, nextClaim } from '../next-claim'
import { deleteIfDuplicate, fileClaim, readOrderClaims } from '../order-claims'
import { sentClaim, type OxygenClaimForm } from '../record'
import { findSameCycle } from './same-cycle'

/** The claim of a board from which the next one is created. */
export interface ClaimSource {
  /** `num` of its record. */
  id: number
  orderId: number
  isReturned: boolean
  returnDate: string
  isSuspended: boolean
}

type NextClaimEnd =
  | { end: 'made'; claim: OxygenClaimForm }
  /** The devices have been returned, and all days are claimed. */
  | { end: 'over'; collectedOn: string }
  /** The next claim exists already. */
  | { end: 'exists'; claim: OxygenClaimForm }
  /** The therapy is suspended, or the patient has died. */
  | { end: 'suspended' }
  /** The source claim has been deleted. */
  | { end: 'gone' }
  /** The order has another customer than the claim: the user must decide whose it is. */
  | { end: 'unclear'; order: StoredOrder; claim: OxygenClaimForm }

/** Orders whose next claim may have been stored without a response. It still has to be filed. */
const possiblyStored = new Set<number>()

async function create(orderId: number, claim: ReturnType<typeof sentClaim>): Promise<number> {
  try {
    return (await ask('POST /oxygenClaimData', { orderId, ...claim }, { silent: true })).data.oxygenDataId
  } catch (error) {
    if (isOutcomeUnknown(error)) possiblyStored.add(orderId)
    throw error
  }
}

/**
 * Creates the claim that follows one of a board, from current data of the server. `isSure`: it is for the patient of that
 * claim, even if the order has another customer.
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
  // A contract can end without a collection.
  const ended = row.isReturned ? row.returnDate : ''
  const { home, mobile } = facts.returnedOn
  const returns = {
    collectedOn: facts.collectedOn || ended,
    returnedOn: { home: home || ended, mobile: mobile || ended },
  }
  const claims = newestFirst(history).map((entry) => entry.claim)
  const claim = isRetrievalComplete(claims, returns)
    ? null
    : nextClaim(source.claim, { ...facts, ...returns })
  if (!claim) return { end: 'over', collectedOn: returns.collectedOn }

  const same = findSameCycle(claim, history, source.id)
  if (same && !possiblyStored.has(orderId)) return { end: 'exists', claim: same.claim }
  const id = same?.id ?? (await create(orderId, { ...sentClaim(claim), ...source.certificate }))
  possiblyStored.delete(orderId)
  const first = await deleteIfDuplicate(orderId, id, (others) => findSameCycle(claim, others, source.id))
  if (first) return { end: 'exists', claim: first.claim }
  await fileClaim(id, claim)
  return { end: 'made', claim }
}
