import { accepts, list, optional, record } from './path'

/** How claims move on: their stages, what the insurer said, and what its portal knew better. */
export type ClaimType = 'oxygen' | 'diabetes' | 'assistance'

/** A claim that the insurer has sent back. */
export interface ClaimReject {
  reject_category?: string | null
  reject_reason?: string | null
  resolved?: boolean | number | null
}

/** A claim of an automatic run that did not get through. */
export interface AutomationFailure {
  num: number
  /** The claim's record; the order where a kind has one claim for each. */
  patient_id: number
  patient_name: string
  order_id: number
  failure_step: string
  failure_reason: string
  error_details?: unknown
  created_at: string
}

/** A day of completion that is left out stays as it was; null clears it. */
const stage = () =>
  accepts<{ status: string; claimCompletedDate?: string | null }>().returns({
    /** All claims of these orders are complete now. */
    data: optional<{ allCompleted?: boolean; updatedOrderIds?: number[] }>(),
  })

export const claimProgressPaths = {
  'PUT /oxygenClaimStatus/:num': stage(),
  'PUT /diabetesClaimStatus/:num': stage(),
  'PUT /assistanceClaimStatus/:num': stage(),
  'GET /claimReject/:orderId': accepts().returns({ data: list<ClaimReject>() }),
  'POST /claimReject': accepts<{
    orderId: number
    claimType: ClaimType
    claimDataId: number | null
    rejectCategory: string
    rejectReason: string
  }>(),
  'POST /updateClaimDisplayStatus': accepts<{ orderId: number; status: string }>(),
  /** A step is done at the insurer's: the server moves the claim on. */
  'POST /claimCrawlResult': accepts<{
    orderId: number
    claimDataId: number
    claimType: ClaimType
    step: string
  }>(),
  /** Without a kind it is oxygen. */
  'GET /automationFailure': accepts<{ claimType?: ClaimType }>('companykey').returns({
    data: record<{ failures?: AutomationFailure[] | null }>(),
  }),
  'POST /automationFailure': accepts<{
    patientId: number
    patientName: string
    orderId: number
    failureStep: string
    failureReason: string
    errorDetails?: object
    claimType?: ClaimType
  }>('companykey').returns({ data: optional<{ id?: number; insertId?: number }>() }),
  'DELETE /automationFailure/:num': accepts(),
}
