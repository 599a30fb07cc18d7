/*
 * Sends the changed rows of a list, one request per row or one for the whole batch, and reports
 * which were stored. Both ways run through `save`, which checks the rows and, if some of them were
 * stored before and a comparison is possible, merges them with their present state before sending.
 * Saved rows go back to `edits`, which drops the values that were sent; other rows keep their
 * edits. Refusals are collected in `marks`, which must be cleared before an attempt, as they also
 * decide what counts as refused.
 */
import { ref, shallowRef } from 'vue'
import {
  createLimiter,
  DELETED_ELSEWHERE,
  failureReason,
  isCanceled,
  isOutcomeUnknown,
  isResponseLost,
  mergeEdits,
  saveCompared,
  type Conflict,
} from '@/core'
import { normalOptions } from './options'
import type { EditedList, RowEdits } from './row-edits'
import type { RefusedRow, RowMarks } from './row-marks'
import { cellText, type Column, type Key } from './table'

export interface SaveOptions<Row> {
  /**
   * For rows that stand for several stored records: reads these and returns what a colleague has changed as well. Otherwise
   * the rows are compared with those of `read`.
   */
  compare?: (rows: readonly Row[]) => Promise<{ conflicts: readonly Conflict[] }>
  /** Error text of a row, shown below it; nothing is saved then. */
  check?: (row: Row) => string | null | undefined | false
}

export interface SaveOutcome<Row> {
  /** Every changed row was saved. */
  done: boolean
  saved: readonly Row[]
  /** Rows that stay unsaved, each with its reason below it. */
  refused: readonly Row[]
}

/** A changed row, merged with the stored one. */
interface ComparedRow<Row> {
  key: Key
  row: Row
  /**
   * The row as just read; missing for new and deleted rows, and when `options.compare` did the
   * reading.
   */
  stored?: Row
  isDeleted?: boolean
}

interface Sent<Row> {
  saved: readonly Row[]
  /** The error of a request with unknown outcome. Its row is refused. */
  unclear?: unknown
}
type Send<Row> = (rows: readonly Row[], request: { silent: true }) => Promise<Sent<Row>>

/** Saves the changed rows of a list, after comparing them with those that colleagues have stored. */
export function useSaving<Row extends object>(
  options: SaveOptions<Row>,
  { keyOf, withKey, reload, readAll }: EditedList<Row>,
  edits: RowEdits<Row>,
  marks: RowMarks<Row>,
) {
  const isSaving = ref(false)

  // Comparison

  const columns = shallowRef<readonly Column[]>([])
  // Names the row by its first column with text, and shows a value by its option label where the
  // column is edited with a list of options.
  function conflictOf(field: string, mine: Row, theirs: Row): Conflict {
    const name = columns.value.map((column) => cellText(column, mine)).find(Boolean) ?? ''
    const column = columns.value.find(({ key }) => key === field)
    function shown(row: Row) {
      const value = row[field as keyof Row]
      const editing = typeof column?.edit === 'function' ? column.edit(row) : column?.edit
      const choice = Array.isArray(editing) && normalOptions(editing).find((one) => one.value === value)
      return choice ? choice.label : column ? cellText(column, row) : value
    }
    return { label: `${name} ${column?.label ?? ''}`.trim(), theirs: shown(theirs), mine: shown(mine) }
  }

  async function compare(
    rows: readonly Row[],
  ): Promise<{ compared: ComparedRow<Row>[]; conflicts: readonly Conflict[] }> {
    if (options.compare) {
      const { conflicts } = await options.compare(rows)
      return { compared: rows.map((row) => ({ key: keyOf(row), row })), conflicts }
    }
    // Rows listed by the same query object share one read; rows without a query add none.
    const queries = new Set(rows.flatMap((row) => edits.origin(row)?.query ?? []))
    const storedNow = new Map((await readAll!(queries)).map((row) => [keyOf(row), row]))
    const conflicts: Conflict[] = []
    const compared = rows.map((row) => {
      // A new row has no `before` and is sent as it is. A row that had one but is not among those
      // read counts as deleted.
      const [key, before] = [keyOf(row), edits.stored(row)]
      const stored = before && storedNow.get(key)
      if (!stored) return { key, row, isDeleted: !!before }
      // The base keeps what a field held when it was first edited. If 5 was changed to 7 and a
      // reload then brought 6, the base is still 5, so the colleague's 6 is not overlooked.
      const base = { ...before, ...edits.origin(row)?.base }
      const { merged, conflicts: fields } = mergeEdits(base, row, stored)
      conflicts.push(...fields.map((field) => conflictOf(field as string, row, stored)))
      return { key, row: withKey(merged, key), stored }
    })
    return { compared, conflicts }
  }

  // Sending

  async function sendCompared(rows: readonly Row[], send: Send<Row>): Promise<Sent<Row>> {
    const saved = new Map<Key, Row>()
    // Set as soon as a send begins. From then on `unsaved` leaves out new rows and those already
    // saved.
    let isRetry = false
    let unclear: unknown
    let thrown: unknown
    // A new row could be created twice.
    const unsaved = () => rows.filter((row) => !isRetry || (edits.stored(row) && !saved.has(keyOf(row))))
    async function store({ compared }: { compared: ComparedRow<Row>[] }, request: { silent: true }) {
      // Moves the base of the edits to the state just read, so that a later comparison starts from
      // there even if this request fails.
      for (const { key, stored } of compared) if (stored) edits.rebase(key, stored)
      // Removes reasons from an earlier attempt; otherwise `saveAll` would still count a row as
      // refused after it was stored.
      marks.clear(new Set(compared.map(({ key }) => key)))
      const existing = compared.flatMap(({ row, isDeleted }) => (isDeleted ? [] : row))
      isRetry = true
      const sent: Sent<Row> = existing.length
        ? await send(existing, request).catch((error) => {
            thrown = error
            throw error
          })
        : { saved: [] }
      for (const row of sent.saved) saved.set(keyOf(row), row)
      const deleted = compared.filter(({ isDeleted }) => isDeleted)
      marks.refuse(deleted.map(({ key }) => ({ key, reason: DELETED_ELSEWHERE })))
      // Overwritten by each completed send, so a clear second result cancels the doubt left by the
      // first.
      unclear = sent.unclear
      if (unclear) throw unclear
    }
    await saveCompared(() => compare(unsaved()), store).catch((error) => {
      // Its reason is shown below the row. The second comparison may fail, too.
      if (!unclear) throw thrown ?? error
    })
    return { saved: [...saved.values()] }
  }

  async function save(send: Send<Row>): Promise<SaveOutcome<Row>> {
    const rows = edits.changed.value
    if (isSaving.value) return { done: false, saved: [], refused: [] }
    marks.clear()
    // One faulty row holds back the whole save, and each faulty row gets its own reason.
    const faults = rows.flatMap((row) => {
      const reason = options.check?.(row)
      return reason ? { key: keyOf(row), reason } : []
    })
    marks.refuse(faults)
    let saved: readonly Row[] = []
    if (!faults.length) {
      isSaving.value = true
      try {
        // If the changed rows are all new, there is nothing to compare and they are sent directly.
        const isCompared = (options.compare || readAll) && rows.some(edits.stored)
        saved = (await (isCompared ? sendCompared(rows, send) : send(rows, { silent: true }))).saved
        // Compares with the values sent, so text typed during the request stays unsaved.
        saved.forEach(edits.markSaved)
      } finally {
        isSaving.value = false
        edits.settleUnlessTyping()
      }
      // `markSaved` keeps the new flag, so this still finds rows that need to be read again under
      // their server key.
      if (saved.some(edits.isNew)) await reload()
    }
    // Canceled or skipped rows have no mark, so `done` depends on the number saved rather than on
    // `refused` being empty.
    return { done: saved.length === rows.length, saved, refused: rows.filter(marks.isRefused) }
  }

  async function saveEach(
    store: (row: Row, request: { silent: true }) => Promise<unknown>,
    fault = '저장하지 못했습니다.',
  ): Promise<SaveOutcome<Row>> {
    const changed = edits.changed.value
    const refuse = (rows: readonly Row[], error: unknown) =>
      marks.refuse(rows.map((row) => ({ key: keyOf(row), reason: failureReason(error, fault) })))
    async function sendEach(rows: readonly Row[], request: { silent: true }): Promise<Sent<Row>> {
      const inTurn = createLimiter()
      const saved: Row[] = []
      let unclear: unknown
      let isServerAway = false
      async function send(row: Row) {
        // After a lost response the remaining requests would only time out, too.
        if (isServerAway) return
        try {
          await store(row, request)
          saved.push(row)
        } catch (error) {
          if (isResponseLost(error)) isServerAway = true
          // A canceled request leaves its row unsaved without a reason.
          if (isCanceled(error)) return
          if (isOutcomeUnknown(error)) unclear ??= error
          console.error('저장 실패:', (error as Error).message)
          refuse([row], error)
        }
      }
      // `send` catches the errors of `store`, so one failed row does not stop the others from
      // being reported.
      await Promise.all(rows.map((row) => inTurn(() => send(row))))
      return { saved, unclear }
    }
    try {
      // Without `await` a rejection would bypass the catch below.
      return await save(sendEach)
    } catch (error) {
      // The stored rows could not be read, so nothing was sent.
      if (isCanceled(error)) return { done: false, saved: [], refused: [] }
      refuse(changed, error)
      return { done: false, saved: [], refused: changed }
    }
  }

  const saveAll = (
    store: (rows: readonly Row[], request: { silent: true }) => Promise<readonly RefusedRow[] | void>,
  ): Promise<SaveOutcome<Row>> =>
    save(async (rows, request) => {
      // A `store` that returns nothing has refused nothing. If it throws, the error reaches the
      // caller, unlike in `saveEach`.
      const refused = (await store(rows, request)) ?? []
      marks.refuse(refused)
      return {
        saved: rows.filter((row) => !marks.isRefused(row)),
        unclear: refused.find(({ error }) => isOutcomeUnknown(error))?.error,
      }
    })

  return { isSaving, columns, saveEach, saveAll }
}
