/** Exports for other areas. Screens are opened by name (`app/screens.ts`). */
export { ASSISTIVE_SUPPORT_AMOUNTS, type SupportAmount } from './assistive/support-amounts'
export { assistiveClaimOfRow, sentAssistiveClaim, statusChange } from './assistive/record'
export * from './claimed-lines'
export { readOrderEvents, type OrderEvents } from './checks/claimed-orders'
export * from './checks/consistency'
export * from './checks/documents'
export { findUseAfterReturn } from './checks/order-findings'
export { storeDocuments } from './checks/store-documents'
export * from './diabetes/amounts'
export { enteredClaim } from './diabetes/entered-claim'
export { recognisePrescription } from './diabetes/recognise'
export {
  diabetesClaimOfRow,
  isSensorClaim,
  sentDiabetesClaim,
  siblingClaim,
  suppliesOf,
} from './diabetes/record'
export { claimSupport } from './diabetes/support'
export { findMissingClaimFields } from './checks/missing-fields'
export type { AnyClaim, ClaimKind } from './kinds'
export { ensureSaved } from './form/ensure-saved'
export { fetchClaims, readClaims } from './read-claims'
export { correctClaims, isBilled } from './patient'
export * from './steps/guide'
export * from './steps/steps'
export { claimLog, LOOK_FIRST } from './run/claim-log'
export { claimRun, type ClaimEnd } from './run/claim-run'
export { askAboutSentClaim, sentStateOf, type SentState } from './run/sent-before'
export { clientInfoOf, type ClaimOrder, type ClaimRunStep } from './run/claim-task'
export { storeStage } from './run/stage'
export { retryRecording } from './run/accepted-claims'
export { readReturns } from './oxygen/order-claims'
export { returnedOn } from './oxygen/returns'
export { countOf, KIND_OF, receiptTypeOf, SIDES, sidesOf } from './oxygen/sides'
