import type { StoredOrder } from '@bridge/server'
import { ask, isOutcomeUnknown } from '@/core'
import { patientMismatch } from '../../patient'
import type { HistoryEntry } from '../history'
import { isSameCycle, nextClaim } from '../next-claim'
import { addToGroups, deleteIfDuplicate, readOrder } from '../order-claims'
import { sentClaim, type OxygenClaimForm } from '../record'

/** The claim of a board from which the next one is created. */
export interface ClaimSource {
  /** `num` of its record. */
  id: number
  orderId: number
  isReturned: boolean
  returnDate: string
  isSuspended: boolean
}

export type NextClaimEnd =
  | { end: 'made'; claim: OxygenClaimForm; before: OxygenClaimForm }
  /** The devices have been returned, and all days are claimed. */
  | { end: 'over'; collectedOn: string }
  /** The next claim exists already. */
  | { end: 'exists'; claim: OxygenClaimForm }
  /** The therapy is suspended, or the patient has died. */
  | { end: 'suspended' }
  /** The order was cancelled. */
  | { end: 'canceled' }
  /** The source claim has been deleted. */
  | { end: 'gone' }
  /** The order has another customer than the claim: the user must decide whose it is. */
  | { end: 'unclear'; order: StoredOrder; claim: OxygenClaimForm }

/** Claims that may have been stored without a response, by order. They are not in their month's group yet. */
const possiblyStored = new Map<number, OxygenClaimForm>()

async function create(
  orderId: number,
  claim: OxygenClaimForm,
  certificate: HistoryEntry['certificate'],
): Promise<number> {
  try {
    const sent = { orderId, ...sentClaim(claim), ...certificate }
    return (await ask('POST /oxygenClaimData', sent, { silent: true })).data.oxygenDataId
  } catch (error) {
    if (isOutcomeUnknown(error)) possiblyStored.set(orderId, claim)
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
  const { history, facts, order, devices } = await readOrder(orderId)
  if (order.is_canceled) return { end: 'canceled' }
  const source = history.find(({ id }) => id === row.id)
  if (!source) return { end: 'gone' }
  const before = source.claim
  if (!isSure && patientMismatch(order, before)) return { end: 'unclear', order, claim: before }
  // A contract can end without a collection.
  const ended = row.isReturned ? row.returnDate : ''
  const { home, mobile } = facts.returnedOn
  const returnedOn = { home: home || ended, mobile: mobile || ended }
  const others = history.filter((entry) => entry !== source)
  const next = nextClaim(
    before,
    others.map(({ claim }) => claim),
    { ...facts, returnedOn },
    devices,
  )
  const lost = possiblyStored.get(orderId)
  const stored = next.claim || !lost ? undefined : others.find(({ claim }) => isSameCycle(lost, claim))
  const claim = next.claim ?? stored?.claim
  if (!claim)
    return next.existing
      ? { end: 'exists', claim: next.existing }
      : { end: 'over', collectedOn: facts.collectedOn || ended }

  const id = stored?.id ?? (await create(orderId, claim, source.certificate))
  possiblyStored.delete(orderId)
  const first = await deleteIfDuplicate(orderId, id, (earlier) =>
    earlier.find((entry) => entry.id !== source.id && isSameCycle(claim, entry.claim)),
  )
  if (first) return { end: 'exists', claim: first.claim }
  await addToGroups(id, claim)
  return { end: 'made', claim, before }
}
