import { computed, reactive, ref, shallowReactive, shallowRef, toRaw } from 'vue'
import {
  createLimiter,
  DELETED_ELSEWHERE,
  failureReason,
  isCanceled,
  isOutcomeUnknown,
  isResponseLost,
  mayClose,
  mergeEdits,
  registerUnsaved,
  saveCompared,
  type Conflict,
} from '@/core'
import { normalOptions } from './options'
import { cellText, type Column, type Key } from './table'

export interface SaveOutcome<Row> {
  /** Every changed row was saved. */
  done: boolean
  saved: readonly Row[]
  /** Rows that stay unsaved, each with its reason below it. */
  refused: readonly Row[]
}

export interface EditOptions<Row extends object> {
  /** The rows belong to a form: edits change them directly, and the form saves them. */
  inForm?: boolean
  /** Creates a blank row. */
  blank?: () => Row
  /**
   * For rows that stand for several stored records: reads these and returns what a colleague has changed as well. Otherwise
   * the rows are compared with those of `read`.
   */
  compare?: (rows: readonly Row[]) => Promise<{ conflicts: readonly Conflict[] }>
  /** Error text of a row, shown below it; nothing is saved then. */
  check?: (row: Row) => string | null | undefined | false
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
   * that only a colleague has changed keep his values, and the user is asked about those that both have changed. After an unknown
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

interface RefusedRow {
  key: Key
  reason: string
  /** Why the request failed. After an unknown outcome the row is compared and sent once more. */
  error?: unknown
}

interface Edit<Row> {
  /** Unsaved fields; for a new row the whole record. */
  fields: Partial<Row>
  isNew?: boolean
  isBlank?: boolean
  /** What the fields replace, as it was stored when they were typed. */
  base?: Partial<Row>
  /** The stored row; undefined for a new one. */
  stored?: Row
  /** The list's rows when `stored` was set; rows loaded later replace it. */
  among: readonly Row[]
  /** The query that listed the row when it was first edited. */
  query?: object
  /** Cached result of `rowOf`. */
  whole?: { over: Row | undefined; row: Row }
}

/** Fields return text, so "" equals null and "5" equals 5. */
const textOf = (value: unknown) =>
  typeof value === 'object' && value ? JSON.stringify(value) : String(value ?? '')
const isSame = (one: unknown, other: unknown) => one === other || textOf(one) === textOf(other)

/** Of each field the value in `first`, else the one in `second`. */
const valuesOf = <Row extends object>(fields: Partial<Row>, first: Partial<Row> = {}, second?: Row) =>
  Object.fromEntries(
    (Object.keys(fields) as (keyof Row)[]).map((name) => [
      name,
      name in first ? first[name] : second?.[name],
    ]),
  ) as Partial<Row>

export function useEdits<Row extends object>(
  options: EditOptions<Row>,
  list: {
    given: () => readonly Row[]
    keyOf: (row: Row) => Key
    /** Gives a copy the key of its row. */
    name: (copy: Row, key: Key) => Row
    /** Called after new rows were saved, to read their server data. */
    reload: () => Promise<void>
    /** The query of the shown rows. */
    query?: () => object | undefined
    /** Reads all rows of these queries for a comparison. */
    read?: (queries: ReadonlySet<object>) => Promise<readonly Row[]>
  },
) {
  const { inForm, blank, check, question } = options
  const { given, keyOf, name } = list

  const edits = shallowReactive(new Map<Key, Edit<Row>>())
  /** Tracks the map as a whole instead of thousands of entries. */
  const allEdits = () => (void edits.size, toRaw(edits))
  const gone = shallowRef<{ keys: ReadonlySet<Key>; among: readonly Row[] }>({ keys: new Set(), among: [] })
  const byKey = computed(() => new Map(given().map((row) => [keyOf(row), row])))
  let lastNew = 0

  const storedOf = (key: Key, { stored, among }: Edit<Row>) =>
    among === given() ? stored : (byKey.value.get(key) ?? stored)
  function rowOf(key: Key, edit: Edit<Row>): Row {
    const over = storedOf(key, edit)
    if (!edit.whole || edit.whole.over !== over) {
      edit.whole = { over, row: name({ ...(over as Row), ...edit.fields }, key) }
    }
    return edit.whole.row
  }
  const isUnsaved = (edit: Edit<Row> | undefined) =>
    !!edit && ((edit.isNew && !edit.stored) || Object.keys(edit.fields).length > 0)
  /** A saved new row stays until the next rows arrive, which contain it under its server key. */
  const isHere = (edit: Edit<Row>) => !!edit.isNew && (!edit.stored || edit.among === given())

  function withEdits(typed: ReadonlyMap<Key, Edit<Row>>): readonly Row[] {
    const rows = given()
    const without = gone.value.among === rows ? gone.value.keys : undefined
    if (!typed.size && !without) return rows
    const known = without ? rows.filter((row) => !without.has(keyOf(row))) : rows
    const added = [...typed].filter(([, edit]) => isHere(edit))
    return [
      ...known.map((row) => {
        const key = keyOf(row)
        const edit = typed.get(key)
        return edit ? rowOf(key, edit) : row
      }),
      ...added.map(([key, edit]) => rowOf(key, edit)),
    ]
  }

  // Search and sorting ignore edits until the focus leaves the table.
  const typing = ref(false)
  const settled = ref(0)
  const searched = computed(() => (settled.value, withEdits(toRaw(edits))))
  const all = computed(() => withEdits(allEdits()))
  const settle = () => void settled.value++

  const changed = computed(() => {
    const unsaved = new Map([...allEdits()].filter(([, edit]) => isUnsaved(edit)))
    const here = unsaved.size ? all.value.filter((row) => unsaved.has(keyOf(row))) : []
    if (here.length === unsaved.size) return here
    const keys = new Set(here.map(keyOf))
    const hidden = [...unsaved].filter(([key]) => !keys.has(key))
    return [...here, ...hidden.map(([key, edit]) => rowOf(key, edit))]
  })
  const isChanged = computed(() => [...allEdits().values()].some((edit) => isUnsaved(edit) && !edit.isBlank))

  // Saving

  const isSaving = ref(false)
  const reasons = shallowRef<ReadonlyMap<Key, string>>(new Map())
  /** Rows shown regardless of the search text, until the next search. */
  const pinned = shallowRef<ReadonlySet<Key>>(new Set())
  const pin = (keys: readonly Key[]) => (pinned.value = new Set([...pinned.value, ...keys]))
  const sought = shallowRef<Edits<Row>['sought']>(null)

  function refuse(rows: readonly RefusedRow[]) {
    reasons.value = new Map([...reasons.value, ...rows.map(({ key, reason }) => [key, reason] as const)])
    pin(rows.map(({ key }) => key))
    const first = all.value.find((row) => reasons.value.has(keyOf(row)))
    if (first) sought.value = { key: keyOf(first) }
  }

  /** Marks the sent values as stored; later edits stay unsaved. */
  function confirm(row: Row) {
    const key = keyOf(row)
    const edit = edits.get(key)
    if (!edit) return
    const later = Object.entries(edit.fields).filter(
      ([field, value]) => !isSame(value, row[field as keyof Row]),
    )
    const fields = Object.fromEntries(later) as Partial<Row>
    edits.set(key, {
      fields,
      base: valuesOf(fields, row),
      isNew: edit.isNew,
      query: edit.query,
      stored: row,
      among: given(),
    })
  }

  const columns = shallowRef<readonly Column[]>([])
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

  interface Compared {
    key: Key
    row: Row
    theirs?: Row
    isDeleted?: boolean
  }
  /** The rows with what colleagues have stored since they were read. */
  async function compare(
    rows: readonly Row[],
  ): Promise<{ found: Compared[]; conflicts: readonly Conflict[] }> {
    if (options.compare) {
      const { conflicts } = await options.compare(rows)
      return { found: rows.map((row) => ({ key: keyOf(row), row })), conflicts }
    }
    const queries = new Set(rows.flatMap((row) => edits.get(keyOf(row))?.query ?? []))
    const stored = new Map((await list.read!(queries)).map((row) => [keyOf(row), row]))
    const conflicts: Conflict[] = []
    const found = rows.map((row) => {
      const [key, before] = [keyOf(row), own.stored(row)]
      const theirs = before && stored.get(key)
      if (!theirs) return { key, row, isDeleted: !!before }
      const base = { ...before, ...edits.get(key)?.base }
      const { merged, conflicts: fields } = mergeEdits(base, row, theirs)
      conflicts.push(...fields.map((field) => conflictOf(field as string, row, theirs)))
      return { key, row: name(merged, key), theirs }
    })
    return { found, conflicts }
  }

  /** `unclear`: the error of a request with unknown outcome. Its row is refused. */
  interface Sent {
    saved: readonly Row[]
    unclear?: unknown
  }
  type Send = (rows: readonly Row[], request: { silent: true }) => Promise<Sent>
  async function sendCompared(rows: readonly Row[], send: Send): Promise<Sent> {
    const saved = new Map<Key, Row>()
    let isRetry = false
    let unclear: unknown
    let thrown: unknown
    // A new row could be created twice.
    const unsaved = () => rows.filter((row) => !isRetry || (own.stored(row) && !saved.has(keyOf(row))))
    const store = async ({ found }: { found: readonly Compared[] }, request: { silent: true }) => {
      for (const { key, theirs } of found) {
        const edit = edits.get(key)
        if (!theirs || !edit) continue
        const base = valuesOf(edit.fields, theirs)
        edits.set(key, { ...edit, base, stored: theirs, among: given(), whole: undefined })
      }
      const again = new Set(found.map(({ key }) => key))
      reasons.value = new Map([...reasons.value].filter(([key]) => !again.has(key)))
      const left = found.flatMap(({ row, isDeleted }) => (isDeleted ? [] : row))
      isRetry = true
      const sent: Sent = left.length
        ? await send(left, request).catch((error) => {
            thrown = error
            throw error
          })
        : { saved: [] }
      for (const row of sent.saved) saved.set(keyOf(row), row)
      const deleted = found.filter(({ isDeleted }) => isDeleted)
      refuse(deleted.map(({ key }) => ({ key, reason: DELETED_ELSEWHERE })))
      unclear = sent.unclear
      if (unclear) throw unclear
    }
    await saveCompared(() => compare(unsaved()), store).catch((error) => {
      // Its reason is shown below the row. The second comparison may fail, too.
      if (!unclear) throw thrown ?? error
    })
    return { saved: [...saved.values()] }
  }

  async function save(send: Send): Promise<SaveOutcome<Row>> {
    const rows = changed.value
    if (isSaving.value) return { done: false, saved: [], refused: [] }
    reasons.value = new Map()
    const faults = rows.flatMap((row) => {
      const reason = check?.(row)
      return reason ? { key: keyOf(row), reason } : []
    })
    refuse(faults)
    let saved: readonly Row[] = []
    if (!faults.length) {
      isSaving.value = true
      try {
        const isCompared = (options.compare || list.read) && rows.some(own.stored)
        saved = (await (isCompared ? sendCompared(rows, send) : send(rows, { silent: true }))).saved
        saved.forEach(confirm)
      } finally {
        isSaving.value = false
        if (!typing.value) settle()
      }
      if (saved.some((row) => edits.get(keyOf(row))?.isNew)) await list.reload()
    }
    const refused = rows.filter((row) => reasons.value.has(keyOf(row)))
    return { done: saved.length === rows.length, saved, refused }
  }

  // Added and removed rows

  function add(rows?: readonly Row[]) {
    const fresh = rows ?? [blank ? blank() : ({} as Row)]
    if (inForm) {
      const mine = given() as Row[]
      mine.push(...fresh)
      if (!rows) sought.value = { key: keyOf(mine.at(-1)!), isBlank: true }
      return
    }
    const keys = fresh.map((row) => {
      const key = `new-${++lastNew}`
      edits.set(key, { fields: row, isNew: true, isBlank: !rows, among: given(), query: list.query?.() })
      return key
    })
    pin(keys)
    settle()
    if (!rows) sought.value = { key: keys[0], isBlank: true }
  }

  function remove(which: Row | readonly Row[]) {
    const keys = new Set(([which].flat() as Row[]).map(keyOf))
    if (inForm) {
      const rows = given() as Row[]
      for (let at = rows.length - 1; at >= 0; at--) if (keys.has(keyOf(rows[at]))) rows.splice(at, 1)
      return
    }
    keys.forEach((key) => edits.delete(key))
    const before = gone.value.among === given() ? gone.value.keys : []
    gone.value = { keys: new Set([...before, ...keys]), among: given() }
    settle()
  }

  const asked = computed(() => question?.(changed.value.length))
  const unsaved = reactive({ isChanged, isSaving, question: asked })
  registerUnsaved(unsaved)
  const own = {
    edit(row: Row, fields: Partial<Row>) {
      const key = keyOf(row)
      if (inForm) {
        const mine = given().find((one) => keyOf(one) === key)
        return void (mine && Object.assign(mine, fields))
      }
      const before: Edit<Row> = edits.get(key) ?? {
        fields: {},
        stored: byKey.value.get(key) ?? row,
        among: given(),
        query: list.query?.(),
      }
      const stored = storedOf(key, before)
      const typed = Object.entries({ ...before.fields, ...fields }).filter(
        ([field, value]) => !stored || !isSame(value, stored[field as keyof Row]),
      )
      const next = Object.fromEntries(typed) as Partial<Row>
      const base = valuesOf(next, before.base, stored)
      edits.set(key, { ...before, isBlank: false, fields: next, base, whole: undefined })
      if (!typing.value) settle()
    },
    add,
    remove,
    current(row: Row) {
      const key = keyOf(row)
      const edit = edits.get(key)
      return edit ? rowOf(key, edit) : row
    },
    stored(row: Row) {
      const key = keyOf(row)
      const edit = edits.get(key)
      if (inForm) return
      return edit ? storedOf(key, edit) : byKey.value.get(key)
    },
    changed,
    hasChanged: (row: Row) => isUnsaved(edits.get(keyOf(row))),
    isChanged,
    isSaving,
    sought,
    columns,
    saveEach(
      store: (row: Row, request: { silent: true }) => Promise<unknown>,
      fault = '저장하지 못했습니다.',
    ): Promise<SaveOutcome<Row>> {
      const all = changed.value
      return save(async (rows, request) => {
        const inTurn = createLimiter()
        const saved: Row[] = []
        let unclear: unknown
        let isServerAway = false
        const send = async (row: Row) => {
          // After a lost response the remaining requests would only time out, too.
          if (isServerAway) return
          try {
            await store(row, request)
            saved.push(row)
          } catch (error) {
            if (isResponseLost(error)) isServerAway = true
            if (isCanceled(error)) return
            if (isOutcomeUnknown(error)) unclear ??= error
            console.error('저장 실패:', (error as Error).message)
            refuse([{ key: keyOf(row), reason: failureReason(error, fault) }])
          }
        }
        await Promise.all(rows.map((row) => inTurn(() => send(row))))
        return { saved, unclear }
      }).catch((error) => {
        // The stored rows could not be read, so nothing was sent.
        if (isCanceled(error)) return { done: false, saved: [], refused: [] }
        refuse(all.map((row) => ({ key: keyOf(row), reason: failureReason(error, fault) })))
        return { done: false, saved: [], refused: all }
      })
    },
    saveAll: (
      store: (rows: readonly Row[], request: { silent: true }) => Promise<readonly RefusedRow[] | void>,
    ) =>
      save(async (rows, request) => {
        const refused = (await store(rows, request)) ?? []
        refuse(refused)
        return {
          saved: rows.filter((row) => !reasons.value.has(keyOf(row))),
          unclear: refused.find(({ error }) => isOutcomeUnknown(error))?.error,
        }
      }),
    refuse,
    refused: computed(() =>
      reasons.value.size ? all.value.filter((row) => reasons.value.has(keyOf(row))) : [],
    ),
    reasonOf: (row: Row) => reasons.value.get(keyOf(row)),
    discard() {
      edits.clear()
      reasons.value = new Map()
      settle()
    },
    mayClose: () => mayClose(unsaved),
    isTyping: computed({
      get: () => typing.value,
      set: (now) => {
        if (typing.value && !now) settle()
        typing.value = now
      },
    }),
  }

  return {
    own,
    all,
    searched,
    isPinned: (row: Row) => pinned.value.has(keyOf(row)),
    unpin: () => void (pinned.value.size && (pinned.value = new Set())),
  }
}
