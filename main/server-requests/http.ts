import { failureText } from '../failure-text'
import { trustSystemCertificates } from './certificates'

/** The server responded with a status other than 2xx. */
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
  /** For request and response together, in milliseconds. */
  timeout: number
}

/** Some file hosts reject requests without a user agent. */
export const USER_AGENT = 'Corvanta Desktop'

/** Returns the text itself if it is not JSON. */
function decodeBody(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Throws `RefusedRequest` unless the status is 2xx. */
async function fetchOk(address: string, options: RequestInit): Promise<Response> {
  trustSystemCertificates(address)
  const reply = await fetch(address, options)
  if (!reply.ok) throw new RefusedRequest(reply.status, reply.statusText, decodeBody(await reply.text()))
  return reply
}

/** Requests a file. Throws if the server sends a web page or a JSON message instead, even with status 200. */
export async function fetchFile(address: string, options: RequestInit): Promise<Response> {
  const reply = await fetchOk(address, options)
  if (!/text\/html|application\/json/i.test(reply.headers.get('content-type') ?? '')) return reply
  const data = decodeBody(await reply.text()) as { message?: unknown } | null
  throw new Error(typeof data?.message === 'string' ? data.message : '서버가 파일을 보내지 않았습니다.')
}

/** Sends a request and reads the whole response. */
export async function request(address: string, { timeout, ...options }: Request) {
  const reply = await fetchOk(address, { ...options, signal: AbortSignal.timeout(timeout) })
  const data = decodeBody(await reply.text())
  return { data, status: reply.status, headers: Object.fromEntries(reply.headers) }
}

/** By status and data the page distinguishes an expired session, a conflict and a broken connection. */
export function failureRecord(error: unknown) {
  const refused = error instanceof RefusedRequest ? error : null
  return {
    success: false as const,
    error: failureText(error),
    status: refused?.status ?? null,
    data: refused?.data ?? null,
  }
}
