import type { Files, Upload } from './files'
import type { Tokens } from './secrets'
import type { Records, Row } from './store'

/** The staff account behind a request. */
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
  /** Id of the session. */
  session?: string
}

/** The operator's company. It writes announcements and maintains the institutions that all companies share. */
export const OPERATOR = 32

/** A company and a user, with the services to work for them. */
export interface Scope {
  /** The company of the session. */
  company: number
  /** The records of that company. */
  records: Records
  /** The records of all companies, for deliberate access across companies. */
  allRecords: Records
  files: Files
  user: User
  tokens: Tokens
  /** This server's URL, such as "http://127.0.0.1:4100". */
  origin: string
}

/** One request. */
export interface Call extends Scope {
  /** Fields of path, query and body, named in snake_case. The company is left out: see `company`. */
  input: Row
  /** The same fields with the names as sent, for data that is stored or returned unchanged. */
  sent: Row
  /** The company named in the request, or 0. Only routes with `otherCompany` need it. */
  named: number
  uploads: Upload[]
}

/** A refusal with a message for the user. Everything that the request changed is rolled back. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly fields: Row = {},
  ) {
    super(message)
  }
}

/** `refuse(409, '이미 등록된 바코드입니다.')`; `fields` are sent beside `message`. */
export function refuse(status: 400 | 403 | 404 | 409, message: string, fields?: Row): never {
  throw new Refusal(status, message, fields)
}

/** A response without the envelope: a plain list or record, a file, or another HTTP status. */
export class Reply {
  constructor(
    readonly body: unknown,
    readonly options: { status?: number; type?: string; name?: string; path?: string } = {},
  ) {}
}

export function unwrapped(body: unknown, status = 200): Reply {
  return new Reply(body, { status })
}

export function fileReply(name: string, type: string, bytes: Uint8Array | Promise<Uint8Array>): Reply {
  return new Reply(bytes, { name, type })
}
