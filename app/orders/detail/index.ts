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
  createOrder,
  provideOrder,
  useOrder,
  type OrderStoring,
  type StoredOrderState,
} from './record/stored-order'
export { default as RegionHead } from './RegionHead.vue'
