import type { Files, Upload } from './files'
import type { Tokens } from './secrets'
import type { Records, Row } from './store'

/** Who asks: the staff account and what it may do. */
export interface User {
  num: number
  /** Login id. */
  userId: string
  name: string
  role: string
  /** May work inside any company. */
  superadmin: boolean
  /** The company of the account; `Scope.company` differs while a person works in a shared or entered company. */
  home: number | null
  /** The session in which the person asks. */
  session?: string
}

/** The operator's own company: it writes announcements and keeps the institutions that all companies see. */
export const OPERATOR = 32

/** Whose records are worked on, and on whose behalf. Everything with an effect takes one. */
export interface Scope {
  /** The company of the session. */
  company: number
  /** The records of that company. */
  records: Records
  /** The records of all companies; for what crosses the border on purpose. */
  allRecords: Records
  files: Files
  user: User
  tokens: Tokens
  /** Where this server is reached, such as "http://127.0.0.1:4100". */
  origin: string
}

/** One request. */
export interface Call extends Scope {
  /** Path, query and body in one record, its names in snake_case. The company is left out: see `company`. */
  input: Row
  /** The same with the names as they were sent, for what is kept or echoed as it came. */
  sent: Row
  /** The company that the request names, 0 when it names none; only routes with `otherCompany` need it. */
  named: number
  uploads: Upload[]
}

/** An ordinary "no" with a text for the person: everything that the request changed is undone. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly fields: Row = {},
  ) {
    super(message)
  }
}

/** `refuse(409, '이미 등록된 바코드입니다.')`; further fields stand beside `message` in the reply. */
export function refuse(status: 400 | 403 | 404 | 409, message: string, fields?: Row): never {
  throw new Refusal(status, message, fields)
}

/** A reply that is not wrapped: a plain list or record, the bytes of a file, or another HTTP status. */
export class Reply {
  constructor(
    readonly body: unknown,
    readonly options: { status?: number; type?: string; name?: string; path?: string } = {},
  ) {}
}

/** The answer as it stands, without `success` and its companions. */
export function unwrapped(body: unknown, status = 200): Reply {
  return new Reply(body, { status })
}

/** The bytes of a file, at once or when they are ready. */
export function fileReply(name: string, type: string, bytes: Uint8Array | Promise<Uint8Array>): Reply {
  return new Reply(bytes, { name, type })
}
