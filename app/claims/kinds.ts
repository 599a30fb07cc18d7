import type { DiabetesClaim, OxygenClaim } from '@bridge/server'

export type ClaimKind = 'oxygen' | 'diabetes' | 'assistance'

/** A claim for an assistive device, as the server keeps it. */
export interface AssistiveClaim {
  num: number
  order_id?: number | null
  name?: string
  number?: string
  /** Its stage. */
  status?: string
  disability_name?: string
  assistance_device_category?: string
  assistance_device_name?: string
  prescription_date?: string | null
  purchase_date?: string | null
  model_name?: string
  manufacturer_name?: string
  base_amount?: number | string | null
  actual_purchase_amount?: number | string | null
  personal_amount?: number | string | null
  claim_amount?: number | string | null
  tax_invoice?: string | null
  cash_receipt?: string | null
}

export interface ClaimOf {
  oxygen: OxygenClaim
  diabetes: DiabetesClaim
  assistance: AssistiveClaim
}
export type AnyClaim = ClaimOf[ClaimKind]
