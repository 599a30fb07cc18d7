import type { CDPSession, Page } from 'playwright-core'

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** Size, place and state of the system's window around a page. */
export class BrowserWindow {
  private id = 0

  constructor(
    private page: Page,
    private session: CDPSession,
  ) {}

  async start() {
    this.id = (await this.session.send('Browser.getWindowForTarget')).windowId
  }

  async state(): Promise<State> {
    const { bounds } = await this.session.send('Browser.getWindowBounds', { windowId: this.id })
    return bounds.windowState ?? 'normal'
  }

  async set(bounds: { windowState?: State; left?: number; top?: number; width?: number; height?: number }) {
    await this.session.send('Browser.setWindowBounds', { windowId: this.id, bounds })
  }

  /** Where no window manager answers, the window takes the whole screen by itself. */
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

  /** True also for a window that fills the screen without being told so. */
  async isMaximized() {
    if ((await this.state()) === 'maximized') return true
    const { bounds } = await this.session.send('Browser.getWindowBounds', { windowId: this.id })
    const { width, height } = await this.screen()
    return bounds.width! >= width && bounds.height! >= height
  }

  async center(width: number, height: number) {
    const screen = await this.screen()
    const left = Math.max(0, Math.round((screen.width - width) / 2))
    const top = Math.max(0, Math.round((screen.height - height) / 2))
    await this.set({ left, top, width, height })
  }

  private screen() {
    return this.page.evaluate(() => ({ width: screen.availWidth, height: screen.availHeight }))
  }
}
