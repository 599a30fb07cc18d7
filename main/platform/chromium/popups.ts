import type { PopupOptions } from '../index'
import type { PageTraffic } from './page-traffic'
import type { ProgramBrowser } from './program-browser'

/** Further windows of the main window's browser. They share its cookies and have no access to the host. */
export class Popups {
  private opening = 0

  constructor(
    private browser: ProgramBrowser,
    private traffic: PageTraffic,
    private openInSystem: (address: string) => void,
  ) {
    browser.onWindowOpened((target) => {
      // The page opens some windows itself; `window-rule.ts` says which.
      if (!this.opening && !target.canAccessOpener) void this.redirect(target.targetId)
    })
  }

  /** A link opened "in a new window": its window is closed, and its address opens in the system's browser. */
  private async redirect(targetId: string) {
    const rule = (address: string, frameId: string) => {
      if (frameId !== targetId) return false
      this.openInSystem(address)
      return true
    }
    this.traffic.documentFilters.add(rule)
    await new Promise((resolve) => setTimeout(resolve, 300))
    this.traffic.documentFilters.delete(rule)
    await this.browser.closeWindow(targetId)
  }

  async open({ width, height, address, intercept }: PopupOptions) {
    this.opening++
    let stopListening = () => {}
    try {
      const [left, top] = [Math.max(0, (1920 - width) / 2), Math.max(0, (1080 - height) / 2)]
      const features = `popup,noopener,width=${width},height=${height},left=${left},top=${top}`
      const opened = new Promise<string>((resolve, reject) => {
        stopListening = this.browser.onWindowOpened(({ targetId }) => resolve(targetId))
        setTimeout(reject, 10_000, new Error('창이 열리지 않았습니다.')).unref()
      })
      await this.browser.window.evaluate(`void window.open('', '', ${JSON.stringify(features)})`)
      const targetId = await opened
      const closed = this.browser.whenClosed(targetId)
      const rule = (target: string, frameId: string) => frameId === targetId && (intercept?.(target) ?? false)
      this.traffic.documentFilters.add(rule)
      void closed.then(() => this.traffic.documentFilters.delete(rule))
      const popup = await this.browser.devtools.attach(targetId)
      const { errorText } = await popup.send('Page.navigate', { url: address })
      const close = () => this.browser.closeWindow(targetId)
      if (errorText) {
        await close()
        throw new Error(errorText)
      }
      return { closed, close }
    } finally {
      stopListening()
      this.opening--
    }
  }
}
