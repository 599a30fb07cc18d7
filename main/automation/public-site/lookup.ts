import type { CrawlResult, CrawlTask } from '@bridge'
import type { Browser, Page } from 'playwright-core'
import { openFreshBrowser } from '../common/browser'
import { errorForUser } from '../common/errors'
import { createLogger, type FlowLog } from '../common/flow-log'
import { messageOf } from '../common/redact'
import type { Flow, FlowRun } from '../flows'
import { isSwitchedOn } from '../switches'

export interface Lookup extends Omit<FlowRun, 'beforeSend'> {
  page: Page
  log: FlowLog
}

/**
 * Creates flows that share a browser for the insurer's public site, apart from the signed-in portal. It runs one lookup
 * at a time. The window of a failed lookup stays open for the user, until the next lookup or a stop.
 */
export function createPublicSiteBrowser() {
  let leftover: Browser | null = null
  let running: AbortController | null = null

  async function closeLeftovers() {
    const browser = leftover
    leftover = null
    await browser?.close().catch(() => {})
  }

  /** Turns a lookup into a flow. If it throws, the result contains the error. */
  const flow = (
    label: string,
    fallback: string,
    lookUp: (task: CrawlTask, lookup: Lookup) => Promise<CrawlResult>,
  ): Flow => ({
    closeLeftovers,
    async run(task, { signal: stop, progress }) {
      running?.abort()
      const mine = (running = new AbortController())
      const signal = AbortSignal.any([stop, mine.signal])
      await closeLeftovers()

      const log = createLogger(label)
      const hidden = isSwitchedOn('NHIS_REGISTER_HEADLESS')
      const given = process.env.NHIS_REGISTER_HEADLESS ?? '(미설정=표시)'
      log('info', `크롬 ${hidden ? '숨김(headless)' : '표시'} — NHIS_REGISTER_HEADLESS=${given}`)

      let browser: Browser | null = null
      const close = () => void browser?.close().catch(() => {})
      signal.addEventListener('abort', close)
      let result: CrawlResult
      try {
        signal.throwIfAborted()
        const opened = await openFreshBrowser({ hidden })
        browser = opened.browser
        signal.throwIfAborted()
        result = await lookUp(task, { page: await opened.context.newPage(), log, signal, progress })
      } catch (error) {
        log('error', `오류: ${messageOf(error)}`)
        result = { success: false, products: [], error: errorForUser(error, fallback) }
      }
      signal.removeEventListener('abort', close)
      if (running === mine) running = null

      if (signal.aborted && !result.success)
        result = {
          success: false,
          products: [],
          cancelled: true,
          error: '사용자가 조회를 취소했습니다.',
        }
      if (browser?.isConnected() && !result.success && !hidden && !signal.aborted) {
        leftover = browser
        log('info', '실패한 화면을 열어 둡니다. 다음 조회를 시작하면 닫힙니다.')
      } else await browser?.close().catch(() => {})

      if (result.success) log('info', `조회 완료 — ${result.message ?? ''}`)
      else log('info', `조회 실패 — ${result.error}`)
      return { ...result, type: task.type }
    },
  })

  return flow
}
