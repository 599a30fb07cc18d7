/** Exports for other areas. Screens are opened by name (`app/screens.ts`). */
export * from './bank-log'
export {
  accountMemo,
  isOfSentAccount,
  isPaid,
  matchAccounts,
  orderAccountPayments,
  paymentStatusOf,
  rentalAccountPayments,
  type CustomerAccounts,
} from './accounts/account-payments'
export { storePendingPayments, storeSentPayment } from './accounts/sent-payment'
export { hasAccounts } from './accounts/useOrderAccounts'
export { usePaymentList } from './accounts/usePaymentList'
export { askWhetherSame } from './same-money'
export type { AccountSentForOrder } from './screens'
