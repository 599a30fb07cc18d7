import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CDPSession, Frame, Page } from 'playwright-core'
import { log } from '../../log'
import { hostFile, userData } from '../../paths'
import { isSystemAddress } from '../../window/window-rule'
import type { MainWindow, MainWindowOptions } from '../index'
import { pageFiles } from '../page-files'
import { BrowserSession } from './browser-session'
import { BrowserWindow } from './browser-window'
import { pieceCollector, sendInPieces } from './pieces'

/** The built page's own address. A fixed one, so that what it stores lasts; no port is open behind it. */
const PAGE_ORIGIN = 'https://corvanta.localhost'

const FAILURES: Record<string, string> = {
  ERR_CONNECTION_REFUSED: '연결이 거부되었습니다.',
  ERR_CONNECTION_TIMED_OUT: '응답 시간이 초과되었습니다.',
  ERR_NAME_NOT_RESOLVED: '주소를 찾을 수 없습니다.',
}

export class ChromiumMainWindow implements MainWindow {
  alive = true
  visible = true
  maximized = false
  private closing = false
  private reloading = false
  private opensPopup = false
  private frameId = ''
  private topContext = 0

  private constructor(
    readonly session: BrowserSession,
    private page: Page,
    private devtools: CDPSession,
    private window: BrowserWindow,
    private origin: string,
    private options: MainWindowOptions,
    private openExternal: (address: string) => Promise<void>,
  ) {}

  static async open(
    options: MainWindowOptions,
    args: string[],
    openExternal: (address: string) => Promise<void>,
  ) {
    const size = `--window-size=${options.width},${options.height}`
    const session = await BrowserSession.start(join(userData(), 'browser'), [...args, size])
    const page = session.context.pages()[0]
    const devtools = await session.context.newCDPSession(page)
    const window = new BrowserWindow(page, devtools)
    const address = 'address' in options.page ? options.page.address : PAGE_ORIGIN + '/'
    const origin = new URL(address).origin
    const opened = new ChromiumMainWindow(session, page, devtools, window, origin, options, openExternal)
    await opened.start(address)
    return opened
  }

  private async start(address: string) {
    const { page, devtools, session, options } = this
    this.watch()
    const { frameTree } = await devtools.send('Page.getFrameTree')
    this.frameId = frameTree.frame.id
    await this.listen()
    if ('folder' in options.page)
      session.traffic.files = {
        origin: PAGE_ORIGIN,
        answer: pageFiles(options.page.folder, options.settings),
      }
    session.traffic.headers = {
      hosts: options.responses.hosts,
      rewrite: (target, headers) => options.responses.rewrite(target, headers, this.origin),
    }
    session.traffic.documents.add((target, frameId) => this.leads(target, frameId))
    const own = JSON.stringify(this.origin)
    const scripts = readFileSync(hostFile('page-side.js'), 'utf8') + options.script
    await Promise.all([
      session.traffic.start(),
      this.window.start().then(() => this.window.maximize()),
      this.allowServerRequests(),
      page.addInitScript({
        content: `if (window.top === window && location.origin === ${own}) {${scripts}}`,
      }),
    ])
    this.maximized = true
    await page.goto(address, { waitUntil: 'commit' }).catch((error: Error) => {
      // Failures of the network have been reported by then.
      if (!/net::ERR|closed/.test(error.message)) this.failed(error.message, address)
    })
    // The empty page of the start is no place to go back to.
    await devtools.send('Page.resetNavigationHistory').catch(() => {})
  }

  private watch() {
    const { page, options } = this
    page.on('domcontentloaded', () => void this.loaded())
    page.on('crash', () => {
      this.alive = false
      options.on.crashed('crashed')
    })
    page.on('close', () => void this.gone())
    page.on('dialog', (dialog) => {
      // Every other dialog is left to the user.
      if (dialog.type() !== 'beforeunload') return
      const answered = this.closing || this.reloading ? dialog.accept() : dialog.dismiss()
      answered.catch(() => {})
      if (!this.closing && !this.reloading) options.on.closeRequest()
    })
    page.on('requestfailed', (request) => {
      if (!request.isNavigationRequest() || !this.isTop(request.frame())) return
      const code = (request.failure()?.errorText ?? '').replace('net::', '')
      if (code !== 'ERR_ABORTED') this.failed(code, request.url())
    })
    this.session.context.on('page', (opened) => void this.judge(opened))
  }

  private isTop = (frame: Frame) => frame === this.page.mainFrame()

  private async gone() {
    this.alive = false
    if (this.closing) return
    this.closing = true
    // After the last window the browser lives on for a moment; one that crashed or was ended does not.
    const version = this.session.browser.send('Browser.getVersion')
    const byUser = await version.then(
      () => true,
      () => false,
    )
    if (byUser) this.options.on.closed()
    else this.options.on.lost()
  }

  private failed(code: string, address: string) {
    this.options.on.loadFailed({ code, description: FAILURES[code] ?? '페이지를 받지 못했습니다.', address })
  }

  private async loaded() {
    if (new URL(this.page.url()).origin !== this.origin) return
    // The browser asks before it closes a window only if the user has touched the page; this counts as a touch.
    const touch = { expression: '0', userGesture: true }
    await this.devtools.send('Runtime.evaluate', touch).catch(() => {})
    this.options.on.loaded(this)
  }

  /** Hears the page's top frame on the page's own address, and nobody else. */
  private async listen() {
    const { devtools } = this
    let collect = pieceCollector()
    devtools.on('Runtime.executionContextCreated', ({ context }) => {
      const { isDefault, frameId } = context.auxData as { isDefault?: boolean; frameId?: string }
      if (!isDefault || frameId !== this.frameId) return
      this.topContext = context.origin === this.origin ? context.id : 0
      collect = pieceCollector()
    })
    devtools.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== 'corvantaSend' || executionContextId !== this.topContext) return
      const text = collect(payload)
      if (text === undefined) return
      if (text.startsWith('{"window":')) void this.hearWindow(JSON.parse(text))
      else this.options.on.text(text, this)
    })
    await devtools.send('Runtime.enable')
    await devtools.send('Runtime.addBinding', { name: 'corvantaSend' })
  }

  private async hearWindow({
    window,
    value,
  }: {
    window: 'away' | 'resized' | 'reload' | 'shortcut'
    value: string
  }) {
    if (window === 'away') return this.leave(value)
    if (window === 'shortcut') return this.options.on.shortcut(value)
    if (window === 'reload') return this.reload({ ignoreCache: value === 'fresh' }).catch(() => {})
    const maximized = await this.window.isMaximized().catch(() => this.maximized)
    if (maximized === this.maximized) return
    this.maximized = maximized
    this.options.on.maximizeChanged(maximized)
  }

  private async leave(address: string) {
    if (!isSystemAddress(address)) return log.warn('Window', '열 수 없는 주소:', address)
    await this.openExternal(address).catch((error) =>
      log.error('Window', `외부 브라우저 열기 실패: ${address}`, error),
    )
  }

  /** The main window stays on its page, whatever sends it elsewhere. */
  private leads(address: string, frameId: string) {
    if (frameId !== this.frameId || new URL(address).origin === this.origin) return false
    void this.leave(address)
    return true
  }

  /** Windows that the page opens by its own rule stay; any other (a link opened "in a new tab") belongs to the system. */
  private async judge(opened: Page) {
    if (this.opensPopup || (await opened.opener().catch(() => null))) return
    const address = opened.url()
    await opened.close().catch(() => {})
    if (isSystemAddress(address) && new URL(address).origin !== this.origin) await this.leave(address)
  }

  /** An empty window of its own beside the main one, with the same cookies. */
  async openPopup(width: number, height: number): Promise<Page> {
    this.opensPopup = true
    try {
      const [left, top] = [Math.max(0, (1920 - width) / 2), Math.max(0, (1080 - height) / 2)]
      const features = `popup,noopener,width=${width},height=${height},left=${left},top=${top}`
      const opened = this.session.context.waitForEvent('page', { timeout: 10_000 })
      await Promise.all([opened, this.page.evaluate((size) => void window.open('', '', size), features)])
      return await opened
    } finally {
      this.opensPopup = false
    }
  }

  /** The page sends some forms straight to the central server, which may stand on this computer or in the office. */
  private async allowServerRequests() {
    for (const name of ['local-network-access', 'local-network', 'loopback-network']) {
      const permission = { permission: { name }, setting: 'granted' as const, origin: this.origin }
      // Browsers know different names for it.
      await this.session.browser.send('Browser.setPermission', permission).catch(() => {})
    }
  }

  tell(text: string) {
    if (!this.alive) return
    const say = (piece: string) => {
      const expression = `window.corvantaHear?.(${JSON.stringify(piece)})`
      this.devtools.send('Runtime.evaluate', { expression, silent: true }).catch(() => {})
    }
    void sendInPieces(text, say)
  }

  async responds(withinMs: number) {
    if (!this.alive) return false
    let late: NodeJS.Timeout | undefined
    const answer = this.devtools.send('Runtime.evaluate', { expression: '1' }).then(
      () => true,
      () => false,
    )
    const silence = new Promise<boolean>((resolve) => (late = setTimeout(resolve, withinMs, false)))
    return Promise.race([answer, silence]).finally(() => clearTimeout(late))
  }

  async isFrozen(withinMs: number) {
    const before = await this.busyTime()
    if (await this.responds(withinMs)) return false
    return this.alive && (await this.busyTime()) - before > withinMs * 0.2
  }

  /** Processor time of all pages, in milliseconds. */
  private async busyTime() {
    const { processInfo } = await this.session.browser.send('SystemInfo.getProcessInfo')
    return processInfo.reduce(
      (sum, { type, cpuTime }) => (type === 'renderer' ? sum + cpuTime * 1000 : sum),
      0,
    )
  }

  async show() {
    this.visible = true
    await (this.maximized ? this.window.maximize() : this.window.set({ windowState: 'normal' }))
  }

  async hide() {
    this.visible = false
    await this.minimize()
  }

  async focus() {
    if ((await this.window.state()) === 'minimized') await this.window.set({ windowState: 'normal' })
    await this.page.bringToFront()
  }

  minimize = () => this.window.set({ windowState: 'minimized' })

  async toggleMaximized() {
    await (this.maximized ? this.window.restore() : this.window.maximize())
  }

  async reload({ ignoreCache = false } = {}) {
    this.reloading = true
    try {
      const done = this.page.waitForEvent('domcontentloaded', { timeout: 30_000 })
      await Promise.all([done, this.devtools.send('Page.reload', { ignoreCache })])
    } finally {
      this.reloading = false
    }
  }

  async toggleDevTools() {
    const { targetInfos } = await this.session.browser.send('Target.getTargets', { filter: [{}] })
    const open = targetInfos.filter(({ url }) => url.startsWith('devtools://'))
    for (const { targetId } of open) await this.session.browser.send('Target.closeTarget', { targetId })
    if (open.length) return false
    const { targetInfo } = await this.devtools.send('Target.getTargetInfo')
    await this.session.browser.send('Target.openDevTools' as any, { targetId: targetInfo.targetId } as any)
    return true
  }

  async close() {
    this.closing = true
    this.alive = false
    await this.session.context.close()
  }
}
