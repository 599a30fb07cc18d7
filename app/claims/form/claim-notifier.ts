/*
 * Wraps a component's `emit` in plain functions, so that other code can report saved, deleted or
 * changed claims without knowing the event names. `update:show` has no function here and stays
 * with the component.
 */
import type { EmitFn } from 'vue'

export interface ClaimFormEvents {
  'update:show': [show: false]
  claimInfoSaved: []
  claimDeleted: [claim: { orderId: number; claimId: number }]
  patientTypeChanged: [patientType: string]
  claimStepChanged: []
}

/** Lets code outside the dialog's component emit its events. */
export const claimNotifier = (emit: EmitFn<ClaimFormEvents>) => ({
  saved: () => emit('claimInfoSaved'),
  deleted: (claim: { orderId: number; claimId: number }) => emit('claimDeleted', claim),
  patientTypeChanged: (patientType: string) => emit('patientTypeChanged', patientType),
  stepChanged: () => emit('claimStepChanged'),
})
export type ClaimNotifier = ReturnType<typeof claimNotifier>
