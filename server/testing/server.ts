import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startServer, type RunningServer } from '..'
import { HANBIT } from '../demo/firms'
import type { Scope } from '../engine'
import { createClient, type Ask } from './ask'

export interface TestServer extends RunningServer {
  dataDir: string
  /** By default the company of `admin` and `staff`. */
  as(company?: number): Scope
  ask: Ask
  /** The token of a demo account. */
  token(id: string): Promise<string>
}

/** Starts a server with few records on a free port. `close` also deletes its data folder. */
export async function startForTest(dataDir = mkdtempSync(join(tmpdir(), 'server-'))): Promise<TestServer> {
  const server = await startServer({ dataDir, quiet: true, records: 'few' })
  return {
    ...server,
    as: (company = HANBIT) => server.as(company),
    dataDir,
    ...createClient(server.url),
    async close() {
      await server.close()
      rmSync(dataDir, { recursive: true, force: true })
    },
  }
}
