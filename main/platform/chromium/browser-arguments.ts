import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { log } from '../../log'
import { isPackaged } from '../../paths'
import { browserOptions } from '../browser'
import { withoutShortcutCommands } from './frameless'

/** For tests and machines without a display. */
export const isHeadless = () => process.env.CORVANTA_HEADLESS === '1'

/** Packaged programs have no debugging port by default. `CORVANTA_DEBUG_PORT` overrides it. */
const debugPort = () => process.env.CORVANTA_DEBUG_PORT ?? (isPackaged() ? '' : '9222')
const portArgument = (port: string) => (port ? [`--remote-debugging-port=${port}`] : [])
export const mainWindowPort = () => portArgument(debugPort())
/** If the main window has a port, each small window gets a free one. */
export const smallWindowPort = () => portArgument(debugPort() && '0')

/** A window without tabs and address bar, with the system's title bar. The URL must have content. */
export const PLAIN_WINDOW = ['--app=data:text/html,<title>Corvanta</title>']
/** Starts without a window. The page then opens as an installed web app and draws the title bar itself. */
export const FRAMELESS_WINDOW = [
  '--no-startup-window',
  '--enable-devtools-pwa-handler',
  '--enable-features=DesktopPWAsWindowControlsOverlayWithNoToggle',
]

/** Turns off what an application window does not need: first-run pages, updates, sync, background throttling. */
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
  // The cache would store patients' documents unencrypted.
  '--disk-cache-size=1',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
  '--lang=ko',
]

/** The page's zoom depends on the screen size, so a headless browser needs a realistic one. */
const HEADLESS = ['--headless', '--hide-scrollbars', '--mute-audio', '--screen-info={1920x1080}']

/** Initial choices of the print dialog: without date and URL on the page. */
const PRINT_DEFAULTS = JSON.stringify({
  version: 2,
  isHeaderFooterEnabled: false,
  isCssBackgroundEnabled: true,
})

/** Session files hold pages and their input, such as a client's resident number. This program never restores them. */
export function removeSessionFiles(profile: string) {
  for (const name of ['Sessions', 'Sessions_Encrypted'])
    rmSync(join(profile, 'Default', name), { recursive: true, force: true })
}

/** Turns off password saving, leak checks, autofill and translation. */
export function writePreferences(profile: string) {
  const file = join(profile, 'Default/Preferences')
  let stored: Record<string, object> = {}
  try {
    if (existsSync(file)) stored = JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    // A damaged file is replaced; the browser does the same.
  }
  const preferences = {
    ...stored,
    credentials_enable_service: false,
    autofill: { ...stored.autofill, profile_enabled: false, credit_card_enabled: false },
    translate: { ...stored.translate, enabled: false },
    intl: { ...stored.intl, accept_languages: 'ko-KR,ko,en', selected_languages: 'ko-KR,ko,en' },
    profile: {
      ...stored.profile,
      password_manager_enabled: false,
      password_manager_leak_detection: false,
      exit_type: 'Normal',
      exited_cleanly: true,
    },
    // If undefined, the browser uses the user's Downloads folder.
    download: {
      ...stored.download,
      prompt_for_download: false,
      default_directory: process.env.CORVANTA_DOWNLOADS,
    },
    printing: { print_preview_sticky_settings: { appState: PRINT_DEFAULTS }, ...stored.printing },
  }
  try {
    removeSessionFiles(profile)
    mkdirSync(join(profile, 'Default'), { recursive: true })
    writeFileSync(file, JSON.stringify(preferences))
  } catch (error) {
    // The window must open even if the disk is full.
    log.warn('Window', '브라우저 설정 저장 실패:', error)
  }
}

export interface Size {
  width: number
  height: number
}

/** Executable, arguments and environment to start a browser with its own profile. */
export function browserCommand(profile: string, { width, height }: Size, more: string[]) {
  writePreferences(profile)
  const { executablePath, chromiumSandbox, args, env } = browserOptions()
  return {
    executablePath,
    args: [
      ...PROGRAM_WINDOW,
      ...args,
      // Root can't use the sandbox. Containers often run as root and have little shared memory.
      ...(chromiumSandbox ? [] : ['--no-sandbox', '--disable-dev-shm-usage']),
      ...(isHeadless() ? HEADLESS : []),
      `--user-data-dir=${profile}`,
      `--window-size=${width},${height}`,
      ...more,
    ],
    // Language of the browser's own dialogs, such as printing.
    env: withoutShortcutCommands({ ...env, LANGUAGE: 'ko:en' }),
  }
}
