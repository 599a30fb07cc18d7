import { ask } from '@/core'
import type { AnyClaim, ClaimKind } from './kinds'

const PATHS = {
  oxygen: 'GET /oxygenClaimData/:orderId',
  diabetes: 'GET /diabetesClaimData/:orderId',
  assistance: 'GET /assistanceClaimData/:orderId',
} as const

/** The claims of an order, newest first, and the eligibility stored with the client. */
export async function fetchClaims(
  kind: ClaimKind,
  orderId: number,
): Promise<{ claims: AnyClaim[]; eligibility: string }> {
  const { data, recipientCustomerType } = await ask(PATHS[kind], { orderId }, { silent: true })
  return { claims: data, eligibility: recipientCustomerType ?? '' }
}
export const readClaims = async (kind: ClaimKind, orderId: number): Promise<AnyClaim[]> =>
  (await fetchClaims(kind, orderId)).claims
