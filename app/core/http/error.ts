import type { Refusal } from '@bridge/server'
import { readValues } from './read-values'

export interface HttpRequest {
  url: string
  method?: string
  /** Query parameters; null and undefined are left out. */
  params?: Record<string, unknown>
  data?: unknown
  headers?: Record<string, string>
  /** In milliseconds. */
  timeout?: number
  /** Aborting rejects at once with code "ERR_CANCELED"; a late response is ignored. */
  signal?: AbortSignal
  /** Shows no dialog for a missing response or a server error. The caller may report it. */
  silent?: boolean
  /** In a browser: sends and accepts the server's cookies. */
  withCredentials?: boolean
  /** Ends an expired session without a dialog. */
  silentUnauthorized?: boolean
  /** The data may be large. The page then sends it itself, unless it is a form that fits the host's limit. */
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
  /** The user has been informed, so the page shows nothing. */
  _globallyHandled?: boolean
  /** A read before the write failed, so the write was not sent. */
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

/** The message for an unknown outcome. It must not call the request failed. */
export const OUTCOME_UNKNOWN =
  '서버가 처리 결과를 알려주지 않았습니다. 이미 처리되었을 수 있으니 확인 후 다시 시도해주세요.'

/** Another device or program responded in place of the server. */
export const FOREIGN_RESPONSE =
  '서버가 아닌 다른 장치나 프로그램(공유기, 보안 장비 등)이 응답했습니다. 네트워크 연결을 확인해주세요.'
export const isWebPage = (data: unknown): boolean => typeof data === 'string' && /^\s*</.test(data)

/** Thrown before sending; the message tells the user why. */
export class RefusedPayload extends Error {}

/** The response of a refused request, such as `refusalOf(error).code`. */
export function refusalOf(error: unknown): Refusal {
  const body = readValues((error as HttpError | null)?.response?.data)
  if (typeof body !== 'object' || body === null) return {}
  const { message } = body as { message?: unknown }
  return Array.isArray(message) ? { ...body, message: message.join(', ') } : body
}
