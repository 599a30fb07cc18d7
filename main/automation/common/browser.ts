import { createRequire } from 'node:module'
import { mkdir } from 'node:fs/promises'
import {
  chromium,
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  type Dialog,
  type Page,
} from 'playwright-core'
import { browserOptions } from '../../platform/browser'
import { writePreferences } from '../../platform/chromium/browser-arguments'
import { strayProcessesEnded } from '../../quit/stray-processes'
import { closeAtQuit } from '../flows'

let alwaysHidden = false

/** Tests and measurements run without windows. */
export function hideAutomationWindows() {
  alwaysHidden = true
}

/** A Linux machine without a display can only run the browser hidden. */
const mustHide = () =>
  alwaysHidden || (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)

/** Opens the installed Chrome with a profile that keeps its sign-ins, as a maximised window. */
export async function openProfileWindow(profile: string, args: string[] = []): Promise<BrowserContext> {
  await strayProcessesEnded()
  await mkdir(profile, { recursive: true, mode: 0o700 }).catch(() => {})
  // Otherwise the browser offers to save the company's passwords, and any user could read them there.
  writePreferences(profile)
  const options = browserOptions()
  const context = await chromium.launchPersistentContext(profile, {
    ...options,
    headless: mustHide(),
    viewport: mustHide() ? { width: 1920, height: 1080 } : null,
    ignoreDefaultArgs: ['--enable-automation'],
    args: [...new Set([...options.args, '--start-maximized', ...args])],
  })
  leaveDialogsToUser(context)
  context.once(
    'close',
    closeAtQuit(() => context.close()),
  )
  return context
}

/** Opens the installed Chrome without a stored profile. */
export async function openFreshBrowser({ hidden = false, storageState }: FreshBrowser = {}) {
  const options = browserOptions()
  const headless = hidden || mustHide()
  const args = hidden
    ? ['--window-position=-32000,-32000', '--window-size=1920,1080']
    : ['--start-maximized', '--test-type']
  const browser: Browser = await chromium.launch({
    ...options,
    headless,
    args: [...new Set([...options.args, ...args])],
  })
  browser.once(
    'disconnected',
    closeAtQuit(() => browser.close()),
  )
  const context = await browser.newContext({ ...(headless ? {} : { viewport: null }), storageState })
  if (!headless) leaveDialogsToUser(context)
  return { browser, context }
}
interface FreshBrowser {
  hidden?: boolean
  /** Cookies of an earlier visit, or the file that holds them. */
  storageState?: BrowserContextOptions['storageState']
}

/** Without a listener, the automation library closes every dialog before the user can answer it. */
function leaveDialogsToUser(context: BrowserContext) {
  context.on('dialog', () => {})
}

/** Answers the native dialogs of a page, or of every page of a context, until `dispose`. */
export function armDialogHandler(
  target: Page | BrowserContext,
  {
    accept = () => true,
    onDialog,
  }: { accept?: (text: string) => boolean; onDialog?: (text: string) => void } = {},
) {
  let last = ''
  const answer = (dialog: Dialog) => {
    const leaving = dialog.type() === 'beforeunload'
    if (!leaving) {
      last = dialog.message()
      onDialog?.(last)
    }
    void (leaving || accept(dialog.message()) ? dialog.accept() : dialog.dismiss()).catch(() => {})
  }
  const source = target as BrowserContext
  source.on('dialog', answer)
  return { lastText: () => last, dispose: () => void source.off('dialog', answer) }
}

/** Browser features that slow down a covered window. */
const OCCLUSION_FEATURES = ['CalculateNativeWinOcclusion', 'IntensiveWakeUpThrottling']

/**
 * The switch that turns off `OCCLUSION_FEATURES`. It replaces the automation library's own switch of that name, so it
 * must include the library's list. Empty if that list can't be read.
 */
export function mergedDisableFeatures(): string[] {
  const name = '--disable-features='
  try {
    const { server } = createRequire(import.meta.url)('playwright-core/lib/coreBundle')
    const chrome = server.createPlaywright({ sdkLanguage: 'javascript' }).chromium
    const own = (chrome._innerDefaultArgs({}) as string[]).find((arg) => arg.startsWith(name))
    return own ? [[own, ...OCCLUSION_FEATURES].join(',')] : []
  } catch {
    return []
  }
}
