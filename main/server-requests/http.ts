/** The server answered, but not with a 2xx status. */
export class RefusedRequest extends Error {
  constructor(
    readonly status: number,
    readonly statusText: string,
    readonly data: unknown,
  ) {
    super(`Request failed with status code ${status}`)
  }
}

/** No answer came. `code` is the system's own, such as ECONNREFUSED. */
export class LostRequest extends Error {
  constructor(
    message: string,
    readonly code: string,
  ) {
    super(message)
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

/** Connection faults come wrapped; pages look for the system's own words, such as ECONNREFUSED. Other errors pass unchanged. */
export function transportFailure(error: unknown, timeout: number): unknown {
  const { name, message, cause } = error as Error & { cause?: Error & { code?: string; errors?: Error[] } }
  if (name !== 'TypeError' && name !== 'TimeoutError') return error
  const code = cause?.code ?? ''
  if (name === 'TimeoutError' || /TIMEDOUT|_TIMEOUT$/.test(code))
    return new LostRequest(`timeout of ${timeout}ms exceeded`, 'ETIMEDOUT')
  return new LostRequest(cause?.errors?.[0]?.message || cause?.message || message, code)
}

/** Answers only a 2xx reply. Certificates are always verified; connections stay open for the next request. */
export async function openReply(address: string, options: RequestInit): Promise<Response> {
  const reply = await fetch(address, options)
  if (!reply.ok) throw new RefusedRequest(reply.status, reply.statusText, decodeBody(await reply.text()))
  return reply
}

/** A whole exchange with the central server or another service. */
export async function request(address: string, { timeout, ...options }: Request) {
  try {
    const reply = await openReply(address, { ...options, signal: AbortSignal.timeout(timeout) })
    const data = decodeBody(await reply.text())
    return { data, status: reply.status, headers: Object.fromEntries(reply.headers) }
  } catch (error) {
    throw transportFailure(error, timeout)
  }
}

/** What the page's HTTP layer needs to tell an expired session, a conflict and a broken line apart. */
export function failureRecord(error: unknown, fallback = 'API 요청 실패') {
  const refused = error instanceof RefusedRequest ? error : null
  return {
    success: false as const,
    error: (error as Error).message || fallback,
    status: refused?.status ?? null,
    data: refused?.data ?? null,
  }
}
