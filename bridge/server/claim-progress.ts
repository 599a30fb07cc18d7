import { accepts, list, optional, record } from './path'

export type ClaimType = 'oxygen' | 'diabetes' | 'assistance'

/** A rejection by the insurer. */
export interface ClaimReject {
  reject_category?: string | null
  reject_reason?: string | null
  resolved?: boolean | null
}

/** A claim that failed in an automatic run. */
export interface AutomationFailure {
  num: number
  /** Number of the claim; for diabetes that of the order, for re-claims a hash of their row. */
  patient_id: number
  patient_name: string
  order_id: number
  failure_step: string
  failure_reason: string
  error_details?: unknown
  created_at: string
}

/** A missing `claimCompletedDate` stays unchanged; null clears it. */
const stage = () =>
  accepts<{ status: string; claimCompletedDate?: string | null }>().returns({
    /** All claims of these orders are complete now. */
    data: optional<{ allCompleted?: boolean; updatedOrderIds?: number[] }>(),
  })

export const claimProgressPaths = {
  'PUT /oxygenClaimStatus/:num': stage().overwrites(),
  'PUT /diabetesClaimStatus/:num': stage().overwrites(),
  'PUT /assistanceClaimStatus/:num': stage().overwrites(),
  'GET /claimReject/:orderId': accepts().returns({ data: list<ClaimReject>() }),
  'POST /claimReject': accepts<{
    orderId: number
    claimType: ClaimType
    claimDataId: number | null
    rejectCategory: string
    rejectReason: string
  }>(),
  'POST /updateClaimDisplayStatus': accepts<{ orderId: number; status: string }>().overwrites(),
  /** Reports a completed step at the insurer; the server then changes the claim's stage. */
  'POST /claimCrawlResult': accepts<{
    orderId: number
    claimDataId: number
    claimType: ClaimType
    step: string
  }>().overwrites(),
  /** Default: oxygen claims. */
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
