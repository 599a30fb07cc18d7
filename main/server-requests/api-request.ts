import type { FormParts, IpcApiRequest, IpcApiResponse } from '@bridge'
import { apiBase, serverReady } from '../central-server'
import { handle } from '../channels'
import { multipart } from './form'
import { failureRecord, request } from './http'

const DEFAULT_TIMEOUT = 30_000

/** Performs a request of the page. A refused or failed one is an answer too, never an error. */
export async function apiRequest({
  method,
  url,
  data,
  headers,
  timeout,
}: IpcApiRequest): Promise<IpcApiResponse> {
  try {
    // The page is there before the stand-in server has written its first records.
    if (url.startsWith(apiBase())) await serverReady()
    const verb = String(method || 'get').toUpperCase()
    const sent = new Headers({ 'Content-Type': 'application/json' })
    for (const [name, value] of Object.entries(headers ?? {})) sent.set(name, String(value))
    const form = (data as FormParts | null | undefined)?.formParts
    // A form names its own type, with the boundary between its parts.
    if (form) sent.delete('content-type')
    const hasBody = verb !== 'GET' && data !== undefined && data !== null
    const text = () => (typeof data === 'string' ? data : JSON.stringify(data))
    const answer = await request(url, {
      method: verb,
      headers: sent,
      body: form ? multipart(form) : hasBody ? text() : undefined,
      timeout: timeout || DEFAULT_TIMEOUT,
    })
    return { success: true, ...answer }
  } catch (error) {
    return failureRecord(error)
  }
}

export function registerApiRequest() {
  handle('api-request', apiRequest)
}
