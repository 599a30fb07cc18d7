/** What other areas use of the claims. Its screens are opened by name (`app/screens.ts`). */
export * from './assistive/claim-amount'
export { ASSISTIVE_SUPPORT_AMOUNTS, type SupportAmount } from './assistive/support-amounts'
export * from './checks/consistency'
export * from './checks/documents'
export { findMissingClaimFields } from './checks/missing-fields'
export type { AnyClaim, ClaimKind } from './kinds'
export * from './steps/guide'
export * from './steps/steps'
