import { companyKey, protectText, revealText, session, todayInKorea } from '@/core'
import { noteStoredOrder } from '../shared/stored-order'
import { createEmptyRow, isSent, type BulkOrderRow } from './bulk-row'

const SOON_MS = 500

/** The table as it lies in the page's storage between two openings. */
export interface BulkOrderDraft {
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
  const rows = kept.rows.map((row) => ({
    ...createEmptyRow(row.id),
    ...row,
    orderdate: row.orderdate || todayInKorea(),
  }))
  if (!rows.length) return null
  return { rows, nextRowId: kept.nextRowId || Math.max(...rows.map((row) => row.id)) + 1 }
}

/**
 * The unfinished table of a company. It holds resident numbers and bank data, so that it is stored protected. It outlives
 * the session when that expires, and goes when the user signs out.
 */
export function useBulkDraft(current: () => BulkOrderDraft) {
  const key = `bulkOrder_${companyKey() || 'default'}`
  const owner = session.number
  let isWanted = false
  let writing: Promise<void> | null = null
  /** Counts up with every removal: what was being written then is out of date. */
  let round = 0

  async function loadFromStorage() {
    const kept = localStorage.getItem(key)
    if (!kept) return null
    try {
      const draft = readDraft(await revealText(kept))
      // An order that is stored is never taken for one that has yet to be found.
      for (const row of draft?.rows ?? []) if (row._orderId) noteStoredOrder(row._orderId)
      return draft
    } catch (error) {
      console.error('대량주문 복원 실패:', (error as Error).message)
      return null
    }
  }

  /** One write at a time, always of the newest state; resolves when that is stored. */
  function saveToStorage(): Promise<void> {
    isWanted = true
    writing ??= Promise.resolve().then(write)
    return writing
  }

  /** What is typed is gathered for a moment: a write takes longer than a key. */
  let waiting: ReturnType<typeof setTimeout> | undefined
  const saveSoon = () => void (waiting ??= setTimeout(flush, SOON_MS))
  function flush() {
    if (waiting === undefined) return
    clearTimeout(waiting)
    waiting = undefined
    void saveToStorage()
  }

  async function write() {
    while (isWanted) {
      isWanted = false
      const mine = round
      try {
        const kept = await protectText(JSON.stringify(current()))
        // Signing out has emptied the storage: nothing comes back into it.
        if (round === mine && session.number === owner) localStorage.setItem(key, kept)
      } catch (error) {
        console.error('대량주문 임시저장 실패:', (error as Error).message)
      }
    }
    writing = null
  }

  function clearStorage() {
    clearTimeout(waiting)
    waiting = undefined
    round++
    isWanted = false
    localStorage.removeItem(key)
  }

  return { loadFromStorage, saveToStorage, saveSoon, flush, clearStorage }
}
export type BulkDraft = ReturnType<typeof useBulkDraft>
