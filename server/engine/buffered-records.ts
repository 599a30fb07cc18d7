import { Records, type ListOptions, type Row, type Where } from './store'

interface DraftTable {
  rows: Map<number, Row>
  /** For each field that was asked for, the records by its value. */
  indexes: Map<string, Map<string, Set<Row>>>
  added: Set<number>
  changed: Set<number>
}

const isPlain = (value: unknown) => value !== undefined && (value === null || typeof value !== 'object')
const textOf = (value: unknown) => String(typeof value === 'boolean' ? Number(value) : (value ?? null))

/** Whether a field is what was asked for; the same as in SQL. */
function fits(field: unknown, wanted: unknown): boolean {
  if (wanted === undefined) return true
  if (isPlain(wanted)) return textOf(field) === textOf(wanted)
  if (Array.isArray(wanted)) return field != null && wanted.some((value) => textOf(field) === textOf(value))
  const { contains, from, to, not } = wanted as Row
  const texts = [contains].flat().filter(Boolean)
  const text = textOf(field).toLowerCase()
  if (texts.length && (field == null || !texts.some((part) => text.includes(String(part).toLowerCase())))) {
    return false
  }
  if ((from || to) && field == null) return false
  if ((from && (field as string) < from) || (to && (field as string) > to)) return false
  return not === undefined || textOf(field) !== textOf(not)
}

/**
 * The records of one company, held in memory until `write`. Whoever adds very many at once, such as the demonstration,
 * does so through the same functions as ever and waits for the disk once.
 */
export class BufferedRecords extends Records {
  private readonly drafts = new Map<string, DraftTable>()
  /** The last number of each sequence, and a table that takes part in it. */
  private readonly numbers = new Map<string, { table: string; last: number }>()

  constructor(private readonly stored: Records) {
    super(stored.file, stored.tables, stored.company)
  }

  override list(table: string, where: Where = {}, choice: ListOptions = {}): Row[] {
    if (this.definition(table).shared) return this.stored.list(table, where, choice)
    const conditions = Object.entries(where)
    const { text, in: places = [] } = choice.search ?? {}
    const word = String(text ?? '').trim()
    const found = this.candidates(table, where).filter(
      (row) =>
        conditions.every(([name, wanted]) => fits(row[name], wanted)) &&
        (!word || places.some((name) => fits(row[name], { contains: word }))),
    )
    const offset = choice.offset ?? 0
    return this.sorted(table, found, choice.sort).slice(offset, offset + (choice.limit ?? Infinity))
  }

  override get(table: string, number: unknown): Row | undefined {
    return this.definition(table).shared
      ? this.stored.get(table, number)
      : this.draft(table).rows.get(Number(number))
  }

  override count(table: string, where: Where = {}, search?: ListOptions['search']): number {
    return this.definition(table).shared
      ? this.stored.count(table, where, search)
      : this.list(table, where, { search }).length
  }

  override remove(table: string, where: Where): number {
    if (this.definition(table).shared) return this.stored.remove(table, where)
    const gone = this.list(table, where)
    const draft = this.draft(table)
    for (const row of gone) {
      const number = row[this.key(table)]
      this.index(draft, row, 'delete')
      draft.rows.delete(number)
      draft.changed.delete(number)
      if (!draft.added.delete(number)) this.stored.remove(table, { [this.key(table)]: number })
    }
    return gone.length
  }

  /** A view needs everything in its place. */
  override query(sql: string, values: unknown[] = []): Row[] {
    this.write()
    return this.stored.query(sql, values)
  }

  /** Stores what was added and changed. */
  write(): void {
    for (const [table, { rows, added, changed }] of this.drafts) {
      for (const number of added) super.insert(table, rows.get(number)!)
      for (const number of changed) if (!added.has(number)) super.replace(table, rows.get(number)!)
      added.clear()
      changed.clear()
    }
    for (const { table, last } of this.numbers.values()) super.number(table, last)
  }

  protected override insert(table: string, row: Row): Row {
    if (this.definition(table).shared) return super.insert(table, row)
    this.draft(table).added.add(row[this.key(table)])
    return this.put(table, row)
  }

  protected override replace(table: string, row: Row): Row {
    if (this.definition(table).shared) return super.replace(table, row)
    const draft = this.draft(table)
    const number = row[this.key(table)]
    draft.changed.add(number)
    this.index(draft, draft.rows.get(number)!, 'delete')
    return this.put(table, row)
  }

  protected override number(table: string, wanted: unknown): number {
    const { sequence = table, first = 1 } = this.definition(table)
    const last = this.numbers.get(sequence)?.last ?? this.lastNumber(sequence)
    const next = Number(wanted) || Math.max(last + 1, first)
    this.numbers.set(sequence, { table, last: Math.max(last, next) })
    return next
  }

  private draft(table: string): DraftTable {
    let draft = this.drafts.get(table)
    if (!draft) {
      const rows = this.stored.list(table).map((row): [number, Row] => [row[this.key(table)], row])
      draft = { rows: new Map(rows), indexes: new Map(), added: new Set(), changed: new Set() }
      this.drafts.set(table, draft)
    }
    return draft
  }

  private put(table: string, row: Row): Row {
    const draft = this.draft(table)
    draft.rows.set(row[this.key(table)], row)
    this.index(draft, row, 'add')
    return row
  }

  private index({ indexes }: DraftTable, row: Row, change: 'add' | 'delete'): void {
    for (const [name, values] of indexes) {
      const value = textOf(row[name])
      const rows = values.get(value) ?? new Set()
      rows[change](row)
      values.set(value, rows)
    }
  }

  /** The records among which those that fit must be: by its number, else by the plain value that the fewest have. */
  private candidates(table: string, where: Where): Row[] {
    const draft = this.draft(table)
    const key = this.key(table)
    if (key in where && isPlain(where[key])) {
      const row = draft.rows.get(Number(where[key]))
      return row ? [row] : []
    }
    let fewest: Iterable<Row> = draft.rows.values()
    let least = Infinity
    for (const [name, wanted] of Object.entries(where)) {
      if (!isPlain(wanted)) continue
      const rows = this.indexOf(draft, name).get(textOf(wanted))
      if (!rows?.size) return []
      if (rows.size < least) [fewest, least] = [rows, rows.size]
      if (least < 10) break
    }
    return [...fewest]
  }

  private indexOf(draft: DraftTable, name: string): Map<string, Set<Row>> {
    let values = draft.indexes.get(name)
    if (!values) {
      values = new Map()
      draft.indexes.set(name, values)
      for (const row of draft.rows.values()) {
        const value = textOf(row[name])
        values.set(value, (values.get(value) ?? new Set()).add(row))
      }
    }
    return values
  }

  private sorted(table: string, rows: Row[], sort = this.key(table)): Row[] {
    if (rows.length < 2) return rows
    const fields = sort.split(',').map((part) => part.trim().split(' '))
    return rows.sort((one, other) => {
      for (const [name, direction] of fields) {
        const [first, second] = [one[name] ?? '', other[name] ?? '']
        if (first !== second) return (first < second ? -1 : 1) * (direction === 'desc' ? -1 : 1)
      }
      return 0
    })
  }
}
