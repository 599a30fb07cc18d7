import type { Row } from '../engine'

/** Requests a path such as "GET /getManagers". `fields` become the query of a GET, otherwise the body. */
export type Ask = (on: string, fields?: Row | FormData, as?: string) => Promise<{ status: number; body: any }>

/** Sends requests to a running server, as a demo account or with a token. */
export function createClient(origin: string): { ask: Ask; token: (id: string) => Promise<string> } {
  const tokens = new Map<string, Promise<string>>()
  const ask: Ask = async (on, fields = {}, as) => {
    const [method, path] = on.split(' ')
    const isForm = fields instanceof FormData
    const query = method === 'GET' && !isForm ? `?${new URLSearchParams(fields as Row)}` : ''
    const known = as && (as.includes('.') ? as : await token(as))
    const reply = await fetch(`${origin}/api${path}${query}`, {
      method,
      headers: {
        ...(known ? { Authorization: `Bearer ${known}` } : {}),
        ...(isForm || method === 'GET' ? {} : { 'Content-Type': 'application/json' }),
      },
      body: isForm ? fields : method === 'GET' ? undefined : JSON.stringify(fields),
    })
    const bytes = Buffer.from(await reply.arrayBuffer())
    const isJson = reply.headers.get('content-type')?.includes('json')
    return { status: reply.status, body: isJson ? JSON.parse(bytes.toString()) : bytes }
  }
  const token = (id: string) => {
    if (!tokens.has(id)) {
      const asked = ask('POST /login', { id, password: 'corvanta' })
      tokens.set(
        id,
        asked.then(({ body }) => body.token),
      )
    }
    return tokens.get(id)!
  }
  return { ask, token }
}
