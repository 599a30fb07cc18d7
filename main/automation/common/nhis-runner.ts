import type { BrowserContext, Page } from 'playwright-core'
import type { CrawlResult, CrawlTask, PrewarmRequest } from '@bridge'
import type { Flow } from '../flows'
import { isSwitchedOn } from '../switches'
import { mergedDisableFeatures, openProfileWindow } from './browser'
import { friendlyError, isClosedBrowser } from './errors'
import { createLogger } from './flow-log'
import { login, returnToPortal, type LoginRecord } from './nhis-login'
import { keepSecret, messageOf } from './redact'
import { createSessionStore } from './session'
import { certificateOf } from './task-fields'

const NHIS_NAMESPACE = 'nhis-pw'
const SITE_ID = 'nhis'
const PREWARM_LASTS = 120_000
const STOPPED = '사용자가 청구를 중지했습니다.'
const LOGIN_STEP = '공단 로그인'
const NO_CERTIFICATE = '인증서 이름 또는 비밀번호가 없습니다.'

/** A claim on the signed-in portal page. Never throws for what the portal does. */
export type ClaimFlow = (page: Page, task: CrawlTask) => Promise<CrawlResult>

interface RunnerOptions {
  /** Names the flow in logs and messages. */
  label: string
  loadRunner: () => Promise<ClaimFlow>
  /** The flow ends with a filled form that the user checks and saves; its page stays as it is. */
  leavesForm?: boolean
}

const store = createSessionStore(NHIS_NAMESPACE)
const log = createLogger('공단')

/** The one window in which all claims run, and the company that signed in there. */
let portal: { context: BrowserContext; account: string } | null = null
/** The page that shows the portal's start page, and since when. */
let ready: { page: Page; since: number } | null = null
/** Pages with a filled form that waits for the user. */
const waitingForms = new WeakSet<Page>()

/** Claims and early sign-ins, one after the other. */
let line: Promise<unknown> = Promise.resolve()
let inLine = 0
let prewarming: Promise<LoginRecord | { success: false; skipped: true }> | null = null

const cancelled = (): CrawlResult => ({
  success: false,
  claimSuccess: false,
  cancelled: true,
  message: STOPPED,
  error: STOPPED,
})

const failed = (message: string, details: Partial<CrawlResult> = {}): CrawlResult => ({
  success: false,
  claimSuccess: false,
  message,
  error: message,
  ...details,
})

/** Settles when the last window is gone; until then its profile cannot be opened again. */
let closing: Promise<unknown> = Promise.resolve()

function closePortal() {
  const context = portal?.context
  portal = ready = null
  if (context) closing = context.close().catch(() => {})
  return closing
}

async function openPortal(): Promise<Page> {
  if (!portal) {
    await closing
    const start = performance.now()
    const context = await openProfileWindow(store.profileDirFor(SITE_ID), [
      '--test-type',
      '--disable-background-timer-throttling',
      '--disable-backgrounding-occluded-windows',
      '--disable-renderer-backgrounding',
      ...mergedDisableFeatures(),
    ])
    portal = { context, account: store.readStoredLoginId(SITE_ID) }
    context.once('close', () => {
      if (portal?.context === context) portal = ready = null
    })
    // Without it the portal cannot reach the security programs on this computer.
    await context
      .grantPermissions(['local-network-access'])
      .catch((error) => log('warn', `로컬 네트워크 권한 설정 불가: ${messageOf(error)}`))
    timing('브라우저 시작', start)
  }
  const { context } = portal
  return context.pages().find((page) => !waitingForms.has(page)) ?? (await context.newPage())
}

/** Signs in for a company. A session that is still open counts only if that company opened it. */
async function signIn(name: string, password: string): Promise<{ page: Page; record: LoginRecord }> {
  await store.invalidateSessionIfAccountChanged(SITE_ID, name, closePortal)
  const attempt = async () => {
    const page = await openPortal()
    const alreadyOnPortal = ready?.page === page && performance.now() - ready.since < PREWARM_LASTS
    ready = null
    const start = performance.now()
    const record = await login(page, { certificateName: name, certPassword: password, alreadyOnPortal })
    timing(`로그인${record.success && record.alreadyLoggedIn ? ' (세션 재사용)' : ''}`, start)
    return { page, record }
  }
  let result = await attempt()
  const isForeign = () =>
    result.record.success && result.record.alreadyLoggedIn === true && portal?.account !== name
  if (isForeign()) {
    await closePortal()
    await store.discardSession(SITE_ID)
    result = await attempt()
    if (isForeign()) {
      const error = '다른 회사의 공단 로그인을 끝내지 못했습니다. 공단 창을 닫고 다시 시도해 주세요.'
      return { page: result.page, record: { success: false, error } }
    }
  }
  if (result.record.success && portal) {
    portal.account = name
    store.writeStoredLoginId(SITE_ID, name)
  }
  return result
}

/** Waits for its turn in the shared window. Whoever is stopped while waiting leaves at once. */
function inTurn<T>(signal: AbortSignal, work: () => Promise<T>, stopped: () => T): Promise<T> {
  inLine++
  let started = false
  const turn = line.then(async () => {
    if (signal.aborted) return stopped()
    started = true
    signal.addEventListener('abort', closePortal, { once: true })
    try {
      return await work()
    } finally {
      signal.removeEventListener('abort', closePortal)
    }
  })
  line = turn.catch(() => {}).finally(() => inLine--)
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => started || resolve(stopped()), { once: true })
    turn.then(resolve, reject)
  })
}

/** Signs in while the user is still preparing a claim. A claim that runs or waits signs in by itself. */
export async function prewarmNhis(request: PrewarmRequest, { signal }: { signal: AbortSignal }) {
  if (prewarming) return prewarming
  const { name, password } = certificateOf(request)
  if (!name || !password) return { success: false as const, error: NO_CERTIFICATE }
  if (inLine) return { success: false as const, skipped: true as const }
  const start = performance.now()
  const work = async (): Promise<LoginRecord> => {
    try {
      const { page, record } = await signIn(name, password)
      if (record.success) ready = { page, since: performance.now() }
      timing(`예열 ${record.success ? '완료' : '실패'}`, start)
      return record
    } catch (error) {
      return { success: false, error: signal.aborted ? STOPPED : messageOf(error) }
    }
  }
  prewarming = inTurn(signal, work, () => ({ success: false, error: STOPPED })).finally(() => {
    prewarming = null
  })
  return prewarming
}

/** Makes the engine of one kind of claim: it signs in, hands the portal page to the flow and reports the outcome. */
export function createNhisRunner({ label, loadRunner, leavesForm = false }: RunnerOptions): Flow {
  const flowLog = createLogger(label)

  async function claim(task: CrawlTask, signal: AbortSignal): Promise<CrawlResult> {
    const start = performance.now()
    const { name, password } = certificateOf(task)
    let page: Page | undefined
    try {
      const signedIn = await signIn(name, password)
      page = signedIn.page
      if (signal.aborted) return cancelled()
      if (!signedIn.record.success) {
        const { error } = signedIn.record
        flowLog('error', `공단 로그인 실패: ${error}`)
        return failed(
          friendlyError(error, '공단 로그인에 실패했습니다. 인증서와 비밀번호를 확인해 주세요.'),
          { error: friendlyError(error, error), step: LOGIN_STEP, ...closedByUser(page, error) },
        )
      }
      const flow = await loadRunner()
      const result = await flow(page, task)
      // What the insurer has confirmed stays confirmed, also when the stop came a moment too late.
      if (signal.aborted && result.claimSuccess !== true) return cancelled()
      if (result.success !== false) await leavePage(page)
      timing(`${label}${result.success === false ? ` — 실패 ${result.step ?? ''}` : ''}`, start)
      return result.success === false ? { ...result, ...closedByUser(page, result.error) } : result
    } catch (error) {
      if (signal.aborted) return cancelled()
      const message = messageOf(error)
      flowLog('error', `처리 오류: ${message}`)
      return failed(
        friendlyError(message, `${label} 처리 중 오류가 발생했습니다.`),
        closedByUser(page, message),
      )
    }
  }

  async function leavePage(page: Page) {
    if (leavesForm) {
      waitingForms.add(page)
      // Once the user leaves the form himself, the page is free again.
      page.once('domcontentloaded', () => waitingForms.delete(page))
      await page.bringToFront().catch(() => {})
    } else if (await returnToPortal(page)) ready = { page, since: performance.now() }
    else timing('공단 메인 화면 복귀 실패')
  }

  return {
    async run(task, { signal }) {
      const { name, password } = certificateOf(task)
      keepSecret(password)
      flowLog('info', `========== ${label} ==========`)
      // Before the browser is touched: a task without certificate must not run in another company's session.
      if (!name || !password) return failed(NO_CERTIFICATE, { step: LOGIN_STEP })
      const result = await inTurn(signal, () => claim(task, signal), cancelled)
      if (result.cancelled) flowLog('info', '사용자가 중지했습니다.')
      return result
    },
    prewarm: prewarmNhis,
  }
}

const closedByUser = (page: Page | undefined, error = '') =>
  page?.isClosed() || isClosedBrowser(error) ? { isBrowserClosed: true } : {}

function timing(what: string, since?: number) {
  if (!isSwitchedOn('NHIS_PW_TIMING')) return
  const took = since === undefined ? null : Math.round(performance.now() - since)
  const shown = took === null ? '' : took < 1000 ? ` ${took}ms` : ` ${(took / 1000).toFixed(1)}초`
  log('info', what + shown)
}
