import { refuse } from './call'
import { SqlFile } from './database'
import { timeText } from './dates'

/** A record as one flat object: its number, its company, its columns and all other fields. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- every module knows its own records
export type Row = Record<string, any>

export interface Table {
  /** Name of the record's number in responses and paths; default "id". */
  key?: string
  /**
   * Columns for fields that are filtered, joined or sorted. Other fields are stored without being declared. A column
   * that refers to another table has its name as type (`order_id: 'orders'`), and accepts only records of the same
   * company.
   */
  columns?: Record<string, 'integer' | 'real' | 'text' | (string & {})>
  /** Columns to index, such as "order_id" or "companykey, orderdate". */
  indexes?: string[]
  /** All companies share the records. */
  shared?: true
  /** Tables with the same sequence never assign the same number. */
  sequence?: string
  /** The first number assigned; default 1. */
  first?: number
  defaults?: Row
  /** Fields that are written under one name and read under another (both in snake_case). */
  renames?: Record<string, string>
  /** How clients name the fields: in camelCase, exactly as sent, or by default in snake_case. */
  names?: 'camel' | 'as sent'
  /** Fields that are left out of responses. */
  secret?: string[]
  /** Fields that are stored encrypted, such as passwords of other services. */
  encrypted?: string[]
  /** Columns computed from other fields at every write: `(row) => ({ digits: digitsOf(row.number) })`. */
  derived?: (row: Row) => Row
}

export type Tables = Record<string, Table>

/**
 * Selects records: `{ status: 1 }`, `{ status: [1, 2] }`, `{ phone: null }`, `{ name: { contains: '김' } }` (or any of
 * several texts), `{ orderdate: { from: '2026-01-01', to: '2026-01-31' } }`, `{ status: { not: 6 } }`. Undefined is no
 * condition.
 */
export type Where = Record<string, unknown>

export interface ListOptions {
  /** "orderdate desc, num" */
  sort?: string
  limit?: number
  offset?: number
  /** The text must occur in one of the fields. */
  search?: { text: unknown; in: string[] }
}

const commonColumns = { companykey: 'integer', created_at: 'text', updated_at: 'text' } as const

/** A number of rows from a request, as SQL accepts it. */
const countOf = (value: unknown) => Math.min(Math.max(Math.trunc(Number(value)) || 0, 0), 1e9)

const columnTypes = new WeakMap<Table, Record<string, string>>()

/** All columns of a table except its number. */
function columnsOf(table: Table): Record<string, string> {
  let types = columnTypes.get(table)
  if (!types) columnTypes.set(table, (types = { ...commonColumns, ...table.columns }))
  return types
}

/** Converts a value to the type of its column; undefined if that is impossible. */
function toColumnType(value: unknown, type: string): unknown {
  if (value === null) return null
  if (typeof value === 'object') return undefined
  if (type === 'text') return typeof value === 'string' ? value : String(Number(value))
  if (value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : undefined
}

/** Creates missing tables, columns and indexes. Existing records are kept. */
export function prepareTables(file: SqlFile, tables: Tables): void {
  file.define('create table if not exists numbers (name text primary key, last integer not null)')
  const records = new Records(file, tables)
  const present = new Map<string, Set<string>>()
  for (const row of file.all(
    `select t.name as name, c.name as field from sqlite_master t, pragma_table_info(t.name) c where t.type = 'table'`,
  )) {
    present.set(row.name, (present.get(row.name) ?? new Set()).add(row.field))
  }
  for (const [name, table] of Object.entries(tables)) {
    const key = records.key(name)
    const columns = Object.entries(columnsOf(table))
      .filter(([column]) => column !== key)
      .map(([column, type]) => [column, type in tables ? 'integer' : type])
    const fields = present.get(name)
    if (!fields) {
      const list = columns.map(([column, type]) => `"${column}" ${type}, `).join('')
      file.define(`create table "${name}" ("${key}" integer primary key, ${list}rest text not null)`)
    }
    const missing = fields ? columns.filter(([column]) => !fields.has(column)) : []
    for (const [column, type] of missing) {
      file.define(`alter table "${name}" add column "${column}" ${type}`)
      file.run(
        `update "${name}" set "${column}" = json_extract(rest, ?), rest = json_remove(rest, ?)
         where json_type(rest, ?) is not null`,
        Array(3).fill(`$."${column}"`),
      )
    }
    for (const list of ['companykey', ...(table.indexes ?? [])]) {
      const index = `${name}_${list.replace(/\W+/g, '_')}`
      file.define(`create index if not exists "${index}" on "${name}" (${list})`)
    }
    if (missing.length && table.derived) {
      for (const row of records.list(name)) records.change(name, row[key], {})
    }
  }
}

/** The records of one company, or of all (`company` null). Tables marked `shared` are the same for every company. */
export class Records {
  constructor(
    readonly file: SqlFile,
    readonly tables: Tables,
    readonly company: number | null = null,
  ) {}

  of(company: number | null): Records {
    return new Records(this.file, this.tables, company)
  }

  list(table: string, where: Where = {}, choice: ListOptions = {}): Row[] {
    const { sql, values } = this.condition(table, where, choice.search)
    const sort = (choice.sort ?? this.key(table)).split(',').map((part) => {
      const [field, direction = ''] = part.trim().split(' ')
      return `${this.field(table, field)} ${direction.toLowerCase() === 'desc' ? 'desc' : 'asc'}`
    })
    const page = choice.limit === undefined ? '' : ' limit ? offset ?'
    if (page) values.push(countOf(choice.limit), countOf(choice.offset))
    return this.rows(`select * from "${table}" ${sql} order by ${sort.join(', ')}${page}`, values)
  }

  first(table: string, where: Where, choice: ListOptions = {}): Row | undefined {
    return this.list(table, where, { ...choice, limit: 1 })[0]
  }

  get(table: string, number: unknown): Row | undefined {
    return this.first(table, { [this.key(table)]: number ?? null })
  }

  count(table: string, where: Where = {}, search?: ListOptions['search']): number {
    const { sql, values } = this.condition(table, where, search)
    return this.file.all(`select count(*) as count from "${table}" ${sql}`, values)[0].count
  }

  /** Several counts in one query: `counts('orders', { all: [{}], found: [where, search] })`. */
  counts<Name extends string>(
    table: string,
    wanted: Record<Name, [Where, ListOptions['search']?]>,
  ): Record<Name, number> {
    const parts = Object.entries<[Where, ListOptions['search']?]>(wanted).map(([name, [where, search]]) => {
      const { sql, values } = this.condition(table, where, search)
      return { sql: `(select count(*) from "${table}" ${sql}) as "${name}"`, values }
    })
    const [counts] = this.file.all(
      `select ${parts.map(({ sql }) => sql).join(', ')}`,
      parts.flatMap(({ values }) => values),
    )
    return counts
  }

  add(table: string, values: Row): Row {
    return this.insert(table, this.newRow(table, values))
  }

  /** Changes the given fields; null clears one. Returns the record, or undefined if there is none. */
  change(table: string, number: unknown, values: Row): Row | undefined {
    const before = this.get(table, number)
    return before && this.replace(table, this.changedRow(table, before, values))
  }

  /** Changes the record that `where` finds, or adds one from `where` and `values`. */
  save(table: string, where: Where, values: Row): Row {
    const found = this.first(table, where)
    return found
      ? this.change(table, found[this.key(table)], values)!
      : this.add(table, { ...where, ...values })
  }

  /** Returns the number of removed records. */
  remove(table: string, where: Where): number {
    const { sql, values } = this.condition(table, where)
    return this.file.run(`delete from "${table}" ${sql}`, values)
  }

  /**
   * For queries over several tables. They see only the records of this company. Values must be passed as parameters.
   */
  query(sql: string, values: unknown[] = []): Row[] {
    return this.rows(this.limitToCompany(sql), values)
  }

  private rows(sql: string, values: unknown[]): Row[] {
    return this.file
      .all(sql, values)
      .map(({ rest, ...row }) => (rest ? Object.assign(row, this.parseRest(rest)) : row))
  }

  private parseRest(rest: string): Row {
    const { cipher } = this.file
    return rest.includes('"sealed:') && cipher
      ? JSON.parse(rest, (_, value) => (typeof value === 'string' ? cipher.decrypt(value) : value))
      : JSON.parse(rest)
  }
  private stringifyRest(table: string, rest: Row): string {
    const { encrypted = [] } = this.definition(table)
    const encryptedFields = encrypted.flatMap((name) =>
      rest[name] && this.file.cipher ? [[name, this.file.cipher.encrypt(String(rest[name]))]] : [],
    )
    return JSON.stringify({ ...rest, ...Object.fromEntries(encryptedFields) })
  }

  /** Replaces each table in a query by the company's part of it. */
  private limitToCompany(sql: string): string {
    if (this.company === null) return sql
    const words = new Set(sql.match(/\w+/g))
    const parts = Object.keys(this.tables)
      .filter((table) => words.has(table) && !this.tables[table].shared)
      .map(
        (table) =>
          `"${table}" as not materialized (select * from main."${table}" where companykey = ${Number(this.company)})`,
      )
    return parts.length ? `with ${parts.join(', ')} ${sql}` : sql
  }

  transaction<T>(work: () => T): T {
    return this.file.transaction(work)
  }

  /** Returns the result of `work` and rolls back everything that it wrote. */
  rehearse<T>(work: () => T): T {
    let result: { value: T } | undefined
    try {
      return this.transaction(() => {
        result = { value: work() }
        throw result
      })
    } catch (error) {
      if (result && error === result) return result.value
      throw error
    }
  }

  afterCommit(task: () => void): void {
    this.file.afterCommit(task)
  }

  /** The name of a table's record number. */
  key(table: string): string {
    return this.definition(table).key ?? 'id'
  }

  /** A field in SQL: its column, or its place in the JSON column `rest`. */
  field(table: string, name: string, alias = ''): string {
    if (!/^[\p{L}\p{N}_]+$/u.test(name)) throw new Error(`"${name}" is no field`)
    const at = alias && `${alias}.`
    const column = name === this.key(table) || name in columnsOf(this.definition(table))
    return column ? `${at}"${name}"` : `json_extract(${at}rest, '$."${name}"')`
  }

  protected definition(table: string): Table {
    const definition = this.tables[table]
    if (!definition) throw new Error(`There is no table "${table}"`)
    return definition
  }

  protected lastNumber(sequence: string): number {
    return this.file.all('select last from numbers where name = ?', [sequence])[0]?.last ?? 0
  }

  protected newRow(table: string, values: Row): Row {
    const { defaults, shared, derived } = this.definition(table)
    const now = timeText()
    const row: Row = { created_at: now, updated_at: now, ...defaults }
    this.fill(table, values, row)
    row[this.key(table)] = this.number(table, values[this.key(table)])
    if (this.company !== null && !shared) row.companykey = this.company
    return Object.assign(row, derived?.(row))
  }

  protected changedRow(table: string, before: Row, values: Row): Row {
    const after: Row = { ...before, updated_at: timeText() }
    this.fill(table, values, after)
    Object.assign(after, this.definition(table).derived?.(after))
    after[this.key(table)] = before[this.key(table)]
    if (this.company !== null) after.companykey = before.companykey
    return after
  }

  protected insert(table: string, row: Row): Row {
    const { columns, rest } = this.split(table, row)
    const names = [...Object.keys(columns), 'rest']
    const places = '?, '.repeat(names.length - 1)
    this.file.run(`insert into "${table}" ("${names.join('", "')}") values (${places}?)`, [
      ...Object.values(columns),
      this.stringifyRest(table, rest),
    ])
    return { ...columns, ...rest }
  }

  protected replace(table: string, row: Row): Row {
    const { columns, rest } = this.split(table, row)
    const key = this.key(table)
    const names = [...Object.keys(columns), 'rest']
    this.file.run(
      `update "${table}" set ${names.map((name) => `"${name}" = ?`).join(', ')} where "${key}" = ?`,
      [...Object.values(columns), this.stringifyRest(table, rest), columns[key]],
    )
    return { ...columns, ...rest }
  }

  /** Assigns the next number of a table, or the requested one. Counting continues after the highest. */
  protected number(table: string, wanted: unknown): number {
    const { sequence = table, first = 1 } = this.definition(table)
    const counted = Number(wanted)
      ? this.file.all(
          `insert into numbers (name, last) values (?, ?)
           on conflict (name) do update set last = max(last, excluded.last) returning last`,
          [sequence, Number(wanted)],
        )
      : this.file.all(
          `insert into numbers (name, last) values (?, ?)
           on conflict (name) do update set last = max(last + 1, excluded.last) returning last`,
          [sequence, first],
        )
    return Number(wanted) || counted[0].last
  }

  /**
   * Writes values into a record, converted to the types of its columns. Refuses references to records that the company
   * does not have.
   */
  private fill(table: string, values: Row, row: Row): void {
    const types = columnsOf(this.definition(table))
    for (const name in values) {
      const given = values[name]
      if (given === undefined) continue
      const type = types[name]
      const value = type ? toColumnType(given, type) : typeof given === 'boolean' ? Number(given) : given
      if (value === undefined) refuse(400, `값이 올바르지 않습니다: ${name}`, { fields: [name] })
      if (type in this.tables && value && value !== row[name] && !this.get(type, value)) {
        refuse(404, `연결할 정보를 찾을 수 없습니다: ${name}`, { fields: [name] })
      }
      row[name] = value
    }
  }

  private split(table: string, row: Row): { columns: Row; rest: Row } {
    const columns: Row = {}
    const rest: Row = {}
    const own = columnsOf(this.definition(table))
    const key = this.key(table)
    // A fixed order, so that the same columns give the same SQL statement.
    for (const name of [key, ...Object.keys(own)]) if (row[name] !== undefined) columns[name] = row[name]
    for (const name in row) if (!(name in columns) && row[name] !== undefined) rest[name] = row[name]
    return { columns, rest }
  }

  private condition(
    table: string,
    where: Where,
    search?: ListOptions['search'],
  ): { sql: string; values: unknown[] } {
    const parts: string[] = []
    const values: unknown[] = []
    const add = (sql: string, ...bound: unknown[]) => {
      parts.push(sql)
      values.push(...bound)
    }
    if (this.company !== null && !this.definition(table).shared) add('companykey = ?', this.company)
    for (const [name, value] of Object.entries(where)) {
      if (value === undefined) continue
      const field = this.field(table, name)
      if (value === null) add(`${field} is null`)
      else if (Array.isArray(value))
        add(`${field} in (select value from json_each(?))`, JSON.stringify(value))
      else if (typeof value !== 'object') add(`${field} = ?`, value)
      else {
        const { contains, from, to, not } = value as Row
        const texts = [contains].flat().filter(Boolean).map(String)
        if (texts.length) {
          add(`(${texts.map(() => `instr(lower(${field}), lower(?)) > 0`).join(' or ')})`, ...texts)
        }
        if (from) add(`${field} >= ?`, from)
        if (to) add(`${field} <= ?`, to)
        if (not !== undefined) add(`${field} is not ?`, not)
      }
    }
    const text = String(search?.text ?? '').trim()
    if (search && text) {
      const places = search.in.map((name) => `instr(lower(${this.field(table, name)}), lower(?)) > 0`)
      add(`(${places.join(' or ')})`, ...search.in.map(() => text))
    }
    return { sql: parts.length ? `where ${parts.join(' and ')}` : '', values }
  }
}
