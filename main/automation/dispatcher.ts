/*
 * Takes tasks from the page, chooses an engine for each and reports how it ended. `startCrawling`
 * refuses a claim that is already in progress, then tracks the run while `runTask` and
 * `dispatchCrawling` pass it to the crawler scripts or to one of the program's own flows. Claims
 * take an extra path through `runClaim`, which supplies the `beforeSend` hook, and their temporary
 * files are removed at the end. Progress goes to the page while a task runs, and the final result
 * is announced on success and on failure. `prewarmNhis` uses the same tracking to sign in early.
 */
import {
  isClaimTask,
  type ClaimTask,
  type CrawlProgress,
  type CrawlResult,
  type CrawlTask,
  type PrewarmRequest,
} from '@bridge'
import { RejectedCall, send } from '../channels'
import { cleanupCrawlingTemp } from '../files/crawling-temp'
import { keepOutOfLogFile, log } from '../log'
import { interpretScriptResult, runClaim } from './claim-run'
import { messageOf } from './common/redact'
import { crawlers } from './crawlers'
import {
  isBuiltinClaimEngineOn,
  isRegisterLookup,
  scriptCategory,
  useBuiltinNhisRegister,
} from './engine-choice'
import { announceFinished } from './finished-crawls'
import { flowFor, type Flow } from './flows'
import { activeRuns, claimIdOf, describeCrawl, trackRun, type Run } from './runs'
import { claimKeyOf, isSameClaim } from './sent-claims'

function reportProgress(progress: CrawlProgress) {
  // Flows rely on this function not to throw, so a page that can't be reached must not end a run.
  try {
    send('crawling-progress', progress)
  } catch (error) {
    log.warn('Crawling', '진행 상태 전송 실패:', messageOf(error))
  }
}

/** Sets the two global functions through which the crawler scripts report. */
export function installScriptHooks() {
  globalThis.sendCrawlingProgress = reportProgress
  globalThis.notifyNhisLoginFailed = (failure) => {
    try {
      send('nhis-login-failed', failure ?? {})
    } catch (error) {
      log.warn('Crawling', '로그인 실패 알림 전송 실패:', messageOf(error))
    }
  }
}

type Route = Pick<Run, 'engine' | 'category'>

/** Chooses the engine for a task, and logs the choice where settings influence it. */
function route(task: CrawlTask): Route {
  const { type } = task
  // A claim whose switch is off fails this test and the next one, and so reaches the scripts at
  // the end.
  if (isBuiltinClaimEngineOn(type)) return { engine: 'claim', category: 'nhis-claim' }
  if (isRegisterLookup(type)) {
    const own = useBuiltinNhisRegister(task)
    const given = `engine=${task.engine || '(미지정)'}, USE_PW_NHIS_REGISTER=${process.env.USE_PW_NHIS_REGISTER || '(미설정)'}`
    log.info(
      'Crawling',
      `${LOOKUP_LABELS[type] ?? type}: ${own ? '내장 조회' : '크롤러 스크립트'} (${given})`,
    )
    if (own) return { engine: 'lookup', category: 'nhis-register' }
  }
  return { engine: 'scripts', category: scriptCategory(type) }
}
const LOOKUP_LABELS: Record<string, string> = {
  'nhis-diabetes-register': '공단 당뇨 품목 조회',
  'nhis-model-register': '공단 보장구 이관',
  'nhis-notice-price-save': '공단 고시금액 저장',
}

async function loadFlow(type: string): Promise<Flow> {
  const flow = await flowFor(type)
  if (!flow) throw new Error(`자동화 구성을 찾을 수 없습니다: ${type}`)
  return flow
}

/** Runs a task on the engine for its type. */
async function dispatchCrawling(
  task: CrawlTask,
  run: Run,
  beforeSend = async () => {},
): Promise<CrawlResult> {
  const { signal } = run.stop
  if (run.engine === 'scripts') {
    // The scripts know a claim by its `scriptClaimId`. A task with claimId 'a' and scriptClaimId
    // 'b' reaches them with claimId 'b' and without the extra field.
    const { scriptClaimId, ...given } = task as Partial<ClaimTask> & CrawlTask
    const forScripts = { ...given, claimId: scriptClaimId ?? task.claimId }
    const answer = await crawlers.runTaskForType(scriptCategory(task.type), forScripts, task.type, {
      headless: task.type === 'nhis-diabetes-register',
      signal,
      // Scripts don't report when they send a claim, so it may be sent from their start on.
      onStart: beforeSend,
      onWait: () =>
        reportProgress({
          type: task.type,
          status: 'progress',
          message: '앞선 작업이 끝나기를 기다리고 있습니다...',
        }),
    })
    // Only claims need their answer translated into an outcome. Other results go back as the
    // script gave them.
    return isClaimTask(task.type) ? interpretScriptResult(answer) : answer
  }
  return (await loadFlow(task.type)).run(task, { signal, progress: reportProgress, beforeSend })
}

/** Deletes a claim's attachments when the claim has ended. */
async function runTask(task: CrawlTask, run: Run): Promise<CrawlResult> {
  if (!isClaimTask(task.type)) return dispatchCrawling(task, run)
  try {
    return await runClaim(task, run.stop.signal, (beforeSend) => dispatchCrawling(task, run, beforeSend))
  } finally {
    // Runs after success, failure and stop alike. Without a claim id there is no folder to name,
    // so nothing is deleted.
    if (run.claimId) await cleanupCrawlingTemp(run.claimId)
  }
}

/** Whether the same claim is in progress. A second run would send it twice. */
const isRunning = ({ type, claimId, claim }: Pick<Run, 'type' | 'claimId' | 'claim'>) =>
  activeRuns().some(
    (run) =>
      run.type === type &&
      ((claimId && run.claimId === claimId) || (claim && run.claim && isSameClaim(run.claim, claim))),
  )

/** Runs a page's task. A claim always resolves with its outcome. Other tasks reject if they can't run at all. */
export async function startCrawling(given: CrawlTask & { __runId?: string }): Promise<CrawlResult> {
  // A call without a task becomes an empty task. `__runId` is taken out here, so the engines don't
  // receive it.
  const { __runId, ...rest } = given ?? {}
  const task = rest as CrawlTask
  // Comes before everything that might write the patient's name to the log.
  keepOutOfLogFile(task.client_info?.name)
  // Without a given id, the type and the time form one, such as 'diabetes-claim_1700000000000'.
  const id = __runId || `${task.type || 'crawl'}_${Date.now()}`
  const crawl = describeCrawl(id, task)
  const described = {
    crawl,
    type: task.type ?? '',
    patient: task.client_info?.name ?? '',
    claimId: claimIdOf(task),
    claim: claimKeyOf(task),
  }
  // No `await` may come between this check and `trackRun`, or two calls for the same claim could
  // both pass. The refusal returns before the `try`, so it is not announced as a finished crawl.
  if (isRunning(described))
    return {
      success: false,
      claimSuccess: false,
      outcome: 'not-sent',
      error: '같은 청구가 이미 진행 중입니다. 끝나기를 기다리거나 중단한 뒤 다시 시도해 주세요.',
    }

  // Declared outside the `try` so that `finally` can announce whichever result was reached last.
  let result: CrawlResult = { success: false }
  try {
    // `route` is called inside the `try`, so an error while choosing the engine is announced like
    // any other.
    result = await trackRun({ ...described, ...route(task) }, (run) => runTask(task, run))
    return result
  } catch (error) {
    const text = messageOf(error)
    result = { success: false, error: text }
    throw new RejectedCall(text)
  } finally {
    // Runs before the caller's promise settles, on both the returning and the throwing path.
    announceFinished({ ...crawl, result })
  }
}

/** Starts to sign in ahead of a claim, and returns at once. */
export function prewarmNhis(request: PrewarmRequest) {
  const { type } = request
  if (!isBuiltinClaimEngineOn(type)) return { success: false as const, skipped: true as const }
  // The empty claim id and the null claim can't match anything in `isRunning`, so signing in early
  // does not block a claim of the same type.
  const described = {
    crawl: null,
    patient: '',
    claimId: '',
    claim: null,
    type,
    engine: 'claim',
    category: 'nhis-claim',
  } as const
  // Not awaited, so a failure can only go to the log. A flow without `prewarm` simply ends here.
  trackRun(described, async ({ stop }) => {
    await (await loadFlow(type)).prewarm?.(request, { signal: stop.signal })
    return { success: !stop.signal.aborted }
  }).catch((error) => log.warn('공단', '예열 시작 실패:', messageOf(error)))
  // Says only that signing in has started, not that it worked.
  return { success: true as const }
}
