import { $globalState, companyKey, readKept, todayInKorea, useKeptText } from '@/core'
import { lineOfKept } from '@/core/order/line-sources'
import { noteStoredOrder } from '../shared/order-delivery'
import { createEmptyRow, isBlank, isSent, isUntouched, type BulkOrderRow } from './bulk-row'

/** The table as it lies in the page's storage between two openings. */
interface BulkOrderDraft {
  rows: BulkOrderRow[]
  nextRowId: number
  savedAt: string
}

/** What is to be kept: sent rows stay sent, and of a failure only the row itself. */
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

/** Null for a draft without rows; throws for a text that is none. */
export function readDraft(text: string): Pick<BulkOrderDraft, 'rows' | 'nextRowId'> | null {
  const kept = JSON.parse(text) as Partial<BulkOrderDraft> | null
  if (!kept?.rows) return null
  const rows = kept.rows.map((sparse) => {
    const row = { ...createEmptyRow(sparse.id), ...sparse, products: (sparse.products ?? []).map(lineOfKept) }
    // A row that nobody has touched since yesterday is one of today.
    return { ...row, orderdate: (!isBlank(row) && row.orderdate) || todayInKorea() }
  })
  if (!rows.length) return null
  return { rows, nextRowId: kept.nextRowId || Math.max(...rows.map((row) => row.id)) + 1 }
}

/** The unfinished table of a user. */
export function useBulkDraft(current: () => BulkOrderDraft) {
  const key = ['bulkOrder', companyKey() || 'default', $globalState.id].filter(Boolean).join('_')
  const what = '대량주문'
  const { save, saveSoon, flush, clear } = useKeptText(key, what, () => JSON.stringify(current()))

  async function loadFromStorage() {
    const draft = await readKept(key, what, readDraft)
    // An order that is stored is never taken for one that has yet to be found.
    for (const row of draft?.rows ?? []) if (row._delivery.orderId) noteStoredOrder(row._delivery.orderId)
    return draft
  }

  /** A table in which nothing was typed is no unfinished work. */
  const keep = () => (current().rows.every(isUntouched) ? clear() : saveSoon())
  return { loadFromStorage, saveToStorage: save, saveSoon: keep, flush, clearStorage: clear }
}
export type BulkDraft = ReturnType<typeof useBulkDraft>
