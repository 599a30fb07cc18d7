import type { OxygenClaim, Reply } from '@bridge/server'
import { ask } from '@/core'
import { isCollected } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { concentratorsOf, deviceKindOf } from '@/core/order/oxygen-items'
import { dayOf } from '@/core/text/days'
import { barcodeOf } from '../claimed-lines'
import { historyOf, type HistoryEntry } from './history'
import { claimMonthOf, type OrderFacts } from './next-claim'
import type { OxygenClaimForm } from './record'
import { returnedOn } from './returns'
import { KIND_OF, type Side } from './sides'
import { isBasicRecipient, OXYGEN_PATIENT_TYPES } from './stages'

export interface OrderClaims {
  records: readonly OxygenClaim[]
  /** The same claims, the newest first. */
  history: HistoryEntry[]
  facts: OrderFacts
}

export async function readOrderClaims(orderId: number): Promise<OrderClaims> {
  const claims = await ask('GET /oxygenClaimData/:orderId', { orderId }, { silent: true })
  const type = (claims.recipientCustomerType ?? '').trim()
  return {
    records: claims.data,
    history: historyOf(claims.data, orderId),
    facts: {
      collectedOn: collectionOf(claims),
      returnedOn: await readReturns(orderId, claims),
      patientType: (OXYGEN_PATIENT_TYPES as readonly string[]).includes(type) ? type : '',
    },
  }
}

/** The claims of an order with its customer and devices. */
export async function readOrder(orderId: number) {
  const [claims, { order, products }] = await Promise.all([
    readOrderClaims(orderId),
    ask('GET /orderDetail/:id', { id: orderId }, { silent: true }),
  ])
  const held = concentratorsOf(products.map(lineOfStored)).filter((line) => !isCollected(line))
  const devicesOf = (side: Side) =>
    held
      .filter(({ item }) => deviceKindOf(item) === KIND_OF[side])
      .map((line) => ({ number: barcodeOf(line), name: line.item.name }))
  return { ...claims, order, devices: { home: devicesOf('home'), mobile: devicesOf('mobile') } }
}

type ClaimsReply = Reply<'GET /oxygenClaimData/:orderId'>

const collectionOf = ({ rentalStatus, deliveryStatus, retrievalDate }: ClaimsReply) =>
  rentalStatus === 2 || deliveryStatus === 4 ? dayOf(retrievalDate) : ''

/** See `returnedOn`. Asks the server for the order's lines only if a device was returned. */
export async function readReturns(orderId: number, claims: ClaimsReply): Promise<Record<Side, string>> {
  const collectedOn = collectionOf(claims)
  const partial = (claims.partialReturns ?? []).map(({ kind, returnDate }) => ({
    productKind: kind,
    returnDate: dayOf(returnDate),
  }))
  const lines = collectedOn || partial.length ? await readLines(orderId) : []
  return returnedOn(lines, { whole: collectedOn ? { returnDate: collectedOn } : null, partial })
}

const readLines = async (orderId: number) =>
  (await ask('GET /orderDetail/:id', { id: orderId }, { silent: true })).products.map(lineOfStored)

/**
 * Two computers can create the same claim at the same moment. This deletes ours if the other one is earlier, and returns the
 * other one. If the claims cannot be read, ours stays.
 */
export async function deleteIfDuplicate(
  orderId: number,
  id: number,
  findSame: (history: HistoryEntry[]) => HistoryEntry | undefined,
): Promise<HistoryEntry | undefined> {
  const known = await readOrderClaims(orderId).catch(() => null)
  const earlier = known ? findSame(known.history.filter((entry) => entry.id < id)) : undefined
  if (earlier) await ask('DELETE /oxygenClaimData/:num', { num: id, force: true }, { silent: true })
  return earlier
}

/** Adds a new claim to its month's group, and to the group of basic recipients if it is for one. Failures are only logged. */
export async function addToGroups(oxygenDataId: number, claim: OxygenClaimForm): Promise<void> {
  const group = (groupType: string, more = {}) =>
    ask('POST /claimGroup', { oxygenDataId, groupType, ...more }, { silent: true }).catch((error) =>
      console.error('청구 그룹 추가 실패:', error.message),
    )
  await group('monthly', claimMonthOf(claim))
  if (isBasicRecipient(claim.patientType)) await group('basic')
}
