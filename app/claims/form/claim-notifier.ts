import type { EmitFn } from 'vue'

/** What openers of the claim forms listen for. */
export interface ClaimFormEvents {
  'update:show': [show: false]
  claimInfoSaved: []
  claimDeleted: [claim: { orderId: number; claimId: number }]
  patientTypeChanged: [patientType: string]
  claimStepChanged: []
}

/** The same for the parts of a form, which know nothing of its window. */
export const claimNotifier = (emit: EmitFn<ClaimFormEvents>) => ({
  saved: () => emit('claimInfoSaved'),
  deleted: (claim: { orderId: number; claimId: number }) => emit('claimDeleted', claim),
  patientTypeChanged: (patientType: string) => emit('patientTypeChanged', patientType),
  stepChanged: () => emit('claimStepChanged'),
})
export type ClaimNotifier = ReturnType<typeof claimNotifier>
