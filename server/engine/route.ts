import type { Call, Reply } from './call'
import type { Row, Where } from './store'

/**
 * Handles a request. The returned fields are sent beside `success`: `{ data: ..., message: '...' }`. Runs inside a
 * transaction, so it must not be asynchronous; `refuse(...)` rolls back what it wrote.
 */
type Handler = (call: Call) => Row | Reply | void

/** What a path does: an operation on a table, a function, or a fixed answer. */
type Action =
  | { list: string }
  | { get: string }
  | { create: string }
  | { update: string }
  /** Changes the record that `matchBy` finds, or adds one. */
  | { save: string }
  | { remove: string }
  | { run: Handler }
  | { answer: Row }

/**
 * `everybody` needs no login; `administrators` are those of the user's company; `operator` is the staff of the
 * operator's company (not its guests), `operator administrators` their administrators.
 */
type Right = 'everybody' | 'administrators' | 'operator' | 'operator administrators' | 'superadmins'

export type Route = Action & {
  on: `${'GET' | 'POST' | 'PUT' | 'DELETE'} /${string}`
  /** Request fields that select the records, such as `['order_id']`. In a `list`, a missing field is ignored. */
  matchBy?: string[]
  /** Request field with the record's number, if the table names it differently. */
  key?: string
  /** Fixed values that the selected records have, or that are written, whatever the request contains. */
  where?: Where
  /** Required fields: `['orderId', 'products[]']`; see `checkRequired`. */
  required?: string[]
  search?: string[]
  sort?: string
  /** The only fields that the request may write. */
  only?: string[]
  /** Who may call the path; by default every user with a login. */
  for?: Right
  /** The request may name another company than the session's. The handler must check it. */
  otherCompany?: true
  /** Maximum body size in megabytes. */
  limit?: number
  /** The path is not under "/api": the server mocks another site there. */
  site?: true
  /** Checks the request or prepares its input. */
  before?: (call: Call) => void
  /** Runs after a change. The returned fields are added to the response. */
  after?: (call: Call, record: Row) => Row | void
  /** HTTP status of a successful response; default 200. */
  status?: number
  /** Sends `{ status: "success", data: { success, data } }`. */
  envelope?: 'doubled'
}
