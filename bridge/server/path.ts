/**
 * How a path of the central server is declared: what it takes and what makes its reply whole.
 *
 *     'PUT /updateFeedback/:id': takes<{ readStatus: 0 | 1 }>(),
 *     'GET /getAllFeedbacks': takes('companykey', { envelope: 'doubled' }).gives({ data: list<Feedback>() }),
 */
export function accepts<Takes = Nothing>(company?: CompanyField | null, manner?: Manner) {
  return new ServerPath<Takes, unknown>(company ?? undefined, manner)
}

/** The name under which a path wants the company of the session. One that stands in the address needs no mention. */
type CompanyField = 'companykey' | 'companyKey' | 'company_key'

interface Manner {
  /** A form, as files need it, or a body with a DELETE. Otherwise GET and DELETE send a query and the rest a record. */
  sends?: 'form' | 'body'
  /** Its files may be larger than what the host takes, or it carries thousands of rows: then the page sends them itself. */
  isLarge?: boolean
  /** Fields that travel as headers, by the header's name. */
  headers?: Record<string, string>
  /** Fields that stand in the query although the rest is sent as a form or record. */
  query?: string[]
  /** The reply lies in two frames: `{status: "success", data: {success, data}}`. */
  envelope?: 'doubled'
  /** The only HTTP status that means done. */
  status?: number
  /** The only message that means done. */
  says?: string
  /** Another site answers than the central server. */
  site?: 'brand'
}

/** For a path that takes no more than its address and the company. */
interface Nothing {
  readonly nothing?: never
}

export class ServerPath<Takes, Gives> {
  /** Known to the compiler only. */
  declare readonly takes: Takes

  constructor(
    readonly company: CompanyField | undefined,
    readonly manner: Manner = {},
    readonly reply = undefined as Gives,
  ) {}

  /** The fields that every whole reply has, and those that it may have. */
  returns<Reply>(reply: Reply) {
    return new ServerPath<Takes, Reply>(this.company, this.manner, reply)
  }
}

/**
 * The fields of a reply. To the compiler each of these is the value itself, to the program the word for what must stand
 * there: what a type promises and what is looked for in a reply cannot differ.
 */
type Word = 'list' | 'record' | 'some' | 'maybe' | 'bytes'
const word = <Value>(name: Word) => name as Value

export const list = <Item>() => word<Item[]>('list')
export const record = <Fields extends object>() => word<Fields>('record')
/** Any value, but it must be there. */
export const required = <Value>() => word<Value>('some')
/** It may be missing, or null. */
export const optional = <Value>() => word<Value | null | undefined>('maybe')
/** A file instead of a record. */
export const bytes = () => word<Blob>('bytes')

/** What is not as the path promises, such as "data.images"; nothing when the reply is whole. */
function missingIn(promised: unknown, value: unknown, name = ''): string[] {
  const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
  if (typeof promised === 'object' && promised !== null) {
    if (!isRecord) return [name || 'record']
    const fields = value as Record<string, unknown>
    return Object.entries(promised).flatMap(([field, inner]) =>
      missingIn(inner, fields[field], name ? `${name}.${field}` : field),
    )
  }
  const isThere = {
    list: Array.isArray(value),
    record: isRecord,
    some: value !== undefined && value !== null,
    maybe: true,
    bytes: value instanceof Blob && value.size > 0 && !value.type.includes('html'),
  }[promised as Word]
  return isThere ? [] : [name || (promised as string)]
}

type Reading =
  | { outcome: 'done'; reply: unknown }
  /** The server said no; `said` is everything that it said. */
  | { outcome: 'refused'; said: Record<string, unknown> }
  /** Somebody else answered, or only half of it arrived: nobody knows whether the request was carried out. */
  | { outcome: 'unclear'; missing: string[] }

const isNo = ({ success, statusCode, code, status }: Record<string, unknown>): boolean =>
  success === false ||
  status === 'error' ||
  status === 'fail' ||
  [statusCode, code].some((mark) => typeof mark === 'number' && mark !== 1 && (mark < 200 || mark > 299))

/** Reads an answer that came with a status of success. */
export function readReply(path: ServerPath<unknown, unknown>, status: number, body: unknown): Reading {
  const { reply: promised, manner } = path
  // Where nothing but success counts, a server may say no more than that.
  if (promised === undefined && (status === 204 || body === 'OK')) return { outcome: 'done', reply: {} }
  if (typeof body !== 'object' || body === null) return { outcome: 'unclear', missing: ['record'] }
  let reply = body as Record<string, unknown>
  if (isNo(reply)) return { outcome: 'refused', said: reply }
  if (manner.says && reply.message !== manner.says) return { outcome: 'refused', said: {} }
  if (manner.envelope === 'doubled') {
    const inner = reply.data as Record<string, unknown> | undefined
    if (inner && isNo(inner)) return { outcome: 'refused', said: { ...reply, ...inner } }
    reply = { message: reply.message, ...inner }
  }
  const missing = promised === undefined ? [] : missingIn(promised, reply)
  if (manner.status !== undefined && manner.status !== status) missing.push(`status ${manner.status}`)
  return missing.length ? { outcome: 'unclear', missing } : { outcome: 'done', reply }
}
