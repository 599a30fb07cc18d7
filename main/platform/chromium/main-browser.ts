import { join } from 'node:path'
import { log } from '../../log'
import { isDevelopment, userData } from '../../paths'
import {
  browserCommand,
  FRAMELESS_WINDOW,
  mainWindowPort,
  PLAIN_WINDOW,
  removeSessionFiles,
} from './browser-arguments'
import { DevtoolsBrowser } from './devtools'
import { canBeFrameless } from './frameless'

const SIZE = { width: 1200, height: 800 }

let started: { frameless: boolean; browser: Promise<DevtoolsBrowser | null> } | null = null

const profile = () => join(userData(), 'browser')

/** Call it after the browser has ended: it writes them until then. */
export function removeMainSession() {
  try {
    removeSessionFiles(profile())
  } catch (error) {
    // The next start tries again.
    log.warn('Window', '브라우저 세션 파일 삭제 실패:', error)
  }
}

function launch(frameless: boolean) {
  const kind = frameless ? FRAMELESS_WINDOW : PLAIN_WINDOW
  const more = [...kind, ...mainWindowPort()]
  const { executablePath, args, env } = browserCommand(profile(), SIZE, more)
  return DevtoolsBrowser.start(executablePath, args, env)
}

/** Starts the main window's browser early, because it is the slowest step of the startup. */
export function startMainBrowser() {
  const frameless = !isDevelopment() && canBeFrameless()
  // `openMainBrowser` starts it again and reports the error.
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
 * Ends a browser that uses the program's profile without the program. This happens when the user pins the window to the
 * task bar and starts it there. A second browser with the same profile would exit at once.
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

/** Returns the browser that was started early, or a new one. */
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
