/** What other areas use of the payments. Its screens are opened by name (`app/screens.ts`). */
export * from './bank-log'
export { findAccounts } from './accounts/find-accounts'
