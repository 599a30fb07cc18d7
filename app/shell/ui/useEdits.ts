import { computed, reactive } from 'vue'
import { mayClose, registerUnsaved } from '@/core'
import { useRowEdits, type EditedList } from './row-edits'
import { useRowMarks, type RefusedRow } from './row-marks'
import { useSaving, type SaveOptions, type SaveOutcome } from './save-edits'
import type { Column, Key } from './table'

export interface EditOptions<Row extends object> extends SaveOptions<Row> {
  /** The rows belong to a form: edits change them directly, and the form saves them. */
  inForm?: boolean
  /** Creates a blank row. */
  blank?: () => Row
  /** Question before this many changed rows are discarded; default "저장하지 않고 닫을까요?". */
  question?: (changed: number) => string
}

/** Unsaved edits of a list. Its rows change only after saving. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- tables take lists with and without `read`
export interface Edits<Row extends object, Request = any> {
  /** Changes fields of a row; unsaved until the list is saved. */
  edit(row: Row, fields: Partial<Row>): void
  /** Appends new rows, or a blank one, which alone does not count as unsaved. */
  add(rows?: readonly Row[]): void
  /** Removes new rows, or stored ones that the server has deleted. */
  remove(rows: Row | readonly Row[]): void
  /** The row with its unsaved edits. */
  current(row: Row): Row
  /** The stored row; undefined for a new one. */
  stored(row: Row): Row | undefined
  /** New and changed rows as they will be sent: in list order, then those of other pages. */
  readonly changed: readonly Row[]
  hasChanged(row: Row): boolean
  readonly isChanged: boolean
  readonly isSaving: boolean
  /**
   * Sends every changed row by itself, six at a time, and passes `request` to `ask`. A list with `read` is read again first: fields
   * that only a colleague has changed keep the new values, and the user is asked about those that both have changed. After an unknown
   * outcome, rows that are still unsaved are compared and sent once more. `fault` is the reason below a refused row when the server
   * gives none.
   */
  saveEach(save: (row: Row, request: Request) => Promise<unknown>, fault?: string): Promise<SaveOutcome<Row>>
  /** The same in one request, which may return the refused rows. The caller handles what it throws. */
  saveAll(
    save: (rows: readonly Row[], request: Request) => Promise<readonly RefusedRow[] | void>,
  ): Promise<SaveOutcome<Row>>
  /** Set by `DataTable`: they name rows and fields in the question about conflicts. */
  columns: readonly Column[]
  /** Shows reasons below rows until the next save. */
  refuse(rows: readonly RefusedRow[]): void
  readonly refused: readonly Row[]
  reasonOf(row: Row): string | undefined
  /** Discards all unsaved edits. */
  discard(): void
  /** For the `before-close` of the window around the table. */
  mayClose(): Promise<boolean>
  /** The focus is in the table: search and sorting wait until it leaves. */
  isTyping: boolean
  /** The row that the table scrolls to: the first refused one, or a blank one, which gets the focus. */
  readonly sought: { key: Key; isBlank?: boolean } | null
}

/** Rows of a form are changed directly. The form compares and saves them. */
function editInForm<Row extends object>({ loaded, keyOf }: EditedList<Row>) {
  const rows = () => loaded() as Row[]
  return {
    edit(row: Row, fields: Partial<Row>) {
      const key = keyOf(row)
      const edited = rows().find((one) => keyOf(one) === key)
      if (edited) Object.assign(edited, fields)
    },
    add(added: readonly Row[]): Key[] {
      rows().push(...added)
      return rows().slice(-added.length).map(keyOf)
    },
    remove(keys: ReadonlySet<Key>) {
      for (let at = rows().length - 1; at >= 0; at--) if (keys.has(keyOf(rows()[at]))) rows().splice(at, 1)
    },
    stored: () => undefined,
  }
}

/** The unsaved edits of a list. `members` become part of the list. */
export function useEdits<Row extends object>(options: EditOptions<Row>, list: EditedList<Row>) {
  const { inForm, blank, question } = options
  const edits = useRowEdits(list)
  const { all, searched, changed, isChanged, isTyping } = edits
  const marks = useRowMarks(() => all.value, list.keyOf)
  const saving = useSaving(options, list, edits, marks)
  const { edit, add, remove, stored } = inForm ? { ...edits, ...editInForm(list) } : edits

  const unsaved = reactive({
    isChanged,
    isSaving: saving.isSaving,
    question: computed(() => question?.(changed.value.length)),
  })
  registerUnsaved(unsaved)

  const members = {
    edit,
    add(rows?: readonly Row[]) {
      const keys = add(rows ?? [blank ? blank() : ({} as Row)], !rows)
      if (!inForm) marks.pin(keys)
      if (!rows) marks.sought.value = { key: keys[0], isBlank: true }
    },
    remove: (rows: Row | readonly Row[]) => remove(new Set(([rows].flat() as Row[]).map(list.keyOf))),
    current: edits.current,
    stored,
    changed,
    hasChanged: edits.hasChanged,
    isChanged,
    ...saving,
    refuse: marks.refuse,
    refused: marks.refused,
    reasonOf: marks.reasonOf,
    sought: marks.sought,
    discard() {
      edits.discard()
      marks.clear()
    },
    mayClose: () => mayClose(unsaved),
    isTyping,
  }
  return { members, all, searched, isPinned: marks.isPinned, unpin: marks.unpin }
}
