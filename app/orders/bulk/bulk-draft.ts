import { $globalState, companyKey, readKept, todayInKorea, useKeptText } from '@/core'
import { lineOfKept } from '@/core/order/line-sources'
import { noteKnownOrder } from '../shared/store-new-order'
import { createEmptyRow, isBlank, isSent, isUntouched, type BulkOrderRow } from './bulk-row'

/** The table as kept in `localStorage`. */
interface BulkOrderDraft {
  rows: BulkOrderRow[]
  nextRowId: number
  savedAt: string
}

/** Keeps which rows were sent, but no error messages or ticks. */
export const toDraft = (rows: readonly BulkOrderRow[], nextRowId: number): BulkOrderDraft => ({
  rows: rows.map((row) => ({
    ...row,
    _status: isSent(row) ? 'success' : 'pending',
    _errorMsg: '',
    _selected: false,
  })),
  nextRowId,
  savedAt: new Date().toISOString(),
})

/** Null for a draft without rows. Throws for invalid JSON. */
export function readDraft(text: string): Pick<BulkOrderDraft, 'rows' | 'nextRowId'> | null {
  const kept = JSON.parse(text) as Partial<BulkOrderDraft> | null
  if (!kept?.rows) return null
  const rows = kept.rows.map((sparse) => {
    const row = { ...createEmptyRow(sparse.id), ...sparse, products: (sparse.products ?? []).map(lineOfKept) }
    // A blank row gets today's date.
    return { ...row, orderdate: (!isBlank(row) && row.orderdate) || todayInKorea() }
  })
  if (!rows.length) return null
  return { rows, nextRowId: kept.nextRowId || Math.max(...rows.map((row) => row.id)) + 1 }
}

/** Keeps the user's unfinished table. */
export function useBulkDraft(current: () => BulkOrderDraft) {
  const key = ['bulkOrder', companyKey() || 'default', $globalState.id].filter(Boolean).join('_')
  const what = '대량주문'
  const { save, saveSoon, flush, clear } = useKeptText(key, what, () => JSON.stringify(current()))

  async function loadFromStorage() {
    const draft = await readKept(key, what, readDraft)
    // These orders must not be mistaken for one whose response was lost.
    for (const row of draft?.rows ?? []) if (row._delivery.orderId) noteKnownOrder(row._delivery.orderId)
    return draft
  }

  /** An untouched table is not kept. */
  const keep = () => (current().rows.every(isUntouched) ? clear() : saveSoon())
  return { loadFromStorage, saveToStorage: save, saveSoon: keep, flush, clearStorage: clear }
}
export type BulkDraft = ReturnType<typeof useBulkDraft>
