/** Regions of the order page, which the rental page also uses. */
export { default as OxygenDays } from './customer/OxygenDays.vue'
export { useCollection } from './delivery/useCollection'
export { default as DeliveryRegion } from './delivery/DeliveryRegion.vue'
export { replaceOxygen, showOxygenHistory } from './lines/oxygen'
export { default as MemoRegion } from './memos/MemoRegion.vue'
export { default as OrderColumns } from './OrderColumns.vue'
export { sendAccount } from './payments/accounts'
export * from './payments/payment-entry'
export { default as PaymentList } from './payments/PaymentList.vue'
export { fieldsOf } from '../shared/order-fields'
export { documentProps, openMessage, openOrderDocuments } from './record/open-documents'
export {
  createOrderEditor,
  provideOrder,
  useOrder,
  type OrderEditor,
  type OrderStoring,
} from './record/order-editor'
export { default as RegionHead } from './RegionHead.vue'
