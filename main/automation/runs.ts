import { isClaimTask, type CrawlResult, type CrawlTask, type RunningCrawl } from '@bridge'
import { keepAwake } from './keep-awake'
import type { ClaimKey } from './sent-claims'

/** A task that is in progress or waits for its turn. */
export interface Run {
  /** The run as pages see it. Null for an early sign-in. */
  crawl: RunningCrawl | null
  claimId: string
  /** Null unless the task is a claim. Prevents a second run of the same claim. */
  claim: ClaimKey | null
  type: string
  /** Name of the patient. */
  patient: string
  /** The program's own claims and lookups, or the crawler scripts. */
  engine: 'claim' | 'lookup' | 'scripts'
  /** Name under which it can be stopped: "nhis-claim", "nhis-register" or the scripts' category. */
  category: string
  stop: AbortController
  /** Settles with its result, never rejects. */
  ended: Promise<CrawlResult>
}

const runs = new Set<Run>()

export const activeRuns = () => [...runs]

/** Crawls in progress that pages started, oldest first. */
export const runningCrawls = (): RunningCrawl[] => activeRuns().flatMap(({ crawl }) => crawl ?? [])

/** Patients whose claims would be interrupted if the program quit now. */
export const claimsUnderWay = (): string[] =>
  activeRuns()
    .filter(({ type, crawl }) => crawl && isClaimTask(type))
    .map(({ patient }) => patient || '이름 없음')

const text = (value: unknown) =>
  value === undefined || value === null || value === '' ? null : String(value)

export const claimIdOf = (task: Partial<CrawlTask>) => text(task.claimId) ?? text(task.claim_id) ?? ''

export function describeCrawl(id: string, task: CrawlTask): RunningCrawl {
  const company =
    text(task.companykey ?? task.companyKey) ?? text(task.rental_info?.company_key) ?? text(task.branchId)
  return {
    id,
    claimId: claimIdOf(task) || null,
    orderId: text(task.rental_info?.order_id),
    type: text(task.type),
    targetTab: text(task.targetTab),
    startDate: text(task.startDate),
    endDate: text(task.endDate),
    startedAt: Date.now(),
    companyKey: company === 'UNKNOWN' ? null : company,
  }
}

/** Lists a run while its work is in progress, and keeps the computer awake. */
export function trackRun<T extends CrawlResult>(
  described: Omit<Run, 'stop' | 'ended'>,
  work: (run: Run) => Promise<T>,
): Promise<T> {
  const run: Run = { ...described, stop: new AbortController(), ended: Promise.resolve({ success: false }) }
  runs.add(run)
  const release = keepAwake()
  const done = work(run).finally(() => {
    runs.delete(run)
    release()
  })
  run.ended = done.catch((error) => ({ success: false, error: String(error) }))
  return done
}
