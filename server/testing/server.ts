import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startServer, type RunningServer } from '..'
import { HANBIT } from '../demo/firms'
import type { Scope } from '../engine'
import { asker, type Ask } from './ask'

export interface TestServer extends RunningServer {
  dataDir: string
  /** The company of `admin` and `staff`, or another one. */
  as(company?: number): Scope
  ask: Ask
  /** The token of an account of the demonstration. */
  token(id: string): Promise<string>
}

/** A server with the first records, on a free port, in a folder that goes with it. */
export async function startForTest(dataDir = mkdtempSync(join(tmpdir(), 'server-'))): Promise<TestServer> {
  const server = await startServer({ dataDir, quiet: true, records: 'few' })
  return {
    ...server,
    as: (company = HANBIT) => server.as(company),
    dataDir,
    ...asker(server.url),
    async close() {
      await server.close()
      rmSync(dataDir, { recursive: true, force: true })
    },
  }
}
