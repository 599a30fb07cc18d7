/*
 * Starts a separate browser with its own profile for one window, fills it with the given HTML and
 * returns its page. When that page closes or crashes, the whole browser context is closed too.
 */
import type { ChildWindow, SmallWindowOptions } from '../index'
import { programIcon } from '../program-icon'
import { browserCommand, isHeadless, PLAIN_WINDOW } from './browser-arguments'

/** Opens a window with the given HTML. The caller controls its page through `playwright-core`. */
export async function launchSmallWindow(
  profile: string,
  options: SmallWindowOptions,
  more: string[],
): Promise<ChildWindow> {
  // Loaded on demand: such windows are rare, and the library is large.
  const { chromium } = await import('playwright-core')
  const { executablePath, args, env } = browserCommand(profile, options, [...PLAIN_WINDOW, ...more])
  // Playwright passes the profile folder itself and rejects a second `--user-data-dir` among the
  // arguments.
  const context = await chromium.launchPersistentContext(profile, {
    executablePath,
    args: args.filter((arg) => !arg.startsWith('--user-data-dir')),
    env: env as Record<string, string>,
    headless: isHeadless(),
    viewport: null,
    ignoreDefaultArgs: ['--enable-automation'],
    chromiumSandbox: !args.includes('--no-sandbox'),
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  })
  const page = context.pages()[0]
  // A crash counts as closing. Errors from closing the context are swallowed, so `closed` never
  // rejects.
  const closed = new Promise<void>((resolve) => {
    page.once('close', () => resolve())
    page.once('crash', () => resolve())
  }).then(() => context.close().catch(() => {}))
  await page.setContent(options.html)
  // Runs inside the page, so it can't use variables from here; a title set by the HTML wins.
  const finish = ([title, icon]: string[]) => {
    document.title ||= title
    document.head.insertAdjacentHTML('beforeend', icon)
  }
  await page.evaluate(finish, [options.title, programIcon()])
  return { page, closed, close: () => page.close().catch(() => {}) }
}
