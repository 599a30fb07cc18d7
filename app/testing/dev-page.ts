/*
 * Runs a Vite server and a Chromium instance for tests and hands both to the caller, who owns them
 * and must call `close` when done.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser } from 'playwright-core'
import { createServer } from 'vite'
import { findBrowser } from '../../main/platform/find-browser.mjs'

export interface DevPage {
  origin: string
  browser: Browser
  close: () => Promise<void>
}

/** The page's development server on a free port, and a browser to look at it. */
export async function startDevPage(): Promise<DevPage> {
  // A cache directory of its own keeps servers that run at the same time from overwriting each
  // other's prebundled modules.
  const cacheDir = mkdtempSync(join(tmpdir(), 'page-'))
  const server = await createServer({
    cacheDir,
    logLevel: 'error',
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
  })
  await server.listen()
  const browser = await chromium.launch({
    executablePath: findBrowser() ?? undefined,
    args: ['--no-sandbox'],
  })
  return {
    origin: server.resolvedUrls!.local[0].replace(/\/$/, ''),
    browser,
    async close() {
      await browser.close()
      await server.close()
      // The directory goes last, because a running server may still write to it.
      rmSync(cacheDir, { recursive: true, force: true })
    },
  }
}
