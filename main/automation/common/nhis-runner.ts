import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { CrawlResult, CrawlTask, PrewarmRequest } from '@bridge'
import { askUser } from '../../ask-user'
import type { Flow, FlowRun } from '../flows'
import { unreadableFiles } from './attachments'
import { armDialogHandler } from './browser'
import { isDuplicate, isPasswordRefused, wouldLoseWork } from './classify-message'
import { errorForUser, isClosedBrowser } from './errors'
import { createLogger } from './flow-log'
import type { LoginRecord } from './nhis-login'
import {
  keepFormOpen,
  returnToStartPage,
  signIn,
  signInAhead,
  stopPortal,
  wouldLoseForms,
} from './portal-window'
import { keepSecret, messageOf } from './redact'
import { certificateOf, patientProblem, residentParts } from './task-fields'
import { logDuration } from './timing'

const STOPPED = '사용자가 청구를 중지했습니다.'
const LOGIN_STEP = '공단 로그인'
const NO_CERTIFICATE = '인증서 이름 또는 비밀번호가 없습니다.'

/**
 * Runs a claim on the signed-in portal page. If the result has a `notice`, the form stays open for the user to finish.
 */
type ClaimFlow = (page: Page, task: CrawlTask, run: FlowRun) => Promise<CrawlResult>

interface RunnerOptions {
  /** Names the flow in logs and messages. */
  label: string
  loadRunner: () => Promise<ClaimFlow>
  /** Checks the task before any window opens. Returns an error text, or an empty text. */
  problem?: (task: CrawlTask) => string
}

type LoginFailed = Extract<LoginRecord, { success: false }>

/** Claims and early sign-ins, one after the other. */
let queue: Promise<unknown> = Promise.resolve()
let queueLength = 0
let prewarming: Promise<LoginRecord> | null = null
/** An early sign-in whose password was refused. The claim reports it, because another attempt can lock the certificate. */
let refusedAhead: { name: string; password: string; record: LoginFailed } | null = null
/** Resolves when the portal is back on its start page. The result of a claim does not wait for this. */
let returning: Promise<unknown> = Promise.resolve()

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

const closedByUser = (page: Page | undefined, error = '') =>
  page?.isClosed() || isClosedBrowser(error) ? { isBrowserClosed: true } : {}

/** After its window was closed, a claim has this time to return its own result. */
const GRACE_MS = 300

/**
 * Runs work in the shared window, one after the other. A stop ends waiting work at once. For work in progress it closes
 * the window, which ends the work even if it hangs.
 */
function runInTurn<T>(signal: AbortSignal, work: () => Promise<T>, stopped: () => T): Promise<T> {
  queueLength++
  let started = false
  let windowGone: Promise<unknown> | undefined
  const turn = queue.then(async () => {
    await returning
    if (signal.aborted) return stopped()
    started = true
    const end = new Promise<T>((resolve) => {
      const onAbort = () => {
        windowGone = stopPortal()
        void windowGone.then(() => pause(GRACE_MS)).then(() => resolve(stopped()))
      }
      signal.addEventListener('abort', onAbort, { once: true })
    })
    try {
      return await Promise.race([work(), end])
    } finally {
      await windowGone
    }
  })
  queue = turn.catch(() => {}).finally(() => queueLength--)
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => started || resolve(stopped()), { once: true })
    turn.then(resolve, reject)
  })
}

/** Rejects when the user closes the page, even if the work hangs. */
async function whileOpen<T>(page: Page, work: Promise<T>): Promise<T> {
  const closed = new Promise<never>((_, reject) =>
    page.once('close', () => setTimeout(reject, GRACE_MS, new Error('Target page has been closed'))),
  )
  return Promise.race([work, closed])
}

/**
 * Signs in while the user prepares a claim. Skipped if claims are running or waiting, because they sign in themselves.
 */
export async function prewarmNhis(request: PrewarmRequest, { signal }: { signal: AbortSignal }) {
  if (prewarming) return prewarming
  const { name, password } = certificateOf(request)
  if (!name || !password) return { success: false as const, error: NO_CERTIFICATE }
  if (queueLength || wouldLoseForms(name)) return { success: false as const, skipped: true as const }
  const failure = (error: string): LoginRecord => ({ success: false, error })
  const work = async () => {
    const record = await signInAhead(name, password, signal).catch((error) =>
      failure(signal.aborted ? STOPPED : messageOf(error)),
    )
    const isRefused = !record.success && isPasswordRefused(record.error)
    refusedAhead = isRefused ? { name, password, record } : null
    return record
  }
  prewarming = runInTurn(signal, work, () => failure(STOPPED)).finally(() => {
    prewarming = null
  })
  return prewarming
}

async function confirmClosingForms(signal: AbortSignal) {
  const { response } = await askUser(
    {
      type: 'question',
      buttons: ['닫고 계속', '취소'],
      defaultId: 1,
      cancelId: 1,
      title: '저장하지 않은 청구',
      message: '다른 회사로 입력한 보장구 청구 화면이 공단 창에 열려 있습니다.',
      detail: '계속하면 그 화면이 닫힙니다. 아직 저장하지 않았다면 먼저 저장해 주세요.',
    },
    signal,
  )
  return response === 0
}

/** Creates the flow for one kind of claim: it signs in, runs the claim on the portal page and reports the outcome. */
export function createNhisRunner({
  label,
  loadRunner,
  problem = ({ client_info }) => patientProblem(client_info),
}: RunnerOptions): Flow {
  const log = createLogger(label)

  async function claim(task: CrawlTask, run: FlowRun): Promise<CrawlResult> {
    const start = performance.now()
    const { signal } = run
    const { name, password } = certificateOf(task)
    let page: Page | undefined
    let dialogs: ReturnType<typeof armDialogHandler> | undefined
    try {
      if (refusedAhead?.name === name && refusedAhead.password === password) {
        const { record } = refusedAhead
        refusedAhead = null
        return loginFailure(undefined, record)
      }
      if (wouldLoseForms(name) && !(await confirmClosingForms(signal))) return cancelled()
      const signedIn = await signIn(name, password, signal)
      page = signedIn.page
      if (signal.aborted) return cancelled()
      if (!signedIn.record.success) return loginFailure(page, signedIn.record)

      const flow = await loadRunner()
      dialogs = armDialogHandler(page, {
        accept: (text) => !isDuplicate(text) && !wouldLoseWork(text),
        onDialog: (text) => log('warn', `공단 알림창: ${text}`),
      })
      const result = await whileOpen(page, flow(page, task, run))
      // The insurer's response counts, even if the user pressed stop meanwhile.
      const isAnswered = result.success || result.outcome === 'refused'
      if (signal.aborted && !isAnswered) return cancelled()
      logDuration(`${label}${result.success ? '' : ` — 실패 ${result.step ?? ''}`}`, start)
      if (result.notice) await keepFormOpen(page)
      else if (!result.success) return { ...result, ...closedByUser(page, result.error) }
      else {
        returning = returnToStartPage(page).finally(dialogs.dispose)
        dialogs = undefined
      }
      return result
    } catch (error) {
      if (signal.aborted) return cancelled()
      log('error', `처리 오류: ${messageOf(error)}`)
      const message = errorForUser(error, `${label} 처리 중 오류가 발생했습니다.`)
      return failed(message, closedByUser(page, messageOf(error)))
    } finally {
      // From now on the user answers the portal's dialogs.
      dialogs?.dispose()
    }
  }

  function loginFailure(page: Page | undefined, { error, message = error }: LoginFailed) {
    log('error', `공단 로그인 실패: ${error}`)
    return failed(message, { step: LOGIN_STEP, ...closedByUser(page, error) })
  }

  return {
    async run(task, run) {
      const { name, password } = certificateOf(task)
      keepSecret(password, task.client_info && residentParts(task.client_info).back)
      log('info', `========== ${label} ==========`)
      // A task without certificate must not run in another company's session.
      if (!name || !password) return failed(NO_CERTIFICATE, { step: LOGIN_STEP })
      const why = problem(task) || (await unreadableFiles(task.files))
      if (why) return failed(why)
      const result = await runInTurn(run.signal, () => claim(task, run), cancelled)
      if (result.cancelled) log('info', '사용자가 중지했습니다.')
      return result
    },
    prewarm: prewarmNhis,
  }
}
