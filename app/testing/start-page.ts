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

/** The page's development server and a browser to look at it, for the tests of a file: they end with it. */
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
  /** The page that is shown first. */
  at?: string
  /** What the server holds beside its first records when the user signs in. */
  records?: (server: TestServer) => unknown
}

/**
 * A page that works with a mock server, with somebody signed in, for the tests of a file:
 *
 *     const { page, server, open, dialog } = await startPage({ records: (server) => server.as().records.add(...) })
 */
export async function startPage({ at = '/order', records }: PageOptions = {}) {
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
  // The first time every module is still to be made.
  page.setDefaultNavigationTimeout(90_000)
  const settings = { serverOrigin: server.url, brandSite: server.url, imageStorage: server.url }
  const body = `window.corvantaSettings = ${JSON.stringify(settings)}`
  // On the context, so that tests may take their own routes off the page.
  await context.route('**/settings.js', (route) => route.fulfill({ contentType: 'text/javascript', body }))
  await page.goto(origin)
  await signIn(page)
  await page.waitForURL('**/order')
  if (at !== '/order') await page.goto(origin + at)

  /** Opens a screen as another area would; what it is done with is left in `window.answer`. */
  const open = async (name: string, props: object = {}) => {
    const core = await page.evaluateHandle<any>(`import('/core/index.ts')`)
    await core.evaluate(
      ({ openScreen }, [name, props]) => {
        void openScreen(name, props).then((answer: unknown) => Object.assign(window, { answer }))
      },
      [name, props] as const,
    )
  }
  return { page, server, origin, open, signIn: () => signIn(page), ...findIn(page) }
}
