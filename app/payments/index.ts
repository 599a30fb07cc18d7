/** What other areas use of the payments. Its screens are opened by name (`app/screens.ts`). */
export * from './bank-log'
export {
  accountMemo,
  changesByAccounts,
  identifyPayment,
  isPaid,
  matchAccounts,
  orderAccountPayments,
  paymentStatusOf,
  rentalAccountPayments,
  type AccountPaymentChange,
  type CustomerAccounts,
} from './accounts/account-payments'
export { findAccounts } from './accounts/customer-payments'
export { savePaymentMemo, type StoredMemo } from './accounts/payment-memo'
export { storePendingPayments, storeSentPayment } from './accounts/sent-payment'
export type { AccountSentForOrder } from './screens'
