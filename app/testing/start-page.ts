import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import { afterAll } from 'vitest'
import { findBrowser } from '../../main/platform/find-browser.mjs'
import { startForTest, type TestServer } from '../../server/testing/server'
import { findIn } from './find'
import { signIn } from './sign-in'

/** Starts the page's dev server and a browser, closed after the tests of the file. */
export async function startDevPage() {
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
  afterAll(async () => {
    await browser.close()
    await server.close()
    rmSync(cacheDir, { recursive: true, force: true })
  })
  return { origin: server.resolvedUrls!.local[0].replace(/\/$/, ''), browser }
}

interface PageOptions {
  /** The first page shown. */
  at?: string
  /** The user's login id. */
  as?: string
  /** Adds records to the mock server before the user signs in. */
  records?: (server: TestServer) => unknown
}

/**
 * Starts a page with a mock server and a signed-in user, for the tests of a file:
 *
 *     const { page, server, open, dialog } = await startPage({ records: (server) => server.as().records.add(...) })
 */
export async function startPage({ at = '/order', as, records }: PageOptions = {}) {
  const [{ browser, origin }, server] = await Promise.all([startDevPage(), startForTest()])
  afterAll(() => server.close())
  await records?.(server)
  const context = await browser.newContext({
    timezoneId: 'Asia/Seoul',
    viewport: { width: 1920, height: 1080 },
    reducedMotion: 'reduce',
  })
  const page = await context.newPage()
  page.setDefaultTimeout(20_000)
  // On first use Vite compiles every module.
  page.setDefaultNavigationTimeout(90_000)
  const settings = { serverOrigin: server.url, brandSite: server.url, imageStorage: server.url }
  const body = `window.corvantaSettings = ${JSON.stringify(settings)}`
  // On the context, so that tests can remove their own routes from the page.
  await context.route('**/settings.js', (route) => route.fulfill({ contentType: 'text/javascript', body }))
  await page.goto(origin)
  await signIn(page, as)
  await page.waitForURL('**/order')
  if (at !== '/order') await page.goto(origin + at)

  /** Opens a screen as another area would; its result is stored in `window.answer`. */
  const open = async (name: string, props: object = {}) => {
    const core = await page.evaluateHandle<any>(`import('/core/index.ts')`)
    await core.evaluate(
      ({ openScreen }, [name, props]) => {
        void openScreen(name, props).then((answer: unknown) => Object.assign(window, { answer }))
      },
      [name, props] as const,
    )
  }
  return { page, server, origin, open, signIn: () => signIn(page, as), ...findIn(page) }
}
