import type { Call, Reply } from './call'
import type { Row, Where } from './store'

/**
 * Answers a request. What it returns stands beside `success` in the reply: `{ data: ..., message: '...' }`.
 * It runs inside one transaction and must not wait for anything; `refuse(...)` undoes what it wrote.
 */
type Handler = (call: Call) => Row | Reply | void

/** What a path does: one plain operation on a table, a function, or always the same answer. */
type Action =
  | { list: string }
  | { get: string }
  | { create: string }
  | { update: string }
  /** Changes the record that has the same fields as named in `by`, or adds it. */
  | { save: string }
  | { remove: string }
  | { run: Handler }
  | { answer: Row }

/**
 * `everybody` needs no session; `administrators` are those of the own company; `operator` is the staff of the
 * operator's company (never a guest there), `operator administrators` their administrators.
 */
type Right = 'everybody' | 'administrators' | 'operator' | 'operator administrators' | 'superadmins'

export type Route = Action & {
  on: `${'GET' | 'POST' | 'PUT' | 'DELETE'} /${string}`
  /** Fields of the request that pick the records, such as `['order_id']`. In a list one that is not sent is no filter. */
  matchBy?: string[]
  /** Field of the request that holds the record's number, when it is not called as in the table. */
  key?: string
  /** What the records must be, or become, whatever the request says. */
  where?: Where
  /** What a request must hold: `['orderId', 'products[]']`; see `checkRequired`. */
  required?: string[]
  search?: string[]
  sort?: string
  /** The only fields that the request may write. */
  only?: string[]
  /** Who may ask, when it is not everyone who is signed in. */
  for?: Right
  /** The page may name another company than that of its session here; the handler judges it. */
  otherCompany?: true
  /** How many megabytes a body may have, when it is not as many as others. */
  limit?: number
  /** The path lies beside "/api": this server stands in for another site there. */
  site?: true
  /** Refuses, or prepares the input. */
  before?: (call: Call) => void
  /** Has the further effects of a change; what it returns joins the reply. */
  after?: (call: Call, record: Row) => Row | void
  /** HTTP status of the answer when it is not 200. */
  status?: number
  /** The reply stands in another frame: `{status: "success", data: {success, data}}`, or without any. */
  envelope?: 'doubled'
}
