import { $globalState, companyKey } from '@/core'
import type { OrderDraft } from './order-draft'

/**
 * An order that was being entered when the session ended waits here for the same user, in memory only: a draft holds
 * personal data.
 */
let kept: { owner: string; draft: OrderDraft } | null = null

export const draftOwner = (): string => `${$globalState.id}@${companyKey()}`

export const setDraftAside = (owner: string, draft: OrderDraft) => void (kept = { owner, draft })

/** Hands the draft over once; what somebody else left is dropped. */
export function takeDraftUp(): OrderDraft | null {
  const draft = kept?.owner === draftOwner() ? kept.draft : null
  kept = null
  return draft
}
