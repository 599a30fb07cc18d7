import { spawn, type ChildProcess } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { chromium, type Browser, type Page } from 'playwright-core'
import { hostFile } from '../main/paths'
import { signIn } from '../app/testing/sign-in'
import type { NextResponse } from '../server/engine'
import { createClient } from '../server/testing/ask'
// @ts-expect-error plain JavaScript
import { build } from '../scripts/build.mjs'

/** The program is built once for each test file. */
let built: Promise<void> | undefined

export interface ProgramOptions {
  /** Demo records of the mock server. */
  records?: 'few' | 'year' | 'large'
  /** Content of the settings file. */
  settings?: Record<string, unknown>
  /** User data folder of an earlier start. `close` does not delete it. */
  userData?: string
  /** Command line arguments. */
  args?: string[]
  env?: Record<string, string>
  /** Opens a window on $DISPLAY instead of running headless. */
  visible?: boolean
}

/** Waits until `find` returns a truthy value. `what` is for the error message. */
export async function eventually<T>(
  find: () => T | Promise<T>,
  what: string,
  within = 45_000,
): Promise<NonNullable<T>> {
  const deadline = Date.now() + within
  for (;;) {
    const found = await find()
    if (found) return found
    if (Date.now() > deadline) throw new Error(`Timeout while waiting for ${what}`)
    await pause(50)
  }
}

/** A running program with its own folders and mock server. */
export class Program {
  readonly downloads: string
  private browser?: Browser
  private written = ''
  /** Resolves with the exit code. */
  readonly ended: Promise<number | null>

  private constructor(
    readonly process: ChildProcess,
    readonly userData: string,
    private keep: boolean,
  ) {
    this.downloads = join(userData, 'downloads')
    for (const stream of [process.stdout!, process.stderr!])
      stream.on('data', (data) => (this.written += data))
    this.ended = new Promise((resolve) => process.on('exit', resolve))
  }

  /** Starts the built program and waits for its page. `await using` or `close()` ends it. */
  static async start(options: ProgramOptions = {}): Promise<Program> {
    const program = await Program.launch(options)
    try {
      await program.findPage()
    } catch (error) {
      program.process.kill('SIGKILL')
      throw new Error(`${(error as Error).message}\n${program.output}`)
    }
    return program
  }

  /** Starts the program without waiting for its page, for tests in which no main window opens. */
  static async launch({ records = 'few', settings, userData, args = [], env, visible }: ProgramOptions = {}) {
    await (built ??= build(['page', 'host', 'server']))
    const folder = userData ?? mkdtempSync(join(tmpdir(), 'corvanta-test-'))
    mkdirSync(join(folder, 'downloads'), { recursive: true })
    if (settings) writeFileSync(join(folder, 'settings.json'), JSON.stringify(settings))
    const child = spawn(process.execPath, [hostFile('start.js'), ...args], {
      cwd: folder,
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      env: {
        ...process.env,
        NODE_ENV: 'production',
        CORVANTA_USER_DATA: folder,
        CORVANTA_DOWNLOADS: join(folder, 'downloads'),
        CORVANTA_DEBUG_PORT: '0',
        CORVANTA_RECORDS: records,
        ...(visible ? {} : { CORVANTA_HEADLESS: '1' }),
        ...env,
      },
    })
    return new Program(child, folder, userData !== undefined)
  }

  private pageFound?: Page

  /** The main window's page. */
  get page(): Page {
    if (!this.pageFound) throw new Error('The program has no page yet')
    return this.pageFound
  }

  /** Console output of the host. */
  get output() {
    return this.written
  }

  private answering?: Promise<string>

  /** Origin of the mock server. Resolves when the server responds, which may be later than the page loads. */
  get server(): Promise<string> {
    return (this.answering ??= this.findServer())
  }

  private async findServer(): Promise<string> {
    const origin = await this.page.evaluate(() => window.corvantaSettings!.serverOrigin)
    await eventually(() => fetch(`${origin}/api/auth`).catch(() => null), 'the server', 180_000)
    return origin
  }

  /** Makes the mock server's next response to a path lost, late, refused or changed. */
  async next(on: string, answer: NextResponse) {
    await this.ask('POST /next', { on, ...answer })
  }

  /** Finds the main window's page. Call it again after the program has opened a new main window. */
  async findPage(): Promise<Page> {
    const found = await eventually(async () => {
      if (this.process.exitCode !== null) throw new Error('The program has ended')
      if (!this.browser?.isConnected()) this.browser = await connect(join(this.userData, 'browser'))
      const page = pagesOf(this.browser).find(isProgramPage)
      // A page that is about to be replaced may be frozen.
      const ready = page?.evaluate(() => !!window.DesktopBridge).catch(() => false)
      return (await Promise.race([ready, pause(2000, false)])) ? page : null
    }, 'the main page')
    await found.waitForLoadState('load')
    return (this.pageFound = found)
  }

  /** Popups and other windows of the main browser. */
  get children(): Page[] {
    return pagesOf(this.browser).filter((page) => !isProgramPage(page))
  }

  /** Presses a button of the host's message box and returns the text of the box. */
  async answerBox(button: string, within?: number): Promise<string> {
    const box = await this.messageBox(within)
    const text = await box.innerText('main')
    const wanted = box.getByRole('button', { name: button, exact: true })
    // The browser closes with the box, so an ordinary click would fail before it returns.
    await wanted.evaluate((element: HTMLElement) => void setTimeout(() => element.click(), 50))
    return text
  }

  private boxes: (Browser | undefined)[] = []

  /** A message box has its own browser. Connecting before its page has loaded would give an incomplete page. */
  private async messageBox(within?: number): Promise<Page> {
    const find = async () => {
      const profiles = readdirSync(tmpdir()).filter((name) =>
        name.startsWith(`corvanta-window-${this.process.pid}-`),
      )
      for (const profile of profiles.map((name) => join(tmpdir(), name))) {
        const port = debuggingPort(profile)
        const list = port && (await fetch(`http://127.0.0.1:${port}/json/list`).catch(() => null))
        if (!list || !(await list.json()).some(isBox)) continue
        const browser = await connect(profile)
        this.boxes.push(browser)
        const box = pagesOf(browser).find((page) => isBox({ url: page.url() }))
        if (box) return box
      }
      return null
    }
    return eventually(find, 'a message box', within)
  }

  /** Signs in on the login page. */
  signIn(id?: string, password?: string) {
    return signIn(this.page, id, password)
  }

  private asking?: ReturnType<typeof createClient>

  /** Sends a request to the mock server, as another user would. Throws if the server refuses it. */
  ask = async (on: string, fields?: Record<string, unknown> | FormData, as = 'admin'): Promise<any> => {
    this.asking ??= createClient(await this.server)
    const { status, body } = await this.asking.ask(on, fields, as)
    if (status >= 400) throw new Error(`${on}: ${status} ${JSON.stringify(body)}`)
    return body
  }

  /** Opens a page by its route, such as "/manage/client". */
  async open(path: string) {
    await this.page.evaluate((hash) => void (location.hash = hash), path)
    await this.page.waitForLoadState('networkidle')
    if (await this.page.locator('.UnknownPage').count()) throw new Error(`app/routes.ts has no route ${path}`)
  }

  /** Ends the program with SIGTERM and removes its folders. */
  async close() {
    for (const browser of [this.browser, ...this.boxes]) await browser?.close().catch(() => {})
    if (this.process.exitCode === null && this.process.signalCode === null) {
      this.process.kill('SIGTERM')
      const late = setTimeout(() => this.process.kill('SIGKILL'), 15_000)
      await this.ended
      clearTimeout(late)
    }
    // A browser may still write files after it has ended.
    if (!this.keep) await rm(this.userData, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }

  [Symbol.asyncDispose] = () => this.close()
}

const isProgramPage = (page: Page) => page.url().startsWith('https://corvanta.localhost')

const pagesOf = (browser?: Browser) => browser?.contexts().flatMap((context) => context.pages()) ?? []

const isBox = ({ url }: { url: string }) => url.startsWith('https://window.localhost')

/** Running browsers write their port into their profile. */
function debuggingPort(profile: string) {
  const file = join(profile, 'DevToolsActivePort')
  return existsSync(file) ? readFileSync(file, 'utf8').split('\n')[0] : ''
}

async function connect(profile: string): Promise<Browser | undefined> {
  const port = debuggingPort(profile)
  if (!port) return undefined
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined)
  // Without a listener this connection would answer the page's dialogs instead of the program.
  const leaveDialogs = (page: Page) => void page.on('dialog', () => {})
  for (const context of browser?.contexts() ?? []) {
    context.pages().forEach(leaveDialogs)
    context.on('page', leaveDialogs)
  }
  return browser
}
