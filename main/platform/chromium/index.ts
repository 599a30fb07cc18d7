import { mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { log } from '../../log'
import { isPackaged, temporary, userData } from '../../paths'
import type {
  CardOptions,
  ChildWindow,
  DesktopPlatform,
  MainWindowOptions,
  MessageBox,
  PopupOptions,
} from '../index'
import { messageHeight, messageHtml } from '../message-html'
import * as system from '../system'
import { lastWord } from './last-word'
import { BrowserSession } from './browser-session'
import { BrowserWindow } from './browser-window'
import { ChromiumMainWindow } from './main-window'

/** A build that is not packaged can be looked into from outside. `CORVANTA_DEBUG_PORT` names another port. */
function debugArgs() {
  const port = process.env.CORVANTA_DEBUG_PORT ?? (isPackaged() ? '' : '9222')
  return port ? [`--remote-debugging-port=${port}`] : []
}

const ended = (page: Page) =>
  new Promise<void>((resolve) => {
    page.once('close', () => resolve())
    page.once('crash', () => resolve())
  })

/** The desktop as the installed Chrome or Chromium offers it. */
export class ChromiumPlatform implements DesktopPlatform {
  private main: ChromiumMainWindow | null = null
  private sessions = new Set<BrowserSession>()
  private cardProfileTaken = false

  openExternal = system.openExternal
  openFile = system.openFile
  blockPowerSave = system.blockPowerSave
  processes = system.processes
  endProcess = system.endProcess
  registerScheme = system.registerScheme

  async openMainWindow(options: MainWindowOptions) {
    await this.main?.close().catch(() => {})
    this.main = await ChromiumMainWindow.open(options, debugArgs(), system.openExternal)
    return this.main
  }

  async openCard({ width, height, title, html }: CardOptions): Promise<ChildWindow> {
    // A lasting profile remembers the printer that was chosen last; only one window at a time can have it.
    const profile = this.cardProfileTaken ? null : join(userData(), 'windows')
    this.cardProfileTaken ||= profile !== null
    const child = await this.openOwn(width, height, profile)
    if (profile) void child.closed.then(() => (this.cardProfileTaken = false))
    await child.page.setContent(html)
    await child.page.evaluate((title) => void (document.title ||= title), title)
    return child
  }

  async openPopup({ width, height, address, intercept }: PopupOptions): Promise<ChildWindow> {
    if (!this.main?.alive) throw new Error('창을 열 수 없습니다.')
    const page = await this.main.openPopup(width, height)
    const { traffic } = this.main.session
    const { frameTree } = await (await page.context().newCDPSession(page)).send('Page.getFrameTree')
    const rule = (target: string, frameId: string) =>
      frameId === frameTree.frame.id && (intercept?.(target) ?? false)
    traffic.documents.add(rule)
    const child = { page, closed: ended(page), close: () => page.close().catch(() => {}) }
    void child.closed.then(() => traffic.documents.delete(rule))
    try {
      await page.goto(address, { waitUntil: 'commit' })
    } catch (error) {
      await child.close()
      throw error
    }
    return child
  }

  /** A window in a browser of its own, which does not depend on the main window and ends with the page. */
  private async openOwn(width: number, height: number, lasting: string | null): Promise<ChildWindow> {
    const profile = lasting ?? mkdtempSync(join(temporary(), `corvanta-window-${process.pid}-`))
    const looked = debugArgs().length ? ['--remote-debugging-port=0'] : []
    const session = await BrowserSession.start(profile, [`--window-size=${width},${height}`, ...looked])
    this.sessions.add(session)
    const page = session.context.pages()[0]
    const closed = ended(page).then(async () => {
      this.sessions.delete(session)
      await session.context.close().catch(() => {})
      if (!lasting) rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
    })
    const window = new BrowserWindow(page, await session.context.newCDPSession(page))
    await window
      .start()
      .then(() => window.center(width, height))
      .catch((error) => log.warn('Window', '창 크기 설정 실패:', error))
    return { page, closed, close: () => page.close().catch(() => {}) }
  }

  async messageBox(box: MessageBox) {
    const cancel = box.cancelId ?? Math.max(0, (box.buttons?.length ?? 1) - 1)
    try {
      const child = await this.openOwn(460, messageHeight(box), null)
      await child.page.setContent(messageHtml(box))
      const chosen = child.page.evaluate(() => (window as any).choice as Promise<number>).catch(() => -1)
      const response = await Promise.race([chosen, child.closed.then(() => -1)])
      await child.close()
      return { response: response < 0 ? cancel : response }
    } catch (error) {
      log.error('Window', `${box.title}: ${box.message}`, error)
      await lastWord(box)
      return { response: cancel }
    }
  }

  async close() {
    await Promise.all([...this.sessions].map((session) => session.context.close().catch(() => {})))
    await this.main?.close().catch(() => {})
  }
}
