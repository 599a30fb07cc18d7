/** What other areas use of the documents. Its screens are opened by name (`app/screens.ts`). */
export { relayAccount } from './issuing/relay'
export { storedDocuments } from './issuing/records'
export type { RecipientPaper } from './care-cost/recipient-papers'
/** `makeRecipientPapers` creates the documents of many basic recipients as one PDF. */
export const loadRecipientPapers = () => import('./care-cost/recipient-papers')
