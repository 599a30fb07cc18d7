import type { IpcApiResponse } from '@bridge/index'
import { desktop } from '../environment'
import { createUnauthorizedError } from '../session/expired'
import { storedToken } from '../session/token'
import { decodeObject } from '../text-repair'
import { sendDirectly } from './direct'
import { HttpError, type HttpRequest, type HttpResponse } from './error'
import { uploadRecord } from './form-data'
import { sanitizeForIPC, withQuery } from './plain-data'
import { uploadTarget, type UploadTarget } from './upload-road'

/** How long an answer may take when the caller sets no limit. */
export const DEFAULT_TIMEOUT = 30_000

/** Sends a request through the desktop program's host. */
export async function sendThroughHost(request: HttpRequest): Promise<HttpResponse> {
  try {
    if (!(request.data instanceof FormData)) {
      return readAnswer(await callHost(request, request.data), request, 'API 요청 실패', decodeObject)
    }
    const target = uploadTarget(request.url, request.data)
    return target ? await upload(request, request.data, target) : await sendDirectly(request)
  } catch (error) {
    if (error instanceof HttpError) throw error
    const failure = new HttpError((error as Error)?.message || 'IPC 통신 실패', request, {
      response: answer(request, 500, null),
      code: 'ERR_NETWORK',
    })
    failure.cause = error
    throw failure
  }
}

function callHost(request: HttpRequest, data: unknown): Promise<IpcApiResponse> {
  const url = withQuery(request.url, request.params)
  const headers = sanitizeForIPC(request.headers ?? {})
  const timeout = request.timeout ?? DEFAULT_TIMEOUT
  return desktop()!.apiRequest(request.method ?? 'get', url, sanitizeForIPC(data), headers, timeout)
}

async function upload(request: HttpRequest, form: FormData, target: UploadTarget): Promise<HttpResponse> {
  const record = await uploadRecord(form)
  const token = storedToken()
  if (!token) throw createUnauthorizedError(request)
  const reply = await desktop()!.uploadFile(target.type, record, { ...target.config, token })
  return readAnswer(reply, request, '파일 업로드 실패', (data) => data)
}

function readAnswer(
  reply: IpcApiResponse,
  request: HttpRequest,
  failure: string,
  repair: (data: unknown) => unknown,
): HttpResponse {
  if (reply?.success) return answer(request, reply.status || 200, repair(reply.data), 'OK', reply.headers)
  throw new HttpError(reply?.error || failure, request, {
    response: answer(request, reply?.status || 500, reply?.data ?? null),
    code: 'ERR_BAD_RESPONSE',
  })
}

function answer(
  config: HttpRequest,
  status: number,
  data: unknown,
  statusText = 'Internal Server Error',
  headers: Record<string, string> = {},
): HttpResponse {
  return { data, status, statusText, headers, config }
}
