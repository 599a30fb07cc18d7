import { browserCommand, type Size } from './browser-arguments'
import { BrowserWindow } from './browser-window'
import { DevtoolsBrowser, type Devtools } from './devtools'
import { PageTraffic } from './page-traffic'

interface Target {
  targetId: string
  type: string
  url: string
  canAccessOpener?: boolean
}

/** A browser with one window of the program, and the popups of that window. */
export class ProgramBrowser {
  private constructor(
    readonly devtools: DevtoolsBrowser,
    readonly window: BrowserWindow,
    private opened: Set<(target: Target) => void>,
  ) {}

  static async start(profile: string, size: Size, more: string[]) {
    const { executablePath, args, env } = browserCommand(profile, size, more)
    return ProgramBrowser.attach(await DevtoolsBrowser.start(executablePath, args, env))
  }

  /** `prepare` runs before the first page exists. If the browser starts without a window, `prepare` opens one. */
  static async attach(devtools: DevtoolsBrowser, prepare?: (browser: Devtools) => Promise<void>) {
    const root = devtools.session()
    const opened = new Set<(target: Target) => void>()
    const first = new Promise<Target>((resolve, reject) => {
      opened.add(resolve)
      void devtools.ended.then(() => reject(new Error('브라우저가 시작되지 않았습니다.')))
    })
    root.on('Target.targetCreated', ({ targetInfo }: { targetInfo: Target }) => {
      if (targetInfo.type === 'page') for (const listener of opened) listener(targetInfo)
    })
    try {
      // The browser handles them in this order, once it has started.
      await Promise.all([root.send('Target.setDiscoverTargets', { discover: true }), prepare?.(root)])
    } catch (error) {
      first.catch(() => {})
      await devtools.close()
      throw error
    }
    const { targetId } = await first
    opened.clear()
    return new ProgramBrowser(devtools, await BrowserWindow.attach(devtools, targetId), opened)
  }

  /** Shows the HTML under a URL, because a window without one gets no icon. */
  async showHtml(html: string) {
    const address = 'https://window.localhost/'
    const { page } = this.window
    const traffic = new PageTraffic(page)
    const answer = { status: 200, headers: { 'Content-Type': 'text/html' }, body: Buffer.from(html) }
    traffic.files = { origin: new URL(address).origin, answer: async () => answer }
    await traffic.start()
    await this.window.waitForStartPage()
    await page.send('Page.navigate', { url: address })
  }

  /** Called for every further window of this browser. */
  onWindowOpened(listener: (target: Target) => void) {
    this.opened.add(listener)
    return () => void this.opened.delete(listener)
  }

  /** Resolves when the window or its browser has closed. */
  whenClosed(targetId: string): Promise<void> {
    const destroyed = new Promise<void>((resolve) => {
      this.devtools.session().on('Target.targetDestroyed', (target: Target) => {
        if (target.targetId === targetId) resolve()
      })
    })
    return Promise.race([destroyed, this.devtools.ended])
  }

  closeWindow = (targetId: string) =>
    this.devtools
      .session()
      .send('Target.closeTarget', { targetId })
      .catch(() => {})
}
