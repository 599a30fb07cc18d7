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
import { readScriptAnswer, runClaim } from './claim-run'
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
  try {
    send('crawling-progress', progress)
  } catch (error) {
    log.warn('Crawling', '진행 상태 전송 실패:', messageOf(error))
  }
}

/** The crawler scripts report through these two; they stay in place for as long as the program runs. */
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

/** Decides who serves a task, and says so where the choice is not fixed. */
function route(task: CrawlTask): Route {
  const { type } = task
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

async function ownFlow(type: string): Promise<Flow> {
  const flow = await flowFor(type)
  if (!flow) throw new Error(`자동화 구성을 찾을 수 없습니다: ${type}`)
  return flow
}

/** Sends a task to the engine that serves its type. */
async function dispatchCrawling(task: CrawlTask, run: Run, sending = () => {}): Promise<CrawlResult> {
  const { signal } = run.stop
  if (run.engine === 'scripts') {
    const { scriptClaimId, ...given } = task as Partial<ClaimTask> & CrawlTask
    const forScripts = { ...given, claimId: scriptClaimId ?? task.claimId }
    const answer = await crawlers.runTaskForType(scriptCategory(task.type), forScripts, task.type, {
      headless: task.type === 'nhis-diabetes-register',
      signal,
      // Nobody but the script knows when it presses the button.
      onStart: sending,
      onWait: () =>
        reportProgress({
          type: task.type,
          status: 'progress',
          message: '앞선 작업이 끝나기를 기다리고 있습니다...',
        }),
    })
    return isClaimTask(task.type) ? readScriptAnswer(answer) : answer
  }
  return (await ownFlow(task.type)).run(task, { signal, progress: reportProgress, sending })
}

/** A claim takes its attachments along when it ends, however it does. */
async function runTask(task: CrawlTask, run: Run): Promise<CrawlResult> {
  if (!isClaimTask(task.type)) return dispatchCrawling(task, run)
  try {
    return await runClaim(task, run.stop.signal, (sending) => dispatchCrawling(task, run, sending))
  } finally {
    if (run.claimId) await cleanupCrawlingTemp(run.claimId)
  }
}

/** The same claim is still being worked on: a second run would reach the insurer twice. */
const isUnderWay = ({ type, claimId, claim }: Pick<Run, 'type' | 'claimId' | 'claim'>) =>
  activeRuns().some(
    (run) =>
      run.type === type &&
      ((claimId && run.claimId === claimId) || (claim && run.claim && isSameClaim(run.claim, claim))),
  )

/**
 * Runs a page's task. A claim always answers how it ended. Any other call fails where the task can't be run at all; every
 * other failure is the answer.
 */
export async function startCrawling(given: CrawlTask & { __runId?: string }): Promise<CrawlResult> {
  const { __runId, ...rest } = given ?? {}
  const task = rest as CrawlTask
  keepOutOfLogFile(task.client_info?.name)
  const id = __runId || `${task.type || 'crawl'}_${Date.now()}`
  const crawl = describeCrawl(id, task)
  const described = {
    crawl,
    type: task.type ?? '',
    patient: task.client_info?.name ?? '',
    claimId: claimIdOf(task),
    claim: claimKeyOf(task),
  }
  if (isUnderWay(described))
    return {
      success: false,
      claimSuccess: false,
      outcome: 'not-sent',
      error: '같은 청구가 이미 진행 중입니다. 끝나기를 기다리거나 중단한 뒤 다시 시도해 주세요.',
    }

  let result: CrawlResult = { success: false }
  try {
    result = await trackRun({ ...described, ...route(task) }, (run) => runTask(task, run))
    return result
  } catch (error) {
    const text = messageOf(error)
    result = { success: false, error: text }
    throw new RejectedCall(text)
  } finally {
    announceFinished({ ...crawl, result })
  }
}

/** Signs in ahead of a claim, without anybody waiting for it. */
export function prewarmNhis(request: PrewarmRequest) {
  const { type } = request
  if (!isBuiltinClaimEngineOn(type)) return { success: false as const, skipped: true as const }
  const described = {
    crawl: null,
    patient: '',
    claimId: '',
    claim: null,
    type,
    engine: 'claim',
    category: 'nhis-claim',
  } as const
  trackRun(described, async ({ stop }) => {
    await (await ownFlow(type)).prewarm?.(request, { signal: stop.signal })
    return { success: !stop.signal.aborted }
  }).catch((error) => log.warn('공단', '예열 시작 실패:', messageOf(error)))
  return { success: true as const }
}
