import type { ChildWindow, SmallWindowOptions } from '../index'
import { programIcon } from '../program-icon'
import { browserCommand, isHeadless, PLAIN_WINDOW } from './browser-arguments'

/** A small window on a page built in memory, which the caller then drives through the automation library. */
export async function launchSmallWindow(
  profile: string,
  options: SmallWindowOptions,
  more: string[],
): Promise<ChildWindow> {
  // Loaded when it is needed: most days of work never show such a window.
  const { chromium } = await import('playwright-core')
  const { executablePath, args, env } = browserCommand(profile, options, [...PLAIN_WINDOW, ...more])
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
  const closed = new Promise<void>((resolve) => {
    page.once('close', () => resolve())
    page.once('crash', () => resolve())
  }).then(() => context.close().catch(() => {}))
  await page.setContent(options.html)
  const finish = ([title, icon]: string[]) => {
    document.title ||= title
    document.head.insertAdjacentHTML('beforeend', icon)
  }
  await page.evaluate(finish, [options.title, programIcon()])
  return { page, closed, close: () => page.close().catch(() => {}) }
}
