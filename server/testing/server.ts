import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startServer, type RunningServer } from '..'
import { HANBIT } from '../demo/firms'
import type { Row, Scope } from '../engine'

export interface TestServer extends RunningServer {
  dataDir: string
  /** The company of `admin` and `staff`, or another one. */
  as(company?: number): Scope
  /** Asks a path such as "GET /getManagers". Fields go into the query of a GET and into the body otherwise. */
  ask(on: string, fields?: Row | FormData, as?: string): Promise<{ status: number; body: any }>
  /** The token of an account of the demonstration. */
  token(id: string): Promise<string>
}

/** A server with the first records, on a free port, in a folder that goes with it. */
export async function startForTest(dataDir = mkdtempSync(join(tmpdir(), 'server-'))): Promise<TestServer> {
  const server = await startServer({ dataDir, quiet: true, records: 'few' })
  const tokens = new Map<string, Promise<string>>()

  const ask: TestServer['ask'] = async (on, fields = {}, as) => {
    const [method, path] = on.split(' ')
    const isForm = fields instanceof FormData
    const query = method === 'GET' && !isForm ? `?${new URLSearchParams(fields as Row)}` : ''
    const token = as && (as.includes('.') ? as : await tokenOf(as))
    const reply = await fetch(`${server.url}/api${path}${query}`, {
      method,
      headers: {
        ...(token ? { Authorization: `Bearer ${token}` } : {}),
        ...(isForm || method === 'GET' ? {} : { 'Content-Type': 'application/json' }),
      },
      body: isForm ? fields : method === 'GET' ? undefined : JSON.stringify(fields),
    })
    const bytes = Buffer.from(await reply.arrayBuffer())
    const isJson = reply.headers.get('content-type')?.includes('json')
    return { status: reply.status, body: isJson ? JSON.parse(bytes.toString()) : bytes }
  }
  const tokenOf = (id: string) => {
    if (!tokens.has(id)) {
      tokens.set(
        id,
        ask('POST /login', { id, password: 'corvanta' }).then(({ body }) => body.token),
      )
    }
    return tokens.get(id)!
  }
  return {
    ...server,
    as: (company = HANBIT) => server.as(company),
    dataDir,
    ask,
    token: tokenOf,
    async close() {
      await server.close()
      rmSync(dataDir, { recursive: true, force: true })
    },
  }
}
