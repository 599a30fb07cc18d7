import { mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { log } from '../../log'
import { isPackaged, temporary } from '../../paths'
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

/** The desktop as the installed Chrome or Chromium offers it. */
export class ChromiumPlatform implements DesktopPlatform {
  private main: ChromiumMainWindow | null = null
  private sessions = new Set<BrowserSession>()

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
    const child = await this.openChild(title, width, height)
    await child.page.setContent(html)
    return child
  }

  async openPopup({ width, height, title, address, intercept }: PopupOptions): Promise<ChildWindow> {
    const child = await this.openChild(title, width, height)
    const traffic = this.main?.session.traffic
    if (intercept && traffic) {
      const devtools = await child.page.context().newCDPSession(child.page)
      const { frameTree } = await devtools.send('Page.getFrameTree')
      const rule = (target: string, frameId: string) => frameId === frameTree.frame.id && intercept(target)
      traffic.documents.add(rule)
      void child.closed.then(() => traffic.documents.delete(rule))
    }
    await child.page.goto(address, { waitUntil: 'commit' })
    return child
  }

  /** In the main window's browser where that lives, else in one of its own that ends with the window. */
  private async openChild(title: string, width: number, height: number): Promise<ChildWindow> {
    let page: Page
    let end = async () => {}
    const running = this.main?.alive ? this.main.session : null
    const shared = await running
      ?.openAppWindow(title)
      .catch((error) => log.warn('Window', '창 열기 실패:', error))
    if (shared) page = shared
    else {
      const profile = mkdtempSync(join(temporary(), `corvanta-window-${process.pid}-`))
      const session = await BrowserSession.start(
        profile,
        title,
        debugArgs().length ? ['--remote-debugging-port=0'] : [],
      )
      this.sessions.add(session)
      page = session.context.pages()[0]
      end = async () => {
        this.sessions.delete(session)
        await session.context.close().catch(() => {})
        rmSync(profile, { recursive: true, force: true })
      }
    }
    const closed = new Promise<void>((resolve) => {
      page.once('close', () => resolve())
      page.once('crash', () => resolve())
    }).then(end)
    try {
      const window = new BrowserWindow(page, await page.context().newCDPSession(page))
      await window.start()
      await window.center(width, height)
    } catch (error) {
      log.warn('Window', '창 크기 설정 실패:', error)
    }
    return { page, closed, close: () => page.close().catch(() => {}) }
  }

  async messageBox(box: MessageBox) {
    const cancel = box.cancelId ?? Math.max(0, (box.buttons?.length ?? 1) - 1)
    try {
      const child = await this.openChild(box.title, 460, messageHeight(box))
      await child.page.setContent(messageHtml(box))
      // Exposing a function would wait for every page of the browser, also for a frozen one.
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
