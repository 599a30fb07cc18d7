import type { Browser, Page } from 'playwright-core'
import { browserOptions } from '../platform/browser'
import { loadBundledFont } from './fonts'
import { atQuit } from '../quit/clean-up'

/** The browser ends after this time without work. */
const IDLE_TIME = 10 * 60_000
const JOB_TIMEOUT = 180_000

let browser: Promise<Browser> | null = null
let spare: Promise<Page> | null = null
let jobs = 0
let idleTimer: NodeJS.Timeout | undefined

function startBrowser(): Promise<Browser> {
  // Loaded with the first document, to keep the program's start fast.
  const starting = import('playwright-core').then(({ chromium }) => chromium.launch(browserOptions()))
  const forget = () => {
    if (browser === starting) browser = spare = null
  }
  starting.then((started) => started.on('disconnected', forget), forget)
  return starting
}

async function openWindow(): Promise<Page> {
  browser ??= startBrowser()
  const page = await (await browser).newPage({ locale: 'ko-KR' })
  // The first text in a new window is slow, so it is written before the window is needed.
  await page.setContent('<p>가')
  // Not awaited: external pages don't need the font.
  loadBundledFont(page).catch(() => {})
  return page
}

async function takeWindow(): Promise<Page> {
  const taken = spare
  spare = null
  const ready = await taken?.catch(() => null)
  return ready && !ready.isClosed() ? ready : openWindow()
}

/** Runs the work in a new hidden window without access to the host, and closes it afterwards. */
export async function inHiddenWindow<T>(work: (page: Page) => Promise<T>): Promise<T> {
  clearTimeout(idleTimer)
  jobs++
  let page: Page | undefined
  let late: NodeJS.Timeout | undefined
  try {
    const window = (page = await takeWindow())
    const deadline = new Promise<never>((_, reject) => {
      late = setTimeout(() => reject(new Error('문서를 처리하는 시간이 초과되었습니다.')), JOB_TIMEOUT)
    })
    return await Promise.race([work(window), deadline])
  } finally {
    clearTimeout(late)
    void page?.close().catch(() => {})
    if (!--jobs && browser) {
      spare ??= openWindow()
      spare.catch(() => {})
      idleTimer = setTimeout(closeHiddenWindows, IDLE_TIME)
      idleTimer.unref()
    }
  }
}

export async function closeHiddenWindows() {
  clearTimeout(idleTimer)
  const running = browser
  browser = spare = null
  await (await running?.catch(() => null))?.close()
}

atQuit({ name: '문서 창 정리', run: closeHiddenWindows, within: 1000 })
