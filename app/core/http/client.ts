import { isServerAddress } from '../api-urls'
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

/** What comes when its user has gone concerns nobody any more, whatever it says. */
function forThisUser<T>(request: HttpRequest, answer: Promise<T>): Promise<T> {
  const { number } = session
  return answer.finally(() => {
    if (session.number !== number && !isAuthExemptUrl(request.url)) throw new CanceledError(request)
  })
}

/** Sent all the same, such files would look like a server that does not answer. */
async function refuseGoneFiles(request: HttpRequest, form: FormData): Promise<void> {
  const files = [...form.values()].filter((part) => part instanceof Blob)
  await Promise.all(files.map(assertReadable)).catch((cause: Error) => {
    throw Object.assign(new HttpError(cause.message, request), { cause })
  })
}

/** One try, with the token that is stored now. */
async function send(request: HttpRequest, token: string | null): Promise<HttpResponse> {
  if (request.data instanceof FormData) await refuseGoneFiles(request, request.data)
  const headers = { ...request.headers }
  if (token && isServerAddress(request.url)) {
    delete headers.authorization
    headers.Authorization = `Bearer ${token}`
  }
  const prepared = { ...request, headers: stripEmptyBearer(headers) }
  // Bytes cannot cross the bridge as a reply, and thousands of rows keep the page silent; it fetches them itself.
  const wantsBytes = ['blob', 'arraybuffer'].includes(request.responseType ?? '')
  const isTooLarge = request.isLarge && !(request.data instanceof FormData && fitsHost(request.data))
  if (desktop() && !wantsBytes && !isTooLarge) return sendThroughHost(prepared)
  // Files may take as long as they need; nobody waits for ever for anything else.
  const hasFiles = wantsBytes || request.data instanceof FormData
  const timeout = request.timeout ?? (hasFiles ? undefined : DEFAULT_TIMEOUT)
  return sendDirectly({ ...prepared, timeout })
}

async function perform(request: HttpRequest): Promise<HttpResponse> {
  const token = storedToken()
  try {
    return await forThisUser(request, send(request, token))
  } catch (failure) {
    const error = failure as HttpError
    if (error.response?.status !== 401 || !isServerAddress(request.url)) throw reportFault(error, request)
    if (desktop() || !token || isAuthExemptUrl(request.url)) throw handleUnauthorized(error, request)
    return prolongAndRepeat(error, request, token)
  }
}

/** A browser's session is prolonged once before the user has to sign in again. */
async function prolongAndRepeat(
  refusal: HttpError,
  request: HttpRequest,
  token: string,
): Promise<HttpResponse> {
  const fresh = await forThisUser(request, refreshSession(token))
  if (!fresh) throw handleUnauthorized(refusal, request)
  try {
    return await forThisUser(request, send(request, fresh))
  } catch (failure) {
    const error = failure as HttpError
    throw error.response?.status === 401 ? handleUnauthorized(error, request) : reportFault(error, request)
  }
}

/** Tells the user of a fault that concerns every page alike, unless the caller wants to. Gives back the error to throw. */
export function reportFault(error: HttpError, request: HttpRequest): HttpError {
  if (request.signal?.aborted || isCanceled(error)) return error
  console.error('API 에러:', request.url || 'Unknown URL', error.message)
  if (!request.silent) reportServerFailure(error)
  return error
}

function request(options: HttpRequest): Promise<HttpResponse> {
  const { signal } = options
  if (!signal) return perform(options)
  if (signal.aborted) return Promise.reject(new CanceledError(options))
  return new Promise((resolve, reject) => {
    const cancel = () => reject(new CanceledError(options))
    signal.addEventListener('abort', cancel, { once: true })
    void perform(options)
      .then(resolve, reject)
      .finally(() => signal.removeEventListener('abort', cancel))
  })
}

/** The one client of all pages. Rejects with `HttpError`; one that carries `_globallyHandled` has been reported. */
export const $http = Object.assign(request, {
  request,
  get: (url: string, options?: Options) => request({ ...options, url, method: 'get' }),
  post: (url: string, data?: unknown, options?: Options) =>
    request({ ...options, url, data, method: 'post' }),
  put: (url: string, data?: unknown, options?: Options) => request({ ...options, url, data, method: 'put' }),
  delete: (url: string, options?: Options) => request({ ...options, url, method: 'delete' }),
})
