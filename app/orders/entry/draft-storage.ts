import { $globalState, $toast, companyKey, readKept, useKeptText, useUnsaved } from '@/core'
import { lineOfKept } from '@/core/order/line-sources'
import { blankDraft, type OrderDraft } from './order-draft'

/**
 * Keeps unfinished orders for their author: in memory when the session ends, and in `localStorage` for a restart, there
 * without pictures.
 */
interface KeptDraft {
  key: string
  draft: OrderDraft
}
const inMemory = new Map<string, OrderDraft>()
useUnsaved({ discard: () => inMemory.clear() })

const WHAT = '주문서'
const ownKeys = () => `orderForm_${$globalState.id}@${companyKey()}_`
export const keyOfDraft = ({ delivery }: OrderDraft): string => `${ownKeys()}${delivery.key}`

export const keepInMemory = ({ key, draft }: KeptDraft) => void inMemory.set(key, draft)

export const useKeptDraft = (draft: OrderDraft) =>
  useKeptText(keyOfDraft(draft), WHAT, () =>
    JSON.stringify({ ...draft, imageFiles: draft.imageFiles.map(({ name }) => name) }),
  )

function readDraft(text: string): OrderDraft {
  const draft: OrderDraft = { ...blankDraft('', ''), ...JSON.parse(text) }
  return { ...draft, store_products: draft.store_products.map(lineOfKept) }
}

/** This user's drafts, newest first. Deletes other users' drafts from memory. */
export async function findDrafts(): Promise<KeptDraft[]> {
  for (const key of inMemory.keys()) if (!key.startsWith(ownKeys())) inMemory.delete(key)
  const keys = new Set([...inMemory.keys(), ...Object.keys(localStorage)])
  const found: KeptDraft[] = []
  for (const key of [...keys]
    .filter((key) => key.startsWith(ownKeys()))
    .sort()
    .reverse()) {
    const draft = inMemory.get(key) ?? (await readKept(key, WHAT, readDraft))
    if (draft) found.push({ key, draft })
  }
  return found
}

/** The form that resumes the draft stores it from now on. */
export function resumeDraft({ key, draft }: KeptDraft): OrderDraft {
  inMemory.delete(key)
  if (key !== keyOfDraft(draft)) localStorage.removeItem(key)
  const lost = draft.imageFiles.filter((file) => !(file instanceof File))
  if (lost.length === 0) return draft
  $toast.warning('이미지를 다시 첨부해 주세요', lost.join(', '))
  return { ...draft, imageFiles: [] }
}

export function discardDraft({ key }: KeptDraft) {
  inMemory.delete(key)
  localStorage.removeItem(key)
}
