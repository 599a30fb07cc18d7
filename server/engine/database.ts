/* eslint-disable @typescript-eslint/no-explicit-any -- the driver has no types for its results */
import Database from 'libsql'
import type { FieldCipher } from './secrets'

type Statement = { all(values: unknown[]): any[]; run(values: unknown[]): { changes: number } }

/** Converts a value for the driver, which would end the process on a boolean. */
function bindable(value: unknown): unknown {
  if (value === undefined || value === null) return null
  if (typeof value === 'boolean') return value ? 1 : 0
  // The driver binds every number as a float, so text columns would store "45.0".
  if (typeof value === 'number') return Number.isSafeInteger(value) ? BigInt(value) : value
  if (typeof value === 'string' || typeof value === 'bigint') return value
  return JSON.stringify(value)
}

/** An embedded SQL file with prepared statements, bound values and transactions that can be nested. */
export class SqlFile {
  private readonly connection: any
  private readonly statements = new Map<string, Statement>()
  private depth = 0
  /** Encrypts the `encrypted` fields of tables. */
  cipher?: FieldCipher
  private commitTasks: (() => void)[] = []

  constructor(path: string) {
    this.connection = new Database(path)
    // With a write-ahead log, a process killed during a write loses only the unfinished transaction.
    this.connection.exec('pragma journal_mode = wal')
    this.connection.exec('pragma synchronous = normal')
  }

  private statement(sql: string): Statement {
    let statement = this.statements.get(sql)
    if (!statement) {
      if (this.statements.size > 2000) this.statements.clear()
      statement = this.connection.prepare(sql) as Statement
      this.statements.set(sql, statement)
    }
    return statement
  }

  all(sql: string, values: unknown[] = []): any[] {
    return this.statement(sql).all(values.map(bindable))
  }

  run(sql: string, values: unknown[] = []): number {
    return this.statement(sql).run(values.map(bindable)).changes
  }

  /** For schema changes and pragmas. */
  define(sql: string): void {
    this.connection.exec(sql)
    this.statements.clear()
  }

  /** If `work` throws, everything that it wrote is rolled back. A nested transaction rolls back only its own part. */
  transaction<T>(work: () => T): T {
    const name = `part${this.depth}`
    const [begin, commit, undo] = this.depth
      ? [`savepoint ${name}`, `release ${name}`, `rollback to ${name}; release ${name}`]
      : ['begin immediate', 'commit', 'rollback']
    const taskCount = this.commitTasks.length
    let result: T
    this.connection.exec(begin)
    this.depth++
    try {
      result = work()
      this.connection.exec(commit)
    } catch (error) {
      this.commitTasks.length = taskCount
      this.connection.exec(undo)
      throw error
    } finally {
      this.depth--
    }
    if (!this.depth) for (const task of this.commitTasks.splice(0)) task()
    return result
  }

  /** For effects that cannot be rolled back, such as deleting a file. */
  afterCommit(task: () => void): void {
    if (this.depth > 0) this.commitTasks.push(task)
    else task()
  }

  close(): void {
    this.statements.clear()
    this.connection.close()
  }
}
