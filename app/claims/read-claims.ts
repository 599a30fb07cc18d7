import { ask } from '@/core'
import type { AnyClaim, ClaimKind } from './kinds'

const silent = { silent: true }
const reads = {
  oxygen: (orderId: number) => ask('GET /oxygenClaimData/:orderId', { orderId }, silent),
  diabetes: (orderId: number) => ask('GET /diabetesClaimData/:orderId', { orderId }, silent),
  assistance: (orderId: number) => ask('GET /assistanceClaimData/:orderId', { orderId }, silent),
}
/** The claims of an order, newest first, and the eligibility stored with the client. */
export async function fetchClaims(
  kind: ClaimKind,
  orderId: number,
): Promise<{ claims: AnyClaim[]; eligibility: string }> {
  const { data, recipientCustomerType } = await reads[kind](orderId)
  return { claims: data, eligibility: recipientCustomerType ?? '' }
}
export const readClaims = async (kind: ClaimKind, orderId: number): Promise<AnyClaim[]> =>
  (await fetchClaims(kind, orderId)).claims
