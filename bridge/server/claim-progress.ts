import { list, maybe, record, takes } from './path'

/** How claims move on: their stages, what the insurer said, and what its portal knew better. */
export type ClaimType = 'oxygen' | 'diabetes' | 'assistance'

/** A claim that the insurer has sent back. */
export interface ClaimReject {
  reject_category?: string | null
  reject_reason?: string | null
  resolved?: boolean | number | null
}

/** A claim for an assistive device, as the server keeps it. */
export interface AssistiveClaim extends Partial<Record<AssistiveText, string | null>> {
  num: number
  order_id?: number | null
  severe_disability?: number | boolean | null
  non_severe_disability?: number | boolean | null
  presc_inst_same?: number | boolean | null
  temporary?: number | null
  previous_same?: number | null
  base_amount?: number | string | null
  notice_amount?: number | string | null
  actual_purchase_amount?: number | string | null
  personal_amount?: number | string | null
  claim_amount?: number | string | null
}
type AssistiveText =
  | 'name'
  | 'number'
  | 'phone'
  | 'status'
  | 'patient_type'
  | 'home_count'
  | 'mobile_count'
  | 'disability_name'
  | 'assistance_device_category'
  | 'assistance_device_name'
  | 'prescription_date'
  | 'purchase_date'
  | 'model_name'
  | 'manufacturer_name'
  | 'tax_invoice'
  | 'cash_receipt'
  | 'receipt_type'
  | 'created_at'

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
  takes<{ status: string; claimCompletedDate?: string | null }>().gives({
    /** All claims of these orders are complete now. */
    data: maybe<{ allCompleted?: boolean; updatedOrderIds?: number[] }>(),
  })

export const claimProgressPaths = {
  'GET /assistanceClaimData/:orderId': takes().gives({ data: list<AssistiveClaim>() }),
  'PUT /oxygenClaimStatus/:num': stage(),
  'PUT /diabetesClaimStatus/:num': stage(),
  'PUT /assistanceClaimStatus/:num': stage(),
  'GET /claimReject/:orderId': takes().gives({ data: list<ClaimReject>() }),
  'POST /claimReject': takes<{
    orderId: number
    claimType: ClaimType
    claimDataId: number | null
    rejectCategory: string
    rejectReason: string
  }>(),
  'POST /updateClaimDisplayStatus': takes<{ orderId: number; status: string }>(),
  /** A step is done at the insurer's: the server moves the claim on. */
  'POST /claimCrawlResult': takes<{
    orderId: number
    claimDataId: number
    claimType: ClaimType
    step: string
  }>(),
  /** Without a kind it is oxygen. */
  'GET /automationFailure': takes<{ claimType?: ClaimType }>('companykey').gives({
    data: record<{ failures?: AutomationFailure[] | null }>(),
  }),
  'POST /automationFailure': takes<{
    patientId: number
    patientName: string
    orderId: number
    failureStep: string
    failureReason: string
    errorDetails?: object
    claimType?: ClaimType
  }>('companykey').gives({ data: maybe<{ id?: number; insertId?: number }>() }),
  'DELETE /automationFailure/:num': takes(),
  'DELETE /automationFailure': takes<{ claimType?: ClaimType }>('companykey'),
  'PUT /assistancePrescriptionData/:orderId': takes<Record<string, unknown>>(),
  'PUT /assistancePurchaseData/:orderId': takes<Record<string, unknown>>(),
}
