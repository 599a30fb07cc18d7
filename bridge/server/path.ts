/**
 * Declares a path of the central server: its input and the fields of a complete response.
 *
 *     'PUT /updateFeedback/:id': accepts<{ readStatus: 0 | 1 }>().overwrites(),
 *     'GET /getAllFeedbacks': accepts('companykey', { envelope: 'doubled' }).returns({ data: list<Feedback>() }),
 */
export function accepts<Takes = Nothing>(company?: CompanyField | null, options?: PathOptions) {
  return new ServerPath<Takes, unknown>(company ?? undefined, options)
}

/** The field in which a path expects the session's company. Not needed if the company is part of the URL. */
type CompanyField = 'companykey' | 'companyKey' | 'company_key'

interface PathOptions {
  /** "form" for files, "body" for a DELETE with a body. Default: a query for GET and DELETE, else JSON. */
  sends?: 'form' | 'body'
  /** For files above the host's limit or thousands of rows: the page sends the request itself. */
  isLarge?: boolean
  /** Fields sent as headers, by the header's name. */
  headers?: Record<string, string>
  /** Fields sent in the query although the others are sent in the body. */
  query?: string[]
  /** The response has a nested envelope: `{ status: "success", data: { success, data } }`. */
  envelope?: 'doubled'
  /** The only HTTP status that means success. */
  status?: number
  /** The only message that means success. */
  successMessage?: string
  /** Sent to another site than the central server. */
  site?: 'brand'
}

/** For a path without input, except for its URL and the company. */
interface Nothing {
  readonly nothing?: never
}

export class ServerPath<Takes, Gives, Change = unknown> {
  /** These two exist only for the type checker. */
  declare readonly takes: Takes
  declare readonly change: Change

  constructor(
    readonly company: CompanyField | undefined,
    readonly options: PathOptions = {},
    readonly reply = undefined as Gives,
  ) {}

  /** The fields of a complete response. */
  returns<Reply>(reply: Reply) {
    return new ServerPath<Takes, Reply, Change>(this.company, this.options, reply)
  }

  /** Replaces fields that colleagues edit, too: callers first compare them with the stored ones. */
  edits() {
    return this as unknown as ServerPath<Takes, Gives, 'edit'>
  }

  /** Callers need no comparison: it sets a state such as "완료", replaces a file, or adds something only once. */
  overwrites() {
    return this as unknown as ServerPath<Takes, Gives, 'overwrite'>
  }
}

/**
 * Declares a field of a response. For the type checker it is the value itself; at run time it is a keyword by which the
 * value is checked. So the type and the check cannot differ.
 */
type Keyword = 'list' | 'record' | 'required' | 'optional' | 'bytes'
const keyword = <Value>(name: Keyword) => name as Value

export const list = <Item>() => keyword<Item[]>('list')
export const record = <Fields extends object>() => keyword<Fields>('record')
/** Any value except null and undefined. */
export const required = <Value>() => keyword<Value>('required')
/** May be missing or null. */
export const optional = <Value>() => keyword<Value | null | undefined>('optional')
/** The response is a file. */
export const bytes = () => keyword<Blob>('bytes')

/** Fills in lists that are missing or null because the server has no records for them. */
function withLists(declared: unknown, value: unknown): unknown {
  if (declared === 'list') return value ?? []
  if (typeof declared !== 'object' || typeof (value ?? {}) !== 'object' || Array.isArray(value)) return value
  const filled = Object.entries(declared ?? {}).map(([name, inner]) => [
    name,
    withLists(inner, (value as Record<string, unknown> | null)?.[name]),
  ])
  return { ...(value as object), ...Object.fromEntries(filled) }
}

/** Fields that do not match the declaration, such as "data.images". */
function mismatches(declared: unknown, value: unknown, name = ''): string[] {
  const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
  if (typeof declared === 'object' && declared !== null) {
    if (!isRecord) return [name || 'record']
    const fields = value as Record<string, unknown>
    return Object.entries(declared).flatMap(([field, inner]) =>
      mismatches(inner, fields[field], name ? `${name}.${field}` : field),
    )
  }
  const isValid = {
    list: Array.isArray(value),
    record: isRecord,
    required: value !== undefined && value !== null,
    optional: true,
    bytes: value instanceof Blob && value.size > 0 && !value.type.includes('html'),
  }[declared as Keyword]
  return isValid ? [] : [name || (declared as string)]
}

type Reading =
  | { outcome: 'done'; reply: unknown }
  /** `said` is the body of the refusal. */
  | { outcome: 'refused'; said: Record<string, unknown> }
  /** Not from the server, or incomplete: the request may have been executed. */
  | { outcome: 'unclear'; missing: string[] }

const isCode = (mark: unknown) => /^-?\d+$/.test(String(mark))
const isFailure = (code: number) => code !== 1 && (code < 200 || code > 299)

/** Whether a response with a success status is a refusal. `code` may also be a text, such as that of a product. */
export const isRefusal = ({ success, statusCode, code, status }: Record<string, unknown>): boolean =>
  [false, 0, '0'].includes(success as string) ||
  status === 'error' ||
  status === 'fail' ||
  [statusCode, code].some((mark) => isCode(mark) && isFailure(Number(mark)))

/** Distinguishes a response without records from that of a proxy, such as `{ message: "점검 중" }`. */
function isFromServer(body: Record<string, unknown>, reply: Record<string, unknown>, declared: object) {
  const { success, status, statusCode, code } = body
  return (
    Boolean(success) ||
    status === 'success' ||
    [statusCode, code].some(isCode) ||
    !Object.keys(body).length ||
    Object.keys(declared).some((name) => name !== 'message' && name in reply)
  )
}

/** Reads a response with a success status. */
export function readReply(path: ServerPath<unknown, unknown>, status: number, body: unknown): Reading {
  const { reply: declared, options } = path
  // Paths without declared fields accept an empty response or "OK".
  if (declared === undefined && (status === 204 || body === 'OK')) return { outcome: 'done', reply: {} }
  if (body === null && (declared === 'list' || declared === 'optional'))
    return { outcome: 'done', reply: withLists(declared, null) }
  if (typeof body !== 'object' || body === null) return { outcome: 'unclear', missing: ['record'] }
  let reply = body as Record<string, unknown>
  if (isRefusal(reply)) return { outcome: 'refused', said: reply }
  if (options.successMessage && reply.message !== options.successMessage)
    return { outcome: 'refused', said: {} }
  if (options.envelope === 'doubled') {
    const inner = reply.data as Record<string, unknown> | undefined
    if (inner && isRefusal(inner)) return { outcome: 'refused', said: { ...reply, ...inner } }
    reply = { message: reply.message, ...inner }
  }
  if (typeof declared === 'object' && isFromServer(body as Record<string, unknown>, reply, declared!))
    reply = withLists(declared, reply) as Record<string, unknown>
  const missing = declared === undefined ? [] : mismatches(declared, reply)
  if (options.status !== undefined && options.status !== status) missing.push(`status ${options.status}`)
  return missing.length ? { outcome: 'unclear', missing } : { outcome: 'done', reply }
}
