import { join } from 'node:path'
import { log } from '../../log'
import { isDevelopment, userData } from '../../paths'
import { browserCommand, FRAMELESS_WINDOW, mainWindowPort, PLAIN_WINDOW } from './browser-arguments'
import { DevtoolsBrowser } from './devtools'
import { canBeFrameless } from './frameless'

const SIZE = { width: 1200, height: 800 }

let started: { frameless: boolean; browser: Promise<DevtoolsBrowser | null> } | null = null

const profile = () => join(userData(), 'browser')

function launch(frameless: boolean) {
  const kind = frameless ? FRAMELESS_WINDOW : PLAIN_WINDOW
  const more = [...kind, ...mainWindowPort()]
  const { executablePath, args, env } = browserCommand(profile(), SIZE, more)
  return DevtoolsBrowser.start(executablePath, args, env)
}

/** Begins the main window's browser before there is anything to show in it: it takes longest of all. */
export function startMainBrowser() {
  const frameless = !isDevelopment() && canBeFrameless()
  // What is wrong with it shows, and is told, when the window needs it.
  const browser = Promise.resolve()
    .then(() => launch(frameless))
    .catch(() => null)
  started = { frameless, browser }
}

const isResponding = (browser: DevtoolsBrowser) =>
  browser
    .session()
    .send('Browser.getVersion')
    .then(
      () => true,
      () => false,
    )

/**
 * Ends a browser that was started with the program's profile but without the program, such as by a window that was pinned
 * to the task bar. It can't show the page, and a second browser with the same profile ends at once.
 */
async function freeProfile() {
  const { endProcess, isRunning, processes } = await import('../system')
  const plain = (path: string) => path.replaceAll('\\', '/').toLowerCase()
  const others = (await processes()).filter(
    ({ command }) =>
      command.includes('--user-data-dir=') &&
      !command.includes('--type=') &&
      plain(command).includes(plain(profile())),
  )
  for (const { id } of others) {
    log.warn('Window', `프로그램 없이 열린 창을 닫습니다 (${id})`)
    await endProcess(id).catch(() => {})
    for (let tries = 0; tries < 50 && isRunning(id); tries++)
      await new Promise((resolve) => setTimeout(resolve, 100))
  }
}

/** The browser of the main window: the one that was begun, or another. */
export async function openMainBrowser(frameless: boolean): Promise<DevtoolsBrowser> {
  const early = started
  started = null
  let browser = await early?.browser
  if (browser && early?.frameless !== frameless) {
    await browser.close()
    browser = null
  }
  browser ??= await launch(frameless)
  if (await isResponding(browser)) return browser
  await freeProfile()
  return launch(frameless)
}
