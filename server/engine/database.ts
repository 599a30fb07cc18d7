/* eslint-disable @typescript-eslint/no-explicit-any -- the driver has no types for what it answers */
import Database from 'libsql'
import type { FieldCipher } from './secrets'

type Statement = { all(values: unknown[]): any[]; run(values: unknown[]): { changes: number } }

/** What the driver can bind; it ends the process on a boolean, so nothing reaches it unchecked. */
function bindable(value: unknown): unknown {
  if (value === undefined || value === null) return null
  if (typeof value === 'boolean') return value ? 1 : 0
  // The driver takes every number for a fraction, and text columns would hold "45.0".
  if (typeof value === 'number') return Number.isSafeInteger(value) ? BigInt(value) : value
  if (typeof value === 'string' || typeof value === 'bigint') return value
  return JSON.stringify(value)
}

/** One embedded SQL file: prepared statements, bound values, transactions that may stand inside each other. */
export class SqlFile {
  private readonly connection: any
  private readonly statements = new Map<string, Statement>()
  private depth = 0
  /** Locks away the `sealed` fields of tables. */
  seal?: FieldCipher
  private waiting: (() => void)[] = []

  constructor(path: string) {
    this.connection = new Database(path)
    // With a write-ahead log a process that is killed in a write leaves the last finished transaction behind.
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

  /** For statements that change tables themselves. */
  define(sql: string): void {
    this.connection.exec(sql)
    this.statements.clear()
  }

  /** Everything that `work` writes is kept, or, when it throws, nothing. A transaction inside another undoes its own part. */
  transaction<T>(work: () => T): T {
    const name = `part${this.depth}`
    const [begin, commit, undo] = this.depth
      ? [`savepoint ${name}`, `release ${name}`, `rollback to ${name}; release ${name}`]
      : ['begin immediate', 'commit', 'rollback']
    const waitingBefore = this.waiting.length
    let result: T
    this.connection.exec(begin)
    this.depth++
    try {
      result = work()
      this.connection.exec(commit)
    } catch (error) {
      this.waiting.length = waitingBefore
      this.connection.exec(undo)
      throw error
    } finally {
      this.depth--
    }
    if (!this.depth) for (const task of this.waiting.splice(0)) task()
    return result
  }

  /** For what cannot be taken back, such as deleting a file. */
  afterCommit(task: () => void): void {
    if (this.depth > 0) this.waiting.push(task)
    else task()
  }

  close(): void {
    this.statements.clear()
    this.connection.close()
  }
}
