import { chromium, type Browser, type Page } from 'playwright-core'
import { browserOptions } from '../platform/browser'
import { atQuit } from '../quit/clean-up'
import { fontEnvironment } from './fonts'

/** The browser behind the hidden windows ends after so long without work. */
const REST = 10 * 60_000
/** A document that never comes to an end must not keep its caller waiting for ever. */
const LONGEST_JOB = 180_000

let browser: Promise<Browser> | null = null
let spare: Promise<Page> | null = null
let jobs = 0
let rest: NodeJS.Timeout | undefined

async function start() {
  const started = await chromium.launch({
    ...browserOptions(),
    env: { ...process.env, ...fontEnvironment() } as Record<string, string>,
  })
  started.on('disconnected', () => (browser = spare = null))
  return started
}

async function openWindow(): Promise<Page> {
  browser ??= start().catch((error) => {
    browser = null
    throw error
  })
  const page = await (await browser).newPage({ locale: 'ko-KR' })
  // The first text costs a new window some time; this one has it behind itself.
  await page.setContent('<p>가')
  return page
}

async function takeWindow(): Promise<Page> {
  const taken = spare
  spare = null
  const ready = await taken?.catch(() => null)
  return ready && !ready.isClosed() ? ready : openWindow()
}

/** Gives the work a window of its own that nobody sees, without a way into the host, and closes it afterwards. */
export async function inHiddenWindow<T>(work: (page: Page) => Promise<T>): Promise<T> {
  clearTimeout(rest)
  jobs++
  let page: Page | undefined
  let late: NodeJS.Timeout | undefined
  try {
    const window = (page = await takeWindow())
    const deadline = new Promise<never>((_, reject) => {
      late = setTimeout(() => reject(new Error('문서를 처리하는 시간이 초과되었습니다.')), LONGEST_JOB)
    })
    return await Promise.race([work(window), deadline])
  } finally {
    clearTimeout(late)
    void page?.close().catch(() => {})
    if (!--jobs && browser) {
      spare ??= openWindow()
      spare.catch(() => {})
      rest = setTimeout(closeHiddenWindows, REST)
      rest.unref()
    }
  }
}

export async function closeHiddenWindows() {
  clearTimeout(rest)
  const running = browser
  browser = spare = null
  await (await running?.catch(() => null))?.close()
}

atQuit({ name: '문서 창 정리', run: closeHiddenWindows, within: 1000 })
