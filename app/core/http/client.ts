import { isServerAddress } from './api-urls'
import { desktop } from '../environment'
import { handleUnauthorized, isAuthExemptUrl } from '../session/expired'
import { refreshSession } from '../session/refresh'
import { session } from '../session/session'
import { storedToken } from '../session/token'
import { sendDirectly } from './direct'
import { CanceledError, HttpError, isCanceled, type HttpRequest, type HttpResponse } from './error'
import { reportServerFailure } from './failure-notice'
import { assertReadable, fitsHost } from './form-data'
import { DEFAULT_TIMEOUT, sendThroughHost } from './host'
import { stripEmptyBearer } from './plain-data'

type Options = Omit<HttpRequest, 'url' | 'method'>

/** A response that arrives after a change of user is treated as cancelled. */
function cancelIfUserChanged<T>(request: HttpRequest, answer: Promise<T>): Promise<T> {
  const { number } = session
  return answer.finally(() => {
    if (session.number !== number && !isAuthExemptUrl(request.url)) throw new CanceledError(request)
  })
}

/** The browser would report an unreadable file as a network error. */
async function assertFilesReadable(request: HttpRequest, form: FormData): Promise<void> {
  const files = [...form.values()].filter((part) => part instanceof Blob)
  await Promise.all(files.map(assertReadable)).catch((cause: Error) => {
    throw Object.assign(new HttpError(cause.message, request), { cause })
  })
}

async function sendOnce(request: HttpRequest, token: string | null): Promise<HttpResponse> {
  if (request.data instanceof FormData) await assertFilesReadable(request, request.data)
  const headers = { ...request.headers }
  if (token && isServerAddress(request.url)) {
    delete headers.authorization
    headers.Authorization = `Bearer ${token}`
  }
  const prepared = { ...request, headers: stripEmptyBearer(headers) }
  // The host cannot return bytes, and large data would block the page. The page sends such requests itself.
  const wantsBytes = ['blob', 'arraybuffer'].includes(request.responseType ?? '')
  const isTooLarge = request.isLarge && !(request.data instanceof FormData && fitsHost(request.data))
  if (desktop() && !wantsBytes && !isTooLarge) return sendThroughHost(prepared)
  // Only file transfers have no default timeout.
  const hasFiles = wantsBytes || request.data instanceof FormData
  const timeout = request.timeout ?? (hasFiles ? undefined : DEFAULT_TIMEOUT)
  return sendDirectly({ ...prepared, timeout })
}

async function sendWithRenewal(request: HttpRequest): Promise<HttpResponse> {
  const token = storedToken()
  try {
    return await cancelIfUserChanged(request, sendOnce(request, token))
  } catch (failure) {
    const error = failure as HttpError
    if (error.response?.status !== 401 || !isServerAddress(request.url)) throw reportFault(error, request)
    if (desktop() || !token || isAuthExemptUrl(request.url)) throw handleUnauthorized(error, request)
    return renewAndRepeat(error, request, token)
  }
}

/** Renews a browser's token once before the user has to log in again. */
async function renewAndRepeat(
  refusal: HttpError,
  request: HttpRequest,
  token: string,
): Promise<HttpResponse> {
  const fresh = await cancelIfUserChanged(request, refreshSession(token))
  if (!fresh) throw handleUnauthorized(refusal, request)
  try {
    return await cancelIfUserChanged(request, sendOnce(request, fresh))
  } catch (failure) {
    const error = failure as HttpError
    throw error.response?.status === 401 ? handleUnauthorized(error, request) : reportFault(error, request)
  }
}

/** Shows failures that are not specific to a page, unless the request is `silent`. Returns the error to throw. */
export function reportFault(error: HttpError, request: HttpRequest): HttpError {
  if (request.signal?.aborted || isCanceled(error)) return error
  console.error('API 에러:', request.url || 'Unknown URL', error.message)
  if (!request.silent) reportServerFailure(error)
  return error
}

function request(options: HttpRequest): Promise<HttpResponse> {
  const { signal } = options
  if (!signal) return sendWithRenewal(options)
  if (signal.aborted) return Promise.reject(new CanceledError(options))
  return new Promise((resolve, reject) => {
    const cancel = () => reject(new CanceledError(options))
    signal.addEventListener('abort', cancel, { once: true })
    void sendWithRenewal(options)
      .then(resolve, reject)
      .finally(() => signal.removeEventListener('abort', cancel))
  })
}

/** The HTTP client of all pages. Rejects with `HttpError`; if `_globallyHandled` is set, the user has been informed. */
export const $http = Object.assign(request, {
  request,
  get: (url: string, options?: Options) => request({ ...options, url, method: 'get' }),
  post: (url: string, data?: unknown, options?: Options) =>
    request({ ...options, url, data, method: 'post' }),
  put: (url: string, data?: unknown, options?: Options) => request({ ...options, url, data, method: 'put' }),
  delete: (url: string, options?: Options) => request({ ...options, url, method: 'delete' }),
})
