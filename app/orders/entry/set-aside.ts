import { $globalState, $toast, companyKey } from '@/core'
import { lineOfKept } from '../shared/line-sources'
import { readKept, useKeptText } from '../shared/kept-text'
import type { OrderDraft } from './order-draft'

/**
 * An order that is being entered waits for the same user when the session ends or the program does: in memory as it is,
 * and in the page's storage without its pictures.
 */
let kept: { owner: string; draft: OrderDraft } | null = null

const WHAT = '주문서'
const keyOf = (owner: string) => `orderForm_${owner}`
export const draftOwner = (): string => `${$globalState.id}@${companyKey()}`

export const setDraftAside = (owner: string, draft: OrderDraft) => void (kept = { owner, draft })

export const useKeptDraft = (draft: OrderDraft) =>
  useKeptText(keyOf(draftOwner()), WHAT, () =>
    JSON.stringify({ ...draft, imageFiles: draft.imageFiles.map(({ name }) => name) }),
  )
export type KeptDraft = ReturnType<typeof useKeptDraft>

function readDraft(text: string): OrderDraft {
  const draft: OrderDraft = JSON.parse(text)
  return { ...draft, store_products: draft.store_products.map(lineOfKept) }
}

/** What this user has left; what somebody else left in memory is dropped. */
export async function findDraft(): Promise<OrderDraft | null> {
  if (kept?.owner !== draftOwner()) kept = null
  return kept?.draft ?? readKept(keyOf(draftOwner()), WHAT, readDraft)
}

/** The draft goes on in a form, which keeps it from now on. */
export function takeDraftUp(draft: OrderDraft): OrderDraft {
  kept = null
  const lost = draft.imageFiles.filter((file) => !(file instanceof File))
  if (lost.length === 0) return draft
  $toast.warning('이미지를 다시 첨부해 주세요', { description: lost.join(', ') })
  return { ...draft, imageFiles: [] }
}

export function dropDraft() {
  kept = null
  localStorage.removeItem(keyOf(draftOwner()))
}
