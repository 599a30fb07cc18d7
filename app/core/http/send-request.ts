import { cleanText } from '@bridge/imports/clean-text'
import {
  readReply,
  serverPaths,
  type Input,
  type PathName,
  type Refusal,
  type Reply,
  type ServerPath,
} from '@bridge/server'
import { companyKey } from '../session/global-state'
import { collectNames } from '../text/redact-names'
import { $apiUrls } from './api-urls'
import { $http, reportFault } from './client'
import type { EditRequest } from './edits'
import {
  FOREIGN_RESPONSE,
  HttpError,
  isWebPage,
  OUTCOME_UNKNOWN,
  type HttpRequest,
  type HttpResponse,
} from './error'
import { withSmallPictures } from './form-data'
import { readValues } from './read-values'
import { readServerClock } from './server-clock'
import { REQUEST_LIFETIME_MS } from './write'

export interface AskOptions extends Omit<
  HttpRequest,
  'url' | 'method' | 'params' | 'data' | 'headers' | 'responseType' | 'isLarge'
> {
  /** Scales down the images of a form before the upload. */
  shrinkPictures?: boolean
  /** What a write belongs to if its input does not say so, such as an order. Equal writes for two orders are two. */
  subject?: number
  /** Set by an `EditRequest`. */
  edit?: EditRequest['edit']
}

/** Sends one request to the central server, without a retry. The response comes without its envelope. */
export async function sendRequest<On extends PathName>(
  on: On,
  input: Input<On>,
  { shrinkPictures, subject: _, edit: __, ...options }: AskOptions,
  isWrite = false,
): Promise<Reply<On>> {
  const path: ServerPath<unknown, unknown> = serverPaths[on]
  const request = { ...options, ...requestOf(on, path, { ...input }) }
  if (isWrite && !(request.data instanceof FormData)) request.timeout ??= REQUEST_LIFETIME_MS
  if (shrinkPictures && request.data instanceof FormData) request.data = await withSmallPictures(request.data)
  const response = await $http.request(request)
  readServerClock(response)
  const reading = readReply(path, response.status, readValues(await bodyOf(response)))
  if (reading.outcome === 'done') {
    collectNames(reading.reply)
    return reading.reply as Reply<On>
  }
  throw reportFault(
    reading.outcome === 'refused'
      ? refusal(response, reading.said)
      : unclearResponse(response, `${on} answered without ${reading.missing.join(', ')}`, isWrite),
    request,
  )
}

/** Instead of a file, the response may be a JSON record with the reason. */
async function bodyOf({ data }: HttpResponse): Promise<unknown> {
  return data instanceof Blob && data.type.includes('json') ? JSON.parse(await data.text()) : data
}

function requestOf(
  on: string,
  path: ServerPath<unknown, unknown>,
  fields: Record<string, unknown>,
): HttpRequest {
  const { company, options } = path
  const [method, address] = on.split(' ')
  const urlPath = address.replace(/:(\w+)/g, (_, name: string) => {
    const value = fields[name] ?? (name === 'companykey' ? companyKey() : '')
    delete fields[name]
    return encodeURIComponent(String(value))
  })
  if (company) fields[company] ??= companyKey()
  const request = {
    isLarge: options.isLarge,
    method: method.toLowerCase(),
    url: (options.site ? $apiUrls.tevo : $apiUrls.corvanta) + urlPath,
  }
  if (path.reply === 'bytes') Object.assign(request, { responseType: 'blob' })
  const [headers, params] = extractHeadersAndQuery(options, fields)
  Object.assign(request, headers && { headers }, params && { params })
  if (options.sends === 'form') return { ...request, data: formOf(fields) }
  const asQuery = options.sends !== 'body' && (method === 'GET' || method === 'DELETE')
  return { ...request, [asQuery ? 'params' : 'data']: fields }
}

/** Removes the fields that are sent as headers or query, and returns them. */
function extractHeadersAndQuery(
  { headers, query }: ServerPath<unknown, unknown>['options'],
  fields: Record<string, unknown>,
) {
  const valuesOf = (names: Record<string, string>) =>
    Object.fromEntries(Object.entries(names).map(([name, field]) => [name, String(fields[field] ?? '')]))
  const taken = [
    headers && valuesOf(headers),
    query && valuesOf(Object.fromEntries(query.map((name) => [name, name]))),
  ]
  for (const field of [...Object.values(headers ?? {}), ...(query ?? [])]) delete fields[field]
  return taken
}

/** Files come last: the server may need the other fields to know where they belong. */
function formOf(fields: Record<string, unknown>): FormData {
  const form = new FormData()
  const parts = Object.entries(fields).flatMap(([name, value]) =>
    [value].flat().map((part) => [name, part] as const),
  )
  for (const [name, part] of parts) {
    if (!(part instanceof Blob || part === undefined || part === null)) form.append(name, String(part))
  }
  for (const [name, part] of parts) {
    if (part instanceof File) form.append(name, part, cleanText(part.name))
    else if (part instanceof Blob) form.append(name, part)
  }
  return form
}

/** A refusal with a success status gets the status that its body names. 401 is reserved for the end of a session. */
function refusal(response: HttpResponse, said: Refusal & { statusCode?: unknown }): HttpError {
  const codes = [said.statusCode, said.code].map(Number)
  const status = codes.find((code) => code >= 400 && code < 500 && code !== 401) ?? response.status
  return new HttpError(said.message || 'refused', response.config, {
    response: { ...response, status, data: said },
    code: 'ERR_BAD_REQUEST',
  })
}

const UNREADABLE = '서버의 응답을 읽을 수 없습니다. 잠시 후 다시 시도해주세요.'

/** For a response that is incomplete or not from the server. */
function unclearResponse(response: HttpResponse, what: string, changes: boolean): HttpError {
  const message = changes ? OUTCOME_UNKNOWN : isWebPage(response.data) ? FOREIGN_RESPONSE : UNREADABLE
  return new HttpError(what, response.config, {
    response: { ...response, status: 502, data: { message } },
    code: 'ERR_BAD_RESPONSE',
  })
}
