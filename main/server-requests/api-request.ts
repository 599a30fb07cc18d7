import type { FormParts, IpcApiRequest, IpcApiResponse } from '@bridge'
import { apiBase, serverReady } from '../central-server'
import { handle } from '../channels'
import { failureText } from '../failure-text'
import { log } from '../log'
import { buildForm } from './form'
import { failureRecord, RefusedRequest, request } from './http'

const DEFAULT_TIMEOUT = 30_000

const isPage = (data: unknown) => typeof data === 'string' && /^\s*</.test(data)
const FOREIGN = '서버 대신 웹 페이지가 응답했습니다.'

let lastProblem = ''
/** Logs a connection problem once, not for every request. */
function logProblem(url: string, text: string) {
  const line = text && `${URL.canParse(url) ? new URL(url).origin : url}: ${text}`
  if (line && line !== lastProblem) log.warn('Server', line)
  lastProblem = line
}

/** Sends a request of the page. Never rejects: failures are returned as a record. */
async function apiRequest({ method, url, data, headers, timeout }: IpcApiRequest): Promise<IpcApiResponse> {
  try {
    // The page may load before the mock server is ready.
    if (url.startsWith(apiBase())) await serverReady()
    const verb = String(method || 'get').toUpperCase()
    const sent = new Headers({ 'Content-Type': 'application/json' })
    for (const [name, value] of Object.entries(headers ?? {})) sent.set(name, String(value))
    const form = (data as FormParts | null | undefined)?.formParts
    // `fetch` sets the content type of a form, with its boundary.
    if (form) sent.delete('content-type')
    const hasBody = verb !== 'GET' && data !== undefined && data !== null
    const text = () => (typeof data === 'string' ? data : JSON.stringify(data))
    const answer = await request(url, {
      method: verb,
      headers: sent,
      body: form ? buildForm(form) : hasBody ? text() : undefined,
      timeout: timeout || DEFAULT_TIMEOUT,
    })
    logProblem(url, isPage(answer.data) ? FOREIGN : '')
    return { success: true, ...answer }
  } catch (error) {
    const refused = error instanceof RefusedRequest
    logProblem(url, !refused ? failureText(error) : isPage(error.data) ? `${FOREIGN} (${error.status})` : '')
    return failureRecord(error)
  }
}

export function registerApiRequest() {
  handle('api-request', apiRequest)
}
