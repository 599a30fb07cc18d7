import { computed, ref, shallowReactive, shallowRef, toRaw } from 'vue'
import type { Key } from './table'

/** The list whose rows are edited. */
export interface EditedList<Row extends object> {
  /** The rows as loaded, without unsaved edits. */
  loaded: () => readonly Row[]
  keyOf: (row: Row) => Key
  /** Gives a copy the key of its row. */
  withKey: (copy: Row, key: Key) => Row
  /** Called after new rows were saved, to read their server data. */
  reload: () => Promise<void>
  /** The query of the shown rows. */
  query?: () => object | undefined
  /** Reads all rows of these queries for a comparison. */
  readAll?: (queries: ReadonlySet<object>) => Promise<readonly Row[]>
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
  /** The loaded rows when `stored` was set; rows loaded later replace it. */
  loaded: readonly Row[]
  /** The query that listed the row when it was first edited. */
  query?: object
  /** Cached result of `editedRow`. */
  cache?: { stored: Row | undefined; row: Row }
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

const isUnsaved = <Row>(edit: Edit<Row> | undefined) =>
  !!edit && ((edit.isNew && !edit.stored) || Object.keys(edit.fields).length > 0)

/** Holds the unsaved edits of a list, and its rows with them. */
export function useRowEdits<Row extends object>({ loaded, keyOf, withKey, query }: EditedList<Row>) {
  const edits = shallowReactive(new Map<Key, Edit<Row>>())
  /** Tracks the map as a whole instead of thousands of entries. */
  const allEdits = () => (void edits.size, toRaw(edits))
  const loadedByKey = computed(() => new Map(loaded().map((row) => [keyOf(row), row])))
  /** Rows removed from `loaded`. */
  const removed = shallowRef<{ keys: ReadonlySet<Key>; loaded: readonly Row[] }>({
    keys: new Set(),
    loaded: [],
  })

  const storedRow = (key: Key, edit: Edit<Row>) =>
    edit.loaded === loaded() ? edit.stored : (loadedByKey.value.get(key) ?? edit.stored)
  function editedRow(key: Key, edit: Edit<Row>): Row {
    const stored = storedRow(key, edit)
    if (!edit.cache || edit.cache.stored !== stored)
      edit.cache = { stored, row: withKey({ ...(stored as Row), ...edit.fields }, key) }
    return edit.cache.row
  }

  /** A saved new row stays until the next rows arrive, which contain it under its server key. */
  const isAdded = (edit: Edit<Row>) => !!edit.isNew && (!edit.stored || edit.loaded === loaded())
  function rowsWith(edits: ReadonlyMap<Key, Edit<Row>>): readonly Row[] {
    const rows = loaded()
    const removedKeys = removed.value.loaded === rows ? removed.value.keys : undefined
    if (!edits.size && !removedKeys) return rows
    const remaining = removedKeys ? rows.filter((row) => !removedKeys.has(keyOf(row))) : rows
    const added = [...edits].filter(([, edit]) => isAdded(edit))
    return [
      ...remaining.map((row) => {
        const key = keyOf(row)
        const edit = edits.get(key)
        return edit ? editedRow(key, edit) : row
      }),
      ...added.map(([key, edit]) => editedRow(key, edit)),
    ]
  }
  const all = computed(() => rowsWith(allEdits()))

  // Search and sorting ignore edits until the focus leaves the table.
  const focused = ref(false)
  const settled = ref(0)
  const settle = () => void settled.value++
  const searched = computed(() => (settled.value, rowsWith(toRaw(edits))))
  const isTyping = computed({
    get: () => focused.value,
    set: (isFocused) => {
      if (focused.value && !isFocused) settle()
      focused.value = isFocused
    },
  })
  const settleUnlessTyping = () => focused.value || settle()

  const changed = computed(() => {
    const unsaved = new Map([...allEdits()].filter(([, edit]) => isUnsaved(edit)))
    const listed = unsaved.size ? all.value.filter((row) => unsaved.has(keyOf(row))) : []
    if (listed.length === unsaved.size) return listed
    const listedKeys = new Set(listed.map(keyOf))
    const ofOtherPages = [...unsaved].filter(([key]) => !listedKeys.has(key))
    return [...listed, ...ofOtherPages.map(([key, edit]) => editedRow(key, edit))]
  })
  const isChanged = computed(() => [...allEdits().values()].some((edit) => isUnsaved(edit) && !edit.isBlank))

  function edit(row: Row, fields: Partial<Row>) {
    const key = keyOf(row)
    const before: Edit<Row> = edits.get(key) ?? {
      fields: {},
      stored: loadedByKey.value.get(key) ?? row,
      loaded: loaded(),
      query: query?.(),
    }
    const stored = storedRow(key, before)
    const changes = Object.entries({ ...before.fields, ...fields }).filter(
      ([field, value]) => !stored || !isSame(value, stored[field as keyof Row]),
    )
    const unsaved = Object.fromEntries(changes) as Partial<Row>
    const base = valuesOf(unsaved, before.base, stored)
    edits.set(key, { ...before, isBlank: false, fields: unsaved, base, cache: undefined })
    settleUnlessTyping()
  }

  let lastNew = 0
  /** Appends new rows and returns their keys. */
  function add(rows: readonly Row[], isBlank: boolean): Key[] {
    const keys = rows.map((row) => {
      const key = `new-${++lastNew}`
      edits.set(key, { fields: row, isNew: true, isBlank, loaded: loaded(), query: query?.() })
      return key
    })
    settle()
    return keys
  }
  function remove(keys: ReadonlySet<Key>) {
    keys.forEach((key) => edits.delete(key))
    const before = removed.value.loaded === loaded() ? removed.value.keys : []
    removed.value = { keys: new Set([...before, ...keys]), loaded: loaded() }
    settle()
  }

  /** Marks the sent values as stored; later edits stay unsaved. */
  function markSaved(row: Row) {
    const key = keyOf(row)
    const edit = edits.get(key)
    if (!edit) return
    const later = Object.entries(edit.fields).filter(
      ([field, value]) => !isSame(value, row[field as keyof Row]),
    )
    const fields = Object.fromEntries(later) as Partial<Row>
    const { isNew, query } = edit
    edits.set(key, { fields, base: valuesOf(fields, row), isNew, query, stored: row, loaded: loaded() })
  }
  /** Takes the row as it is stored now. */
  function rebase(key: Key, stored: Row) {
    const edit = edits.get(key)
    if (!edit) return
    const base = valuesOf(edit.fields, stored)
    edits.set(key, { ...edit, base, stored, loaded: loaded(), cache: undefined })
  }

  return {
    all,
    searched,
    changed,
    isChanged,
    isTyping,
    settleUnlessTyping,
    edit,
    add,
    remove,
    markSaved,
    rebase,
    /** What the unsaved fields of a row replace, and the query that listed it. */
    origin: (row: Row) => edits.get(keyOf(row)),
    isNew: (row: Row) => !!edits.get(keyOf(row))?.isNew,
    hasChanged: (row: Row) => isUnsaved(edits.get(keyOf(row))),
    current(row: Row): Row {
      const key = keyOf(row)
      const edit = edits.get(key)
      return edit ? editedRow(key, edit) : row
    },
    stored(row: Row): Row | undefined {
      const key = keyOf(row)
      const edit = edits.get(key)
      return edit ? storedRow(key, edit) : loadedByKey.value.get(key)
    },
    discard() {
      edits.clear()
      settle()
    },
  }
}

export type RowEdits<Row extends object> = ReturnType<typeof useRowEdits<Row>>
