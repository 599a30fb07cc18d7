/*
 * Answers reads from memory and holds back inserts and replacements until `write` passes them to
 * the parent class, which works on the file. A table's rows are loaded on first use, and lookups
 * by value build an index per field that later changes keep current. Rows of tables marked
 * `shared` bypass the buffer. Removing a row that is already in the file takes effect there at
 * once. Rows written directly through the wrapped `Records` after loading are not noticed.
 */
import { Records, type ListOptions, type Row, type Where } from './store'

/**
 * `rows` and the index groups hold the same objects. `added` and `changed` hold only numbers, so
 * `write` stores the latest state of each row.
 */
interface BufferedTable {
  rows: Map<number, Row>
  /** Records by value, for each field that was queried. */
  indexes: Map<string, Map<string, Set<Row>>>
  added: Set<number>
  changed: Set<number>
}

const isPlain = (value: unknown) => value !== undefined && (value === null || typeof value !== 'object')
/**
 * Gives values that count as equal the same text: true and 1, 7 and '7', a missing field and null.
 */
const textOf = (value: unknown) => String(typeof value === 'boolean' ? Number(value) : (value ?? null))

/** Whether a field meets a condition of `Where`; the same result as in SQL. */
function matches(field: unknown, expected: unknown): boolean {
  if (expected === undefined) return true
  if (isPlain(expected)) return textOf(field) === textOf(expected)
  if (Array.isArray(expected))
    return field != null && expected.some((value) => textOf(field) === textOf(value))
  const { contains, from, to, not } = expected as Row
  // Empty parts are dropped, so `contains: ''` sets no condition. Of several parts, one match is
  // enough.
  const texts = [contains].flat().filter(Boolean)
  const text = textOf(field).toLowerCase()
  if (texts.length && (field == null || !texts.some((part) => text.includes(String(part).toLowerCase())))) {
    return false
  }
  if ((from || to) && field == null) return false
  // Both bounds are inclusive. ISO days compare correctly as text: from '2026-01-02' to
  // '2026-01-31' keeps the first day and drops '2026-02-01'.
  if ((from && (field as string) < from) || (to && (field as string) > to)) return false
  // A null field passes `{ not: 7 }`, which a bare SQL `<>` would reject.
  return not === undefined || textOf(field) !== textOf(not)
}

/**
 * The records of one company, kept in memory until `write`. Adds very many records, such as the demo data, with a
 * single wait for the disk.
 */
export class BufferedRecords extends Records {
  private readonly buffers = new Map<string, BufferedTable>()
  /** The last number of each sequence, and a table that uses it. */
  private readonly numbers = new Map<string, { table: string; last: number }>()

  constructor(private readonly stored: Records) {
    super(stored.file, stored.tables, stored.company)
  }

  /**
   * For a buffered table, the result holds the buffered objects themselves; changing a field in
   * place would leave the indexes stale.
   */
  override list(table: string, where: Where = {}, choice: ListOptions = {}): Row[] {
    if (this.definition(table).shared) return this.stored.list(table, where, choice)
    const conditions = Object.entries(where)
    const { text, in: fields = [] } = choice.search ?? {}
    const word = String(text ?? '').trim()
    // The candidates are only a preselection, so all conditions are checked here.
    const found = this.candidates(table, where).filter(
      (row) =>
        conditions.every(([name, expected]) => matches(row[name], expected)) &&
        (!word || fields.some((name) => matches(row[name], { contains: word }))),
    )
    const offset = choice.offset ?? 0
    return this.sorted(table, found, choice.sort).slice(offset, offset + (choice.limit ?? Infinity))
  }

  override get(table: string, number: unknown): Row | undefined {
    return this.definition(table).shared
      ? this.stored.get(table, number)
      : this.buffer(table).rows.get(Number(number))
  }

  override count(table: string, where: Where = {}, search?: ListOptions['search']): number {
    return this.definition(table).shared
      ? this.stored.count(table, where, search)
      : this.list(table, where, { search }).length
  }

  override remove(table: string, where: Where): number {
    if (this.definition(table).shared) return this.stored.remove(table, where)
    const removed = this.list(table, where)
    const buffer = this.buffer(table)
    for (const row of removed) {
      const number = row[this.key(table)]
      this.index(buffer, row, 'delete')
      buffer.rows.delete(number)
      buffer.changed.delete(number)
      // A number still in `added` was never written, so the file has nothing to delete.
      if (!buffer.added.delete(number)) this.stored.remove(table, { [this.key(table)]: number })
    }
    return removed.length
  }

  /** SQL sees only what is in the file. */
  override query(sql: string, values: unknown[] = []): Row[] {
    this.write()
    return this.stored.query(sql, values)
  }

  /** Stores what was added and changed. */
  write(): void {
    for (const [table, { rows, added, changed }] of this.buffers) {
      for (const number of added) super.insert(table, rows.get(number)!)
      // A row that was added and then changed has just been inserted in its final state.
      for (const number of changed) if (!added.has(number)) super.replace(table, rows.get(number)!)
      added.clear()
      changed.clear()
    }
    // Until now the numbers were only counted in memory. Requesting the last one moves the file's
    // sequence on, so after 100 it gives 101.
    for (const { table, last } of this.numbers.values()) super.number(table, last)
  }

  protected override insert(table: string, row: Row): Row {
    if (this.definition(table).shared) return super.insert(table, row)
    this.buffer(table).added.add(row[this.key(table)])
    return this.put(table, row)
  }

  protected override replace(table: string, row: Row): Row {
    if (this.definition(table).shared) return super.replace(table, row)
    const buffer = this.buffer(table)
    const number = row[this.key(table)]
    buffer.changed.add(number)
    // The old row's values name the groups it is in, so it must leave them before `put` overwrites
    // it.
    this.index(buffer, buffer.rows.get(number)!, 'delete')
    return this.put(table, row)
  }

  protected override number(table: string, requested: unknown): number {
    const { sequence = table, first = 1 } = this.definition(table)
    const last = this.numbers.get(sequence)?.last ?? this.lastNumber(sequence)
    // With last 5 and first 100, the next number is 100. A requested number is used as it is, even
    // below `first`.
    const next = Number(requested) || Math.max(last + 1, first)
    // A low request must not turn the sequence back: after 100, a requested 7 leaves `last` at
    // 100.
    this.numbers.set(sequence, { table, last: Math.max(last, next) })
    return next
  }

  private buffer(table: string): BufferedTable {
    let buffer = this.buffers.get(table)
    if (!buffer) {
      // This has to ask `stored`, because this class's own `list` would call `buffer` again
      // without end.
      const rows = this.stored.list(table).map((row): [number, Row] => [row[this.key(table)], row])
      buffer = { rows: new Map(rows), indexes: new Map(), added: new Set(), changed: new Set() }
      this.buffers.set(table, buffer)
    }
    return buffer
  }

  private put(table: string, row: Row): Row {
    const buffer = this.buffer(table)
    buffer.rows.set(row[this.key(table)], row)
    this.index(buffer, row, 'add')
    return row
  }

  private index({ indexes }: BufferedTable, row: Row, change: 'add' | 'delete'): void {
    for (const [name, values] of indexes) {
      const value = textOf(row[name])
      // Groups that become empty stay in the map, so `candidates` checks their size.
      const rows = values.get(value) ?? new Set()
      rows[change](row)
      values.set(value, rows)
    }
  }

  /** Records that can match: the one with the given number, else the smallest group with one of the plain values. */
  private candidates(table: string, where: Where): Row[] {
    const buffer = this.buffer(table)
    const key = this.key(table)
    if (key in where && isPlain(where[key])) {
      const row = buffer.rows.get(Number(where[key]))
      return row ? [row] : []
    }
    let fewest: Iterable<Row> = buffer.rows.values()
    let least = Infinity
    for (const [name, expected] of Object.entries(where)) {
      if (!isPlain(expected)) continue
      const rows = this.indexOf(buffer, name).get(textOf(expected))
      if (!rows?.size) return []
      if (rows.size < least) [fewest, least] = [rows, rows.size]
      // Checking fewer than ten rows costs little, so no further index is consulted or built.
      if (least < 10) break
    }
    return [...fewest]
  }

  private indexOf(buffer: BufferedTable, name: string): Map<string, Set<Row>> {
    let values = buffer.indexes.get(name)
    if (!values) {
      values = new Map()
      buffer.indexes.set(name, values)
      for (const row of buffer.rows.values()) {
        const value = textOf(row[name])
        values.set(value, (values.get(value) ?? new Set()).add(row))
      }
    }
    return values
  }

  private sorted(table: string, rows: Row[], sort = this.key(table)): Row[] {
    if (rows.length < 2) return rows
    // 'colour, size desc' becomes [['colour'], ['size', 'desc']]; a later field counts only when
    // the earlier ones are equal.
    const fields = sort.split(',').map((part) => part.trim().split(' '))
    return rows.sort((one, other) => {
      for (const [name, direction] of fields) {
        // Null sorts as '', before any other text, so with 'day desc' a record without a day comes
        // last.
        const [first, second] = [one[name] ?? '', other[name] ?? '']
        if (first !== second) return (first < second ? -1 : 1) * (direction === 'desc' ? -1 : 1)
      }
      return 0
    })
  }
}
