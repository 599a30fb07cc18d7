/** The screens of this area, what they are given and what they answer, and what it tells the page. */
declare module '@/core/screens' {
  interface Screens {
    'oxygen-claim': (props: {
      orderId: number | string
      claimType?: string
      orderData?: object
      products?: unknown[]
      rentalTypes?: object
      memberData?: object
      additionalData?: object
      prescriptionImageUrl?: unknown
      onClaimInfoSaved?: () => void
      onClaimDeleted?: (claim: { orderId: number; claimId: number }) => void
      onPatientTypeChanged?: (patientType: string) => void
      onClaimStepChanged?: () => void
    }) => void
    'diabetes-claim': () => void
    'assistive-claim': () => void
    'diabetes-register': () => void
    'care-card': () => void
    'basic-recipient': () => void
  }
}

declare module '@/core/page-events' {
  interface PageEvents {
    /** A claim was looked at in its order; the panel beside the page shows its history. */
    'open-claim-history-panel': ClaimLookedAt
    'claim-deleted': { orderId: number; claimId: number }
    /** All claims of these orders are complete. */
    'claim-display-status-completed': { orderIds: number[] }
    /** A claim has changed; `source` says who caused it, so that nobody reloads for a change of their own. */
    'refresh-oxygen-patients': { source?: string }
    /** A device's history has changed, for instance by a suspension. */
    'refresh-oxygen-history': void
  }
}

export interface ClaimLookedAt {
  orderId?: string | number
  patientName?: string
  claimType?: string
  orderData?: object
  products?: unknown[]
  rentalTypes?: object
  memberData?: object
  additionalData?: object
  prescriptionImageUrl?: unknown
  autoOpen?: boolean
}
