import type { Refusal } from '@bridge/server'

export interface HttpRequest {
  url: string
  method?: string
  /** Values of the query; null and undefined are left out. */
  params?: Record<string, unknown>
  data?: unknown
  headers?: Record<string, string>
  /** Milliseconds. */
  timeout?: number
  /** Rejects at once with code "ERR_CANCELED" and drops a late answer. */
  signal?: AbortSignal
  /** No dialog for a missing answer or a server fault: the caller reports it, or nobody. */
  silent?: boolean
  /** A browser also sends and takes the server's cookies. */
  withCredentials?: boolean
  /** An expired session is cleared without the notice. */
  silentUnauthorized?: boolean
  /** What is too large for the way through the host is sent by the page itself: files above its limits, and any record. */
  isLarge?: boolean
  /** Raw bytes or plain text in place of the decoded body. */
  responseType?: 'json' | 'text' | 'blob' | 'arraybuffer'
}

export interface HttpResponse {
  data: unknown
  status: number
  statusText: string
  headers: Record<string, string>
  config: HttpRequest
}

type HttpErrorCode = 'ERR_BAD_RESPONSE' | 'ERR_BAD_REQUEST' | 'ERR_NETWORK' | 'ECONNABORTED' | 'ERR_CANCELED'

export class HttpError extends Error {
  response?: HttpResponse
  code?: HttpErrorCode
  /** The user has been told: the page stays silent. */
  _globallyHandled?: boolean
  /** What it belongs to was not even sent: nothing has changed. */
  isUnsent?: boolean

  constructor(
    message: string,
    readonly config: HttpRequest,
    more: { response?: HttpResponse; code?: HttpErrorCode } = {},
  ) {
    super(message)
    this.name = 'HttpError'
    Object.assign(this, more)
  }
}

export class CanceledError extends HttpError {
  constructor(request: HttpRequest) {
    super('canceled', request, { code: 'ERR_CANCELED' })
    this.name = 'CanceledError'
  }
}

export const isCanceled = (error: unknown): boolean => (error as HttpError | null)?.code === 'ERR_CANCELED'

/** The one sentence for what nobody knows of. It is not called failed. */
export const OUTCOME_UNKNOWN =
  '서버가 처리 결과를 알려주지 않았습니다. 이미 처리되었을 수 있으니 확인 후 다시 시도해주세요.'

/** Some other device or program has answered in place of the server. */
export const FOREIGN_RESPONSE =
  '서버가 아닌 다른 장치나 프로그램(공유기, 보안 장비 등)이 응답했습니다. 네트워크 연결을 확인해주세요.'
export const isWebPage = (data: unknown): boolean => typeof data === 'string' && /^\s*</.test(data)

/** Something that this page refuses to send; the message tells the user why. */
export class RefusedPayload extends Error {}

/** What the server said with its no, such as `refusalOf(error).code`. */
export function refusalOf(error: unknown): Refusal {
  const said = (error as HttpError | null)?.response?.data
  if (typeof said !== 'object' || said === null) return {}
  const { message } = said as { message?: unknown }
  return Array.isArray(message) ? { ...said, message: message.join(', ') } : said
}
