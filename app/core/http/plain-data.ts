import { RefusedPayload } from './error'

/** Copies a payload to plain data for the host: functions are left out, dates become ISO texts. */
export function sanitizeForIPC<T>(value: T): T {
  if (value === null || value === undefined) return value
  refuseFiles(value, new Set())
  let text: string | undefined
  try {
    text = JSON.stringify(value)
  } catch (error) {
    console.warn('JSON 직렬화 실패:', (error as Error).message)
    throw new RefusedPayload('전송할 데이터를 변환하지 못했습니다.')
  }
  return text === undefined ? (undefined as T) : JSON.parse(text)
}

/** `JSON.stringify` would turn a file into an empty object. */
function refuseFiles(value: unknown, seen: Set<unknown>): void {
  if (value === null || typeof value !== 'object' || seen.has(value)) return
  if (value instanceof Blob) throw new RefusedPayload('파일 객체는 IPC 통신으로 전송할 수 없습니다.')
  seen.add(value)
  for (const field of Object.values(value)) refuseFiles(field, seen)
}

/** Removes a bearer header without a token, which some callers build from a missing one. */
export function stripEmptyBearer(headers: Record<string, string>): Record<string, string> {
  for (const name of ['Authorization', 'authorization']) {
    if (/^bearer\s*(?:null|undefined)?\s*$/i.test(headers[name] ?? '')) delete headers[name]
  }
  return headers
}

export function withQuery(url: string, params: Record<string, unknown> = {}): string {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(params)) {
    if (value !== null && value !== undefined) query.append(name, String(value))
  }
  const text = query.toString()
  return text ? url + (url.includes('?') ? '&' : '?') + text : url
}
