import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { CrawlResult, CrawlTask, PrewarmRequest } from '@bridge'
import { askUser } from '../../ask-user'
import type { Flow, FlowRun } from '../flows'
import { unreadableFiles } from './attachments'
import { armDialogHandler } from './browser'
import { errorForUser, isClosedBrowser } from './errors'
import { createLogger } from './flow-log'
import type { LoginRecord } from './nhis-login'
import { isDuplicate, wouldLoseWork } from './portal-answers'
import { leaveForm, leaveOnStartPage, signIn, signInAhead, stopPortal, wouldLoseForms } from './portal-window'
import { keepSecret, messageOf } from './redact'
import { certificateOf, patientProblem, residentParts } from './task-fields'
import { timing } from './timing'

const STOPPED = '사용자가 청구를 중지했습니다.'
const LOGIN_STEP = '공단 로그인'
const NO_CERTIFICATE = '인증서 이름 또는 비밀번호가 없습니다.'

/**
 * A claim on the signed-in portal page. Never throws for what the portal does. With a `notice` its form stays open, for
 * the user to finish.
 */
type ClaimFlow = (page: Page, task: CrawlTask, run: FlowRun) => Promise<CrawlResult>

interface RunnerOptions {
  /** Names the flow in logs and messages. */
  label: string
  loadRunner: () => Promise<ClaimFlow>
  /** Why this claim cannot be made at all, told before any window opens; an empty text when it can. */
  problem?: (task: CrawlTask) => string
}

type LoginFailed = Extract<LoginRecord, { success: false }>

/** Claims and early sign-ins, one after the other. */
let line: Promise<unknown> = Promise.resolve()
let inLine = 0
let prewarming: Promise<LoginRecord> | null = null
/** The portal goes back to its start page while the result is already on its way. */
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

/** How long work whose window has gone may take to say how far it got. */
const LAST_WORD = 300

/**
 * Waits for its turn in the shared window. Whoever is stopped while waiting leaves at once; whoever is stopped in his
 * turn takes the window along and ends with it, whatever he is waiting for.
 */
function inTurn<T>(signal: AbortSignal, work: () => Promise<T>, stopped: () => T): Promise<T> {
  inLine++
  let started = false
  let windowGone: Promise<unknown> | undefined
  const turn = line.then(async () => {
    await returning
    if (signal.aborted) return stopped()
    started = true
    const end = new Promise<T>((resolve) => {
      const onAbort = () => {
        windowGone = stopPortal()
        void windowGone.then(() => pause(LAST_WORD)).then(() => resolve(stopped()))
      }
      signal.addEventListener('abort', onAbort, { once: true })
    })
    try {
      return await Promise.race([work(), end])
    } finally {
      await windowGone
    }
  })
  line = turn.catch(() => {}).finally(() => inLine--)
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => started || resolve(stopped()), { once: true })
    turn.then(resolve, reject)
  })
}

/** Ends work on a page that the user closes, whatever it is waiting for. */
async function whileOpen<T>(page: Page, work: Promise<T>): Promise<T> {
  const closed = new Promise<never>((_, reject) =>
    page.once('close', () => setTimeout(reject, LAST_WORD, new Error('Target page has been closed'))),
  )
  return Promise.race([work, closed])
}

/** Signs in while the user is still preparing a claim. A claim that runs or waits signs in by itself. */
export async function prewarmNhis(request: PrewarmRequest, { signal }: { signal: AbortSignal }) {
  if (prewarming) return prewarming
  const { name, password } = certificateOf(request)
  if (!name || !password) return { success: false as const, error: NO_CERTIFICATE }
  if (inLine || wouldLoseForms(name)) return { success: false as const, skipped: true as const }
  const failure = (error: string): LoginRecord => ({ success: false, error })
  prewarming = inTurn(
    signal,
    () =>
      signInAhead(name, password, signal).catch((error) =>
        failure(signal.aborted ? STOPPED : messageOf(error)),
      ),
    () => failure(STOPPED),
  ).finally(() => {
    prewarming = null
  })
  return prewarming
}

async function mayCloseForms(signal: AbortSignal) {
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

/** Makes the engine of one kind of claim: it signs in, hands the portal page to the flow and reports the outcome. */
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
      if (wouldLoseForms(name) && !(await mayCloseForms(signal))) return cancelled()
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
      // What the insurer has answered holds, also when the stop came a moment too late.
      const isAnswered = result.success || result.outcome === 'refused'
      if (signal.aborted && !isAnswered) return cancelled()
      timing(`${label}${result.success ? '' : ` — 실패 ${result.step ?? ''}`}`, start)
      if (result.notice) await leaveForm(page)
      else if (!result.success) return { ...result, ...closedByUser(page, result.error) }
      else {
        returning = leaveOnStartPage(page).finally(dialogs.dispose)
        dialogs = undefined
      }
      return result
    } catch (error) {
      if (signal.aborted) return cancelled()
      log('error', `처리 오류: ${messageOf(error)}`)
      const message = errorForUser(error, `${label} 처리 중 오류가 발생했습니다.`)
      return failed(message, closedByUser(page, messageOf(error)))
    } finally {
      // From now on the portal's questions are the user's again.
      dialogs?.dispose()
    }
  }

  function loginFailure(page: Page, { error, message = error }: LoginFailed) {
    log('error', `공단 로그인 실패: ${error}`)
    return failed(message, { step: LOGIN_STEP, ...closedByUser(page, error) })
  }

  return {
    async run(task, run) {
      const { name, password } = certificateOf(task)
      keepSecret(password, task.client_info && residentParts(task.client_info).back)
      log('info', `========== ${label} ==========`)
      // Before the browser is touched: a task without certificate must not run in another company's session.
      if (!name || !password) return failed(NO_CERTIFICATE, { step: LOGIN_STEP })
      const why = problem(task) || (await unreadableFiles(task.files))
      if (why) return failed(why)
      const result = await inTurn(run.signal, () => claim(task, run), cancelled)
      if (result.cancelled) log('info', '사용자가 중지했습니다.')
      return result
    },
    prewarm: prewarmNhis,
  }
}
