import { failureText } from '../failure-text'
import { trustSystemCertificates } from './certificates'

/** The server answered, but not with a 2xx status. */
export class RefusedRequest extends Error {
  constructor(
    readonly status: number,
    readonly statusText: string,
    readonly data: unknown,
  ) {
    super(`서버가 요청을 처리하지 못했습니다. (${status})`)
  }
}

interface Request {
  method: string
  headers: HeadersInit
  body?: string | FormData
  /** For the whole exchange, in milliseconds. */
  timeout: number
}

/** Some files go to hosts that turn unnamed programs away. */
export const USER_AGENT = 'Corvanta Desktop'

/** JSON where the text is JSON, else the text itself. */
function decodeBody(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Answers only a 2xx reply. Certificates are always verified; connections stay open for the next request. */
async function fetchOk(address: string, options: RequestInit): Promise<Response> {
  trustSystemCertificates(address)
  const reply = await fetch(address, options)
  if (!reply.ok) throw new RefusedRequest(reply.status, reply.statusText, decodeBody(await reply.text()))
  return reply
}

/** A file from a server. A web page or a message in its place is a refusal, whatever its status says. */
export async function fetchFile(address: string, options: RequestInit): Promise<Response> {
  const reply = await fetchOk(address, options)
  if (!/text\/html|application\/json/i.test(reply.headers.get('content-type') ?? '')) return reply
  const said = decodeBody(await reply.text()) as { message?: unknown } | null
  throw new Error(typeof said?.message === 'string' ? said.message : '서버가 파일을 보내지 않았습니다.')
}

/** A whole exchange with the central server or another service. */
export async function request(address: string, { timeout, ...options }: Request) {
  const reply = await fetchOk(address, { ...options, signal: AbortSignal.timeout(timeout) })
  const data = decodeBody(await reply.text())
  return { data, status: reply.status, headers: Object.fromEntries(reply.headers) }
}

/** What the page's HTTP layer needs to tell an expired session, a conflict and a broken line apart. */
export function failureRecord(error: unknown) {
  const refused = error instanceof RefusedRequest ? error : null
  return {
    success: false as const,
    error: failureText(error),
    status: refused?.status ?? null,
    data: refused?.data ?? null,
  }
}
