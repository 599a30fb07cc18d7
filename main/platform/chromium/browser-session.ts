import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium, type BrowserContext, type CDPSession } from 'playwright-core'
import { log } from '../../log'
import { downloads } from '../../paths'
import { browserOptions } from '../browser'
import { PageTraffic } from './page-traffic'

/** Tests and machines without a display run the same browser without a screen. */
export const isHeadless = () => process.env.CORVANTA_HEADLESS === '1'

/** What the print dialog begins with until the user chooses otherwise: no date and address on the firm's papers. */
const PRINT_CHOICES = JSON.stringify({
  version: 2,
  isHeaderFooterEnabled: false,
  isCssBackgroundEnabled: true,
})

/** A browser offers to keep passwords and to translate; a program does not. */
function writePreferences(profile: string) {
  const file = join(profile, 'Default/Preferences')
  let kept: Record<string, any> = {}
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
    profile: { ...kept.profile, password_manager_enabled: false, exit_type: 'Normal', exited_cleanly: true },
    download: { ...kept.download, prompt_for_download: false },
    printing: { print_preview_sticky_settings: { appState: PRINT_CHOICES }, ...kept.printing },
  }
  mkdirSync(join(profile, 'Default'), { recursive: true })
  writeFileSync(file, JSON.stringify(preferences))
}

/** One running browser with a profile of the program's own: the main window and what it opens. */
export class BrowserSession {
  readonly traffic: PageTraffic

  private constructor(
    readonly context: BrowserContext,
    readonly browser: CDPSession,
  ) {
    this.traffic = new PageTraffic(browser)
  }

  static async start(profile: string, args: string[] = []) {
    writePreferences(profile)
    const options = browserOptions()
    // A screen of the page's size, or the page would zoom itself to the browser's standard one.
    const screen = isHeadless() ? ['--screen-info={1920x1080}'] : []
    const context = await chromium.launchPersistentContext(profile, {
      ...options,
      headless: isHeadless(),
      viewport: isHeadless() ? { width: 1920, height: 1080 } : null,
      ignoreDefaultArgs: ['--enable-automation'],
      args: [...options.args, ...screen, '--lang=ko-KR', '--app=about:blank', ...args],
    })
    const browser = await context.browser()!.newBrowserCDPSession()
    // The automation library would keep downloads in a folder of its own and delete them at the end.
    const behavior = { behavior: 'allow' as const, downloadPath: downloads() }
    await browser
      .send('Browser.setDownloadBehavior', behavior)
      .catch((error) => log.warn('Window', '다운로드 폴더:', error))
    return new BrowserSession(context, browser)
  }
}
