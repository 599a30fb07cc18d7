/*
 * Shows the program's page in a browser window and carries messages between the two. `open` first
 * tries a window without a title bar and falls back to a plain one. `openIn` prepares the page's
 * traffic, then `start` adds the listeners, loads the page if needed and catches up on a load that
 * was already over. Messages from the page come in chunks through a binding, and `send` answers by
 * evaluating calls in the page. Once `closing` is set, the end of the window or browser is
 * expected and no longer reported.
 */
import { readFileSync } from 'node:fs'
import { log } from '../../log'
import { hostFile } from '../../paths'
import { isSystemAddress } from '../../window/window-rule'
import type { MainWindow, MainWindowOptions } from '../index'
import { NoBrowserError } from '../browser'
import { pageFiles } from '../page-files'
import type { BrowserWindow } from './browser-window'
import type { Devtools } from './devtools'
import { canBeFrameless, disableFramelessForADay, openFrameless } from './frameless'
import { openMainBrowser } from './main-browser'
import type { WindowMessage } from './page-side'
import { PageTraffic } from './page-traffic'
import { createChunkCollector, sendInChunks } from './chunks'
import { Popups } from './popups'
import { ProgramBrowser } from './program-browser'

/** Origin of the built page. It must not change, or the page loses its stored data. No port is open for it. */
const PAGE_ORIGIN = 'https://corvanta.localhost'

/**
 * The keys are the browser's error codes without their `net::` prefix. Other codes get a general
 * text.
 */
const FAILURES: Record<string, string> = {
  ERR_CONNECTION_REFUSED: '연결이 거부되었습니다.',
  ERR_CONNECTION_TIMED_OUT: '응답 시간이 초과되었습니다.',
  ERR_NAME_NOT_RESOLVED: '주소를 찾을 수 없습니다.',
}

export class ChromiumMainWindow implements MainWindow {
  alive = true
  /**
   * Follows `show` and `hide` only. Minimising the window in another way does not change it.
   */
  visible = true
  /**
   * The last known state, compared in `handleWindowMessage` so that only changes are reported. It
   * starts as true because `start` maximises the window.
   */
  maximized = true
  private hasStarted = false
  /**
   * Set by `handleEnd` or `close` and never reset.
   */
  private closing = false
  private reloading = false
  private hasLoaded = false
  /**
   * Id of the top frame's script context, or 0 while that frame shows another origin. Loads and
   * messages count only for this context.
   */
  private topContext = 0
  readonly popups: Popups
  private window: BrowserWindow
  private page: Devtools
  private root: Devtools

  private constructor(
    private browser: ProgramBrowser,
    private traffic: PageTraffic,
    private address: string,
    private options: MainWindowOptions,
    private openExternal: (address: string) => Promise<void>,
  ) {
    this.window = browser.window
    this.page = browser.window.page
    this.root = browser.devtools.session()
    // A popup address of the page's own origin is not passed on: no server answers there for the
    // built page.
    this.popups = new Popups(browser, traffic, (target) => {
      if (new URL(target).origin !== this.origin) void this.openInSystem(target)
    })
  }

  /** Opens the window without the system's title bar if the browser supports that. */
  static async open(options: MainWindowOptions, openExternal: (address: string) => Promise<void>) {
    const open = (frameless: boolean) => this.openIn(options, openExternal, frameless)
    // A page given by its address gets a plain window at once, and so does any page within a day
    // of a failure.
    if ('address' in options.page || !canBeFrameless()) return open(false)
    try {
      return await open(true)
    } catch (error) {
      // A plain window needs a browser too, so a second attempt would not help.
      if (error instanceof NoBrowserError) throw error
      log.warn('Window', '제목 표시줄 없는 창을 열 수 없어 일반 창을 엽니다:', error)
      disableFramelessForADay()
      return open(false)
    }
  }

  private static async openIn(
    options: MainWindowOptions,
    openExternal: (address: string) => Promise<void>,
    frameless: boolean,
  ) {
    const { page, responses, settings } = options
    const address = 'address' in page ? page.address : PAGE_ORIGIN + '/'
    const { origin } = new URL(address)
    const scripts = readFileSync(hostFile('page-side.js'), 'utf8') + options.script
    // The browser runs an installed script in embedded frames and other documents too, so the
    // script itself checks where it is. `JSON.stringify` turns the origin into a quoted literal.
    const script = `if (window.top === window && location.origin === ${JSON.stringify(origin)}) {${scripts}}`

    // Assigned in the callback below, so the constructor call relies on `attach` having run it.
    let traffic!: PageTraffic
    const browser = await ProgramBrowser.attach(await openMainBrowser(frameless), async (root) => {
      traffic = new PageTraffic(root)
      if ('folder' in page) traffic.files = { origin, answer: pageFiles(page.folder, settings, script) }
      traffic.headers = {
        hosts: responses.hosts,
        rewrite: (target, headers) => responses.rewrite(target, headers, origin),
      }
      // The files and headers are set before `traffic.start` is called, so it finds them in place.
      // For a plain window the second entry is just `false` and there is nothing to wait for.
      await Promise.all([traffic.start(), frameless && openFrameless(root, address)])
    })
    const opened = new ChromiumMainWindow(browser, traffic, address, options, openExternal)
    await opened.start(frameless ? null : script).catch((error) => {
      // If the user closed the window while it was opening, `closed` reports it.
      if (!opened.closing) throw error
    })
    opened.hasStarted = true
    return opened
  }

  private get origin() {
    return new URL(this.address).origin
  }

  /** `script` is null if the window already shows the program's page. */
  private async start(script: string | null) {
    const { page, options } = this
    // The listeners must be there before the events are enabled, because an event without a
    // listener is dropped.
    this.watch()
    // If the top frame is about to leave the page's origin, the address opens in the system's
    // browser instead. Frames inside the page are left alone.
    this.traffic.documentFilters.add((target, frameId) => {
      // The top frame's id is the window's id.
      if (frameId !== this.window.targetId || new URL(target).origin === this.origin) return false
      void this.openInSystem(target)
      return true
    })
    if (script !== null && 'address' in options.page) {
      // The development server's page does not contain the script, so it must be installed before loading.
      await page.send('Page.enable')
      await page.send('Page.addScriptToEvaluateOnNewDocument', { source: script })
    }
    // Navigating at once spares the browser the work for its initial, empty page.
    const navigation = script !== null && page.send('Page.navigate', { url: this.address })
    void this.window.maximize().catch((error) => log.warn('Window', '창 크기 설정 실패:', error))
    void this.allowServerRequests()
    // With this setting the browser never overwrites a file.
    this.root
      .send('Browser.setDownloadBehavior', { behavior: 'default' })
      .catch((error) => log.warn('Window', '다운로드 폴더:', error))
    // `Runtime.enable` also reports contexts that exist already. This sets `topContext` for a page
    // that was loaded earlier.
    await Promise.all([
      page.send('Page.enable'),
      page.send('Runtime.enable'),
      page.send('Runtime.addBinding', { name: 'corvantaSend' }),
    ])
    // `navigation` is `false` if the window already shows the page, and then there is no error to
    // read.
    const { errorText } = (await navigation) || {}
    if (errorText) this.reportLoadFailure(this.address, errorText)
    // The page may have loaded before the listeners were added.
    const own = JSON.stringify(this.origin)
    const isLoaded = await this.window.evaluate(
      `location.origin === ${own} && document.readyState !== 'loading'`,
    )
    // `handleLoad` sets the flag before its first `await`, so a load that an event has already
    // announced is not reported twice.
    if (isLoaded && !this.hasLoaded) void this.handleLoad()
    // The user must not go back to the initial, empty page.
    if (navigation) await page.send('Page.resetNavigationHistory').catch(() => {})
  }

  private watch() {
    const { page, options } = this
    this.receiveMessages()
    page.on('Page.domContentEventFired', () => void this.handleLoad())
    page.on('Page.frameNavigated', ({ frame }) => {
      // `start` reports failures of the first load.
      if (!frame.parentId && frame.unreachableUrl && this.hasLoaded)
        this.reportLoadFailure(frame.unreachableUrl)
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      // The user answers all other dialogs.
      if (type !== 'beforeunload') return
      // The program itself asked for a close or a reload, so the page can't stop it. In any other
      // case the page stays open and the host hears of the user's wish to close.
      const accept = this.closing || this.reloading
      page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
      if (!accept) options.on.closeRequest()
    })
    this.root.on('Target.targetCrashed', ({ targetId }) => {
      if (targetId !== this.window.targetId || this.closing) return
      // `closing` stays unset, so the later end of the window or the browser is still reported.
      this.alive = false
      options.on.crashed('crashed')
    })
    this.root.on('Target.targetDestroyed', ({ targetId }) => {
      if (targetId === this.window.targetId) this.handleEnd(options.on.closed)
    })
    // If the browser ends during the start, `start` rejects.
    void this.browser.devtools.ended.then(() => this.hasStarted && this.handleEnd(options.on.lost))
  }

  /**
   * One end can cause several events: a destroyed window makes this method close the browser,
   * whose end calls it again. The first call sets `closing` and reports, and later ones stop
   * before `report`.
   */
  private handleEnd(report: () => void) {
    this.alive = false
    if (this.closing) return
    this.closing = true
    void this.browser.devtools.close()
    report()
  }

  private reportLoadFailure(address: string, errorText = '') {
    // "net::ERR_NAME_NOT_RESOLVED" becomes "ERR_NAME_NOT_RESOLVED", which has a text of its own.
    // Failures after the first load come without a text and count as "ERR_FAILED".
    const code = errorText.replace('net::', '') || 'ERR_FAILED'
    this.options.on.loadFailed({ code, description: FAILURES[code] ?? '페이지를 받지 못했습니다.', address })
  }

  private async handleLoad() {
    // Without a context of the page's origin, the event belongs to the initial page or to another
    // site.
    if (!this.topContext) return
    this.hasLoaded = true
    // `beforeunload` works only after the user has interacted with the page. This call counts as an interaction.
    await this.window.evaluate('0').catch(() => {})
    this.options.on.loaded(this)
  }

  /** Accepts messages only from the top frame, and only while it shows the program's page. */
  private receiveMessages() {
    let collect = createChunkCollector()
    this.page.on('Runtime.executionContextCreated', ({ context }) => {
      const { isDefault, frameId } = context.auxData
      if (!isDefault || frameId !== this.window.targetId) return
      this.topContext = context.origin === this.origin ? context.id : 0
      // A reload can cut a text short. A new collector drops its parts, which could otherwise be
      // joined with a text of the new document that has the same number.
      collect = createChunkCollector()
    })
    this.page.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== 'corvantaSend' || executionContextId !== this.topContext) return
      const text = collect(payload)
      if (text === undefined) return
      // Messages about the window are recognised by the beginning of their JSON, so `window` must
      // be the first property. Other texts go to the host unparsed.
      if (text.startsWith('{"window":')) void this.handleWindowMessage(JSON.parse(text))
      else this.options.on.message(text, this)
    })
  }

  private async handleWindowMessage({ window, value }: WindowMessage) {
    if (window === 'external') return this.openInSystem(value)
    if (window === 'shortcut') return this.options.on.shortcut(value)
    if (window === 'reload') return this.reload({ ignoreCache: value === 'fresh' }).catch(() => {})
    if (window === 'inBrowser') return this.restoreAppWindow()
    // All remaining messages lead to a fresh look at the window. If its state can't be read, the
    // old value is used and nothing is reported.
    const maximized = await this.window.isMaximized().catch(() => this.maximized)
    // A minimised window keeps its maximised state.
    if (maximized === this.maximized || (await this.window.state().catch(() => '')) === 'minimized') return
    this.maximized = maximized
    this.options.on.maximizeChanged(maximized)
  }

  private async restoreAppWindow() {
    try {
      // `openFrameless` installed the web app under this same address, so the two ids must stay
      // equal.
      await this.page.send('PWA.openCurrentPageInApp', { manifestId: this.address })
      await this.show()
    } catch (error) {
      log.warn('Window', '창을 되돌리지 못했습니다:', error)
    }
  }

  /**
   * Only addresses that `isSystemAddress` accepts reach the system. A failed opening is logged,
   * which lets callers leave the promise unawaited.
   */
  private async openInSystem(address: string) {
    if (!isSystemAddress(address)) return log.warn('Window', '열 수 없는 주소:', address)
    await this.openExternal(address).catch((error) =>
      log.error('Window', `외부 브라우저 열기 실패: ${address}`, error),
    )
  }

  /** The page posts some forms directly to the central server, which may be on this computer or in the local network. */
  private async allowServerRequests() {
    const grant = (name: string) => {
      const permission = { permission: { name }, setting: 'granted', origin: this.origin }
      // The name depends on the browser's version.
      return this.root.send('Browser.setPermission', permission).catch(() => {})
    }
    await Promise.all(['local-network-access', 'local-network', 'loopback-network'].map(grant))
  }

  send(text: string) {
    if (!this.alive) return
    const sendChunk = (chunk: string) => {
      // `JSON.stringify` makes the chunk a literal, so quotes and line breaks in it survive. While
      // the page has no `corvantaReceive`, the chunk is dropped.
      const expression = `window.corvantaReceive?.(${JSON.stringify(chunk)})`
      this.page.send('Runtime.evaluate', { expression, silent: true }).catch(() => {})
    }
    void sendInChunks(text, sendChunk)
  }

  /**
   * The page can answer only when its main thread is free. A failed call gives false at once, and
   * silence gives false after `withinMs`.
   */
  async responds(withinMs: number) {
    if (!this.alive) return false
    let late: NodeJS.Timeout | undefined
    const answer = this.page.send('Runtime.evaluate', { expression: '1' }).then(
      () => true,
      () => false,
    )
    const silence = new Promise<boolean>((resolve) => (late = setTimeout(resolve, withinMs, false)))
    return Promise.race([answer, silence]).finally(() => clearTimeout(late))
  }

  /**
   * Frozen means silent and busy. With 5000 for `withinMs`, the pages must use more than 1000 ms
   * of processor time during the second wait. A page that is silent but idle, for example behind
   * an open dialog, does not count.
   */
  async isFrozen(withinMs: number) {
    if (await this.responds(1000)) return false
    const before = await this.busyTime()
    if (await this.responds(withinMs)) return false
    return this.alive && (await this.busyTime()) - before > withinMs * 0.2
  }

  /** Processor time of all pages, in milliseconds. */
  private async busyTime(): Promise<number> {
    const { processInfo } = await this.root.send('SystemInfo.getProcessInfo')
    const pages = processInfo.filter(({ type }: { type: string }) => type === 'renderer')
    // The browser reports `cpuTime` in seconds, so 1.5 adds 1500.
    return pages.reduce((sum: number, { cpuTime }: { cpuTime: number }) => sum + cpuTime * 1000, 0)
  }

  async show() {
    this.visible = true
    // A minimised window must be restored before it can be maximised. That resets `maximized`, so it is read first.
    const { maximized } = this
    await this.window.set({ windowState: 'normal' })
    if (maximized) await this.window.maximize()
  }

  async hide() {
    // A hidden window is only minimised: its page keeps running.
    this.visible = false
    await this.minimize()
  }

  async focus() {
    // `show` also brings back the maximised state and marks the window as visible.
    if ((await this.window.state()) === 'minimized') await this.show()
    await this.page.send('Page.bringToFront')
  }

  minimize = () => this.window.set({ windowState: 'minimized' })

  async toggleMaximized() {
    // The field is not changed here. That happens in `handleWindowMessage`, when a message from
    // the page leads it to read the new state.
    await (this.maximized ? this.window.restore() : this.window.maximize())
  }

  async reload({ ignoreCache = false } = {}) {
    this.reloading = true
    try {
      await this.page.send('Page.reload', { ignoreCache })
    } finally {
      // The page's `beforeunload` dialog may open after the call has returned, so the flag stays
      // set for another second. It is reset after a failed call too.
      setTimeout(() => (this.reloading = false), 1000)
    }
  }

  async clearBrowsingData() {
    // Cookies are cleared for the whole browser. Other stored data of the page, such as its local
    // storage, stays.
    await Promise.all([this.root.send('Storage.clearCookies'), this.page.send('Network.clearBrowserCache')])
  }

  async toggleDevTools() {
    // The empty filter entry matches targets of every type.
    const { targetInfos } = await this.root.send('Target.getTargets', { filter: [{}] })
    const open = targetInfos.filter(({ url }: { url: string }) => url.startsWith('devtools://'))
    for (const { targetId } of open) await this.browser.closeWindow(targetId)
    // The result tells whether the tools are open now: false after closing them, true after
    // opening them.
    if (open.length) return false
    await this.root.send('Target.openDevTools', { targetId: this.window.targetId })
    return true
  }

  async close() {
    // Both flags are set before the wait, so that the events of the browser's end report nothing
    // and a `beforeunload` dialog is accepted without the user.
    this.closing = true
    this.alive = false
    await this.browser.devtools.close()
  }
}
