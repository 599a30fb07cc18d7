/** What other areas use of the orders. Its screens are opened by name (`app/screens.ts`). */
export type * from './pickers/picked'
export { runningTransfers, tellRunningTransfers } from './collection/auto-debit'
export { rentalPeriod } from './pickers/products/rented-unit'
export { chooseSingleOrBulk } from './shared/choose-entry'
export { memoThread } from './shared/memo-thread'
export { formatNameWithTag } from './shared/name-tag'
export { isCollected, lineTotal, type OrderLine } from './shared/line'
export * from './shared/return-fields'
export { default as ReturnFields } from './shared/ReturnFields.vue'
export { fetchStaffNames } from './shared/staff'
export { isDiabetesItem, isOxygenGenerator, isRental } from './shared/line-kinds'
export { lineOfStored } from './shared/line-sources'
export { lineKey, lineNames } from './shared/line-view'
export {
  ageFromResidentNumber,
  dailyCapOf,
  diabetesTotalsOf,
  matchSensorProduct,
  notApplicableMessage,
  sensorDaysOf,
  type DiabetesType,
  type InsulinUsage,
} from './diabetes/amounts'
export { enteredClaim } from './diabetes/entered-claim'
export { recognisePrescription } from './diabetes/recognise'
