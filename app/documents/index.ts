/** What other areas use of the documents. Its screens are opened by name (`app/screens.ts`). */
export { relayAccount } from './issuing/relay'
export type { RecipientPaper } from './care-cost/recipient-papers'
/** `makeRecipientPapers`: the papers of many basic recipients as one document. */
export const loadRecipientPapers = () => import('./care-cost/recipient-papers')
