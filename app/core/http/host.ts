/*
 * Translates an `HttpRequest` into a call on the desktop bridge, and the reply into an
 * `HttpResponse` or an `HttpError`. Plain data goes through `callHost`; a form is converted to
 * parts first and takes `upload` if it has an upload target, otherwise `callHost` too. Both ways
 * end in `readReply`. `desktop()` must be present, which the caller checks beforehand.
 */
import type { FormParts, IpcApiResponse } from '@bridge/index'
import { desktop } from '../environment'
import { createUnauthorizedError } from '../session/expired'
import { storedToken } from '../session/token'
import { HttpError, type HttpRequest, type HttpResponse } from './error'
import { formParts } from './form-data'
import { sanitizeForIPC, withQuery } from './plain-data'
import { uploadTarget, type UploadTarget } from './upload-target'

/** In milliseconds, for requests without a timeout of their own. */
export const DEFAULT_TIMEOUT = 30_000
const FORM_TIMEOUT = 300_000

/**
 * Sends a request through the desktop program's host, forms too. A browser would repeat a request by itself when the
 * connection breaks, although the server may have received it.
 */
export async function sendThroughHost(request: HttpRequest): Promise<HttpResponse> {
  try {
    if (!(request.data instanceof FormData)) {
      const reply = await callHost(request, sanitizeForIPC(request.data), DEFAULT_TIMEOUT)
      return readReply(reply, request, 'API 요청 실패')
    }
    // Throws for oversized files, so such a form is refused before anything is sent.
    const parts = await formParts(request.data)
    const target = uploadTarget(request.url, request.data)
    const reply = target
      ? await upload(request, parts, target)
      : await callHost(request, { formParts: parts } satisfies FormParts, FORM_TIMEOUT)
    return readReply(reply, request, '파일 업로드 실패')
  } catch (error) {
    // Errors from `readReply` keep their status; `sendWithRenewal` needs it to recognise a 401.
    if (error instanceof HttpError) throw error
    const failure = new HttpError((error as Error)?.message || 'IPC 통신 실패', request, {
      response: responseOf(request, 500, null),
      code: 'ERR_NETWORK',
    })
    // `globalFailureText` looks here for a `RefusedPayload`. Without it, a file that is too large
    // would be reported as an unreachable server.
    failure.cause = error
    throw failure
  }
}

function callHost(request: HttpRequest, data: unknown, timeout: number): Promise<IpcApiResponse> {
  const url = withQuery(request.url, request.params)
  const headers = sanitizeForIPC(request.headers ?? {})
  return desktop()!.apiRequest(request.method ?? 'get', url, data, headers, request.timeout ?? timeout)
}

function upload(
  request: HttpRequest,
  parts: FormParts['formParts'],
  { type, config }: UploadTarget,
): Promise<IpcApiResponse> {
  // The request's headers are not passed on here, so the token travels in the config.
  const token = storedToken()
  if (!token) throw createUnauthorizedError(request)
  return desktop()!.uploadFile(type, Object.fromEntries(parts), { ...config, token })
}

function readReply(reply: IpcApiResponse, request: HttpRequest, failure: string): HttpResponse {
  if (reply?.success) return responseOf(request, reply.status || 200, reply.data, 'OK', reply.headers)
  // A reply of only `{ success: false, error: 'x' }` becomes status 500 with null data, for which
  // `globalFailureText` shows 'x' itself.
  throw new HttpError(reply?.error || failure, request, {
    response: responseOf(request, reply?.status || 500, reply?.data ?? null),
    code: 'ERR_BAD_RESPONSE',
  })
}

function responseOf(
  config: HttpRequest,
  status: number,
  data: unknown,
  statusText = 'Internal Server Error',
  headers: Record<string, string> = {},
): HttpResponse {
  return { data, status, statusText, headers, config }
}
