import { join } from 'node:path'
import { isDevelopment, userData } from '../../paths'
import { FRAMELESS_WINDOW, mainWindowPort, PLAIN_WINDOW, windowBrowser } from './browser-arguments'
import { DevtoolsBrowser } from './devtools'
import { canBeFrameless } from './frameless'

const SIZE = { width: 1200, height: 800 }

let begun: { frameless: boolean; browser: Promise<DevtoolsBrowser | null> } | null = null

function launch(frameless: boolean) {
  const kind = frameless ? FRAMELESS_WINDOW : PLAIN_WINDOW
  const more = [...kind, ...mainWindowPort()]
  const { executablePath, args, env } = windowBrowser(join(userData(), 'browser'), SIZE, more)
  return DevtoolsBrowser.start(executablePath, args, env)
}

/** Begins the main window's browser before there is anything to show in it: it takes longest of all. */
export function startMainBrowser() {
  const frameless = !isDevelopment() && canBeFrameless()
  // What is wrong with it shows, and is told, when the window needs it.
  const browser = Promise.resolve()
    .then(() => launch(frameless))
    .catch(() => null)
  begun = { frameless, browser }
}

/** The browser of the main window: the one that was begun, or another. */
export async function mainBrowser(frameless: boolean): Promise<DevtoolsBrowser> {
  const early = begun
  begun = null
  const browser = await early?.browser
  if (browser?.runs && early?.frameless === frameless) return browser
  await browser?.close()
  return launch(frameless)
}
