/*
 * Maps each claim type to its record; AnyClaim is the union of the three.
 */
import type { AssistiveClaim, ClaimType, DiabetesClaim, OxygenClaim } from '@bridge/server'

export type { ClaimType as ClaimKind } from '@bridge/server'

interface ClaimOf {
  oxygen: OxygenClaim
  diabetes: DiabetesClaim
  assistance: AssistiveClaim
}
export type AnyClaim = ClaimOf[ClaimType]
