const SESSION_PATH = '/v1/widget/session'
let installed = false

/**
 * The chat service identifies its customers by web origin, which the desktop page lacks. Its session requests name the
 * central server instead; other requests pass unchanged.
 */
export function nameWebOrigin(api: string, origin: string): void {
  if (installed) return
  installed = true
  const send = window.fetch.bind(window)
  window.fetch = (input, init) => {
    const url = input instanceof Request ? input.url : String(input)
    const isSession = url.startsWith(api) && url.includes(SESSION_PATH)
    return send(input, isSession ? { ...init, body: withOrigin(init?.body, origin) } : init)
  }
}

function withOrigin(body: BodyInit | null | undefined, origin: string): BodyInit | null | undefined {
  if (typeof body !== 'string') return body
  try {
    const session = JSON.parse(body)
    return typeof session?.origin === 'string' ? JSON.stringify({ ...session, origin }) : body
  } catch (error) {
    console.warn('[TevoChat] 세션 origin 보정 실패:', error)
    return body
  }
}
