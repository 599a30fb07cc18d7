import type { Devtools, DevtoolsBrowser } from './devtools'

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** The system window of a page: its size, position and state. */
export class BrowserWindow {
  private constructor(
    readonly targetId: string,
    readonly page: Devtools,
    private browser: Devtools,
  ) {}

  static async attach(browser: DevtoolsBrowser, targetId: string): Promise<BrowserWindow> {
    return new BrowserWindow(targetId, await browser.attach(targetId), browser.session())
  }

  /** Runs an expression in the page and awaits its promise. */
  async evaluate<Value>(expression: string): Promise<Value> {
    const options = { expression, awaitPromise: true, returnByValue: true, userGesture: true }
    const { result, exceptionDetails } = await this.page.send('Runtime.evaluate', options)
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  /** Waits for the window's initial page. Loading later, it would replace a page opened before. */
  async waitForStartPage() {
    for (let tries = 0; tries < 200; tries++) {
      const isLoaded = "location.protocol === 'data:' && document.readyState === 'complete'"
      if (await this.evaluate(isLoaded).catch(() => false)) return
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
  }

  /** Not cached: the user can move a page into another window. */
  private bounds() {
    return this.browser.send('Browser.getWindowForTarget', { targetId: this.targetId })
  }

  async state(): Promise<State> {
    return (await this.bounds()).bounds.windowState ?? 'normal'
  }

  async set(bounds: { windowState?: State; left?: number; top?: number; width?: number; height?: number }) {
    const { windowId } = await this.bounds()
    await this.browser.send('Browser.setWindowBounds', { windowId, bounds })
  }

  /** Without a window manager, sets the size of the screen instead. */
  async maximize() {
    await this.set({ windowState: 'maximized' })
    for (let tries = 0; tries < 10; tries++) {
      if ((await this.state()) === 'maximized') return
      await new Promise((resolve) => setTimeout(resolve, 30))
    }
    await this.set({ left: 0, top: 0, ...(await this.screen()) })
  }

  async restore() {
    if ((await this.state()) !== 'normal') return this.set({ windowState: 'normal' })
    const { width, height } = await this.screen()
    await this.set({ left: Math.round(width / 6), top: Math.round(height / 8), width: 1200, height: 800 })
  }

  /** True also for a window that was resized to fill the screen. */
  async isMaximized() {
    const { bounds } = await this.bounds()
    if (bounds.windowState === 'maximized') return true
    const { width, height } = await this.screen()
    return bounds.width >= width && bounds.height >= height
  }

  async center(width: number, height: number) {
    const screen = await this.screen()
    const left = Math.max(0, Math.round((screen.width - width) / 2))
    const top = Math.max(0, Math.round((screen.height - height) / 2))
    await this.set({ left, top, width, height })
  }

  private screen(): Promise<{ width: number; height: number }> {
    return this.evaluate('({ width: screen.availWidth, height: screen.availHeight })')
  }
}
