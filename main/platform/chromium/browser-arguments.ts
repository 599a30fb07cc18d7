import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { log } from '../../log'
import { isPackaged } from '../../paths'
import { browserOptions } from '../browser'
import { withoutShortcutCommands } from './frameless'

/** Tests and machines without a display run the same browser without a screen. */
export const isHeadless = () => process.env.CORVANTA_HEADLESS === '1'

/** A build that is not packaged can be looked into from outside. `CORVANTA_DEBUG_PORT` names another port. */
const debugPort = () => process.env.CORVANTA_DEBUG_PORT ?? (isPackaged() ? '' : '9222')
const portArgument = (port: string) => (port ? [`--remote-debugging-port=${port}`] : [])
export const mainWindowPort = () => portArgument(debugPort())
/** Small windows have a port of their own where the main window has one. */
export const smallWindowPort = () => portArgument(debugPort() && '0')

/** A window without tabs and address bar, under the system's title strip. Only an address with content gives one. */
export const PLAIN_WINDOW = ['--app=data:text/html,<title>Corvanta</title>']
/** No window yet: the program's page then opens as an installed web app, whose page draws the title bar itself. */
export const FRAMELESS_WINDOW = [
  '--no-startup-window',
  '--enable-devtools-pwa-handler',
  '--enable-features=DesktopPWAsWindowControlsOverlayWithNoToggle',
]

/** What turns a browser into a program's window: no offers, no updates, no slowing down in the background. */
const PROGRAM_WINDOW = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-service-autorun',
  '--disable-background-networking',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-features=Translate,MediaRouter,OptimizationHints,GlobalMediaControls,DestroyProfileOnBrowserClose',
  '--disable-popup-blocking',
  '--disable-renderer-backgrounding',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  // The cache would hold patients' documents unencrypted.
  '--disk-cache-size=1',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
  '--lang=ko',
]

/** A browser without a screen gets one, or the page would zoom itself to the browser's standard one. */
const HEADLESS = ['--headless', '--hide-scrollbars', '--mute-audio', '--screen-info={1920x1080}']

/** What the print dialog begins with until the user chooses otherwise: no date and address on the firm's papers. */
const PRINT_DEFAULTS = JSON.stringify({
  version: 2,
  isHeaderFooterEnabled: false,
  isCssBackgroundEnabled: true,
})

/** A browser keeps passwords, asks its maker whether others know them, and translates; a program does nothing of it. */
export function writePreferences(profile: string) {
  const file = join(profile, 'Default/Preferences')
  let kept: Record<string, object> = {}
  try {
    if (existsSync(file)) kept = JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    // A damaged file is replaced, as the browser itself would do.
  }
  const preferences = {
    ...kept,
    credentials_enable_service: false,
    autofill: { ...kept.autofill, profile_enabled: false, credit_card_enabled: false },
    translate: { ...kept.translate, enabled: false },
    intl: { ...kept.intl, accept_languages: 'ko-KR,ko,en', selected_languages: 'ko-KR,ko,en' },
    profile: {
      ...kept.profile,
      password_manager_enabled: false,
      password_manager_leak_detection: false,
      exit_type: 'Normal',
      exited_cleanly: true,
    },
    // The browser knows the user's folder by itself.
    download: {
      ...kept.download,
      prompt_for_download: false,
      default_directory: process.env.CORVANTA_DOWNLOADS,
    },
    printing: { print_preview_sticky_settings: { appState: PRINT_DEFAULTS }, ...kept.printing },
  }
  try {
    // Pages and what was typed in them, for a browser that opens them again: this one never does.
    for (const name of ['Sessions', 'Sessions_Encrypted'])
      rmSync(join(profile, 'Default', name), { recursive: true, force: true })
    mkdirSync(join(profile, 'Default'), { recursive: true })
    writeFileSync(file, JSON.stringify(preferences))
  } catch (error) {
    // A full disk must not keep the window from opening.
    log.warn('Window', '브라우저 설정 저장 실패:', error)
  }
}

export interface Size {
  width: number
  height: number
}

/** How the browser is started for a window of the program, with a profile of its own. */
export function browserCommand(profile: string, { width, height }: Size, more: string[]) {
  writePreferences(profile)
  const { executablePath, chromiumSandbox, args, env } = browserOptions()
  return {
    executablePath,
    args: [
      ...PROGRAM_WINDOW,
      ...args,
      // Root has neither the sandbox nor, in a container, much shared memory.
      ...(chromiumSandbox ? [] : ['--no-sandbox', '--disable-dev-shm-usage']),
      ...(isHeadless() ? HEADLESS : []),
      `--user-data-dir=${profile}`,
      `--window-size=${width},${height}`,
      ...more,
    ],
    // The browser's own windows, such as the print dialog, speak Korean where it has the language.
    env: withoutShortcutCommands({ ...env, LANGUAGE: 'ko:en' }),
  }
}
