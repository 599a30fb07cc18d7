import { HttpError, type HttpRequest, type HttpResponse } from './error'
import { withQuery } from './plain-data'

/** Sends a request from the page, not through the host. */
export async function sendDirectly(request: HttpRequest): Promise<HttpResponse> {
  const { method = 'get', data, timeout, signal, isLarge } = request
  const asJson = typeof data === 'object' && data !== null && !isRaw(data)
  const headers = new Headers(request.headers)
  if (asJson && !headers.has('content-type')) headers.set('content-type', 'application/json')
  // The browser sets the content type of a form, with its boundary.
  if (data instanceof FormData) headers.delete('content-type')
  const ends = [signal, timeout ? AbortSignal.timeout(timeout) : undefined].filter((end) => end !== undefined)
  let reply: Response, body: unknown
  try {
    reply = await fetch(withQuery(request.url, request.params), {
      method: method.toUpperCase(),
      headers,
      body: /^(?:get|head)$/i.test(method) ? undefined : asJson ? jsonOf(data, isLarge) : (data as BodyInit),
      credentials: request.withCredentials ? 'include' : 'same-origin',
      signal: ends.length > 1 ? AbortSignal.any(ends) : ends[0],
    })
    body = await readBody(reply, request.responseType)
  } catch (error) {
    if ((error as Error).name === 'TimeoutError') {
      throw new HttpError(`timeout of ${timeout}ms exceeded`, request, { code: 'ECONNABORTED' })
    }
    throw new HttpError((error as Error).message || 'Network Error', request, { code: 'ERR_NETWORK' })
  }
  const response = {
    data: body,
    status: reply.status,
    statusText: reply.statusText,
    headers: Object.fromEntries(reply.headers),
    config: request,
  }
  if (reply.ok) return response
  throw new HttpError(`Request failed with status code ${reply.status}`, request, {
    response,
    code: reply.status >= 500 ? 'ERR_BAD_RESPONSE' : 'ERR_BAD_REQUEST',
  })
}

/** Passing a long text to `fetch` blocks the page; a blob does not. */
const jsonOf = (data: object, isLarge = false) =>
  isLarge ? new Blob([JSON.stringify(data)]) : JSON.stringify(data)

function isRaw(data: object): boolean {
  return (
    [FormData, Blob, URLSearchParams, ArrayBuffer].some((kind) => data instanceof kind) ||
    ArrayBuffer.isView(data)
  )
}

/** The body of an error is always read as text or JSON, so that its message can be shown. */
async function readBody(reply: Response, type: HttpRequest['responseType']): Promise<unknown> {
  if (reply.ok && type === 'blob') return reply.blob()
  if (reply.ok && type === 'arraybuffer') return reply.arrayBuffer()
  const text = await reply.text()
  if (reply.ok && type === 'text') return text
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
