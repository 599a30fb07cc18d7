import { isClaimTask, type CrawlResult, type CrawlTask, type RunningCrawl } from '@bridge'
import type { ClaimKey } from './sent-claims'

/** A task that is being worked on, or waits for its turn. */
export interface Run {
  /** What pages see of it; an early sign-in is no crawl and has none. */
  crawl: RunningCrawl | null
  claimId: string
  /** Which claim it is, so that the same one is not started twice. */
  claim: ClaimKey | null
  type: string
  /** Whom it is for. */
  patient: string
  /** The program's own claims and look-ups, or the crawler scripts. */
  engine: 'claim' | 'lookup' | 'scripts'
  /** Name under which it can be stopped: "nhis-claim", "nhis-register" or the scripts' category. */
  category: string
  stop: AbortController
  /** Settles with its result, never rejects. */
  ended: Promise<CrawlResult>
}

const runs = new Set<Run>()

export const activeRuns = () => [...runs]

/** Crawls that pages started and that have not ended, the oldest first. */
export const runningCrawls = (): RunningCrawl[] => activeRuns().flatMap(({ crawl }) => crawl ?? [])

/** Claims that would be cut off if the program ended now, by the names of their patients. */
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

/** Keeps a run in the list for as long as its work lasts. */
export function trackRun<T extends CrawlResult>(
  described: Omit<Run, 'stop' | 'ended'>,
  work: (run: Run) => Promise<T>,
): Promise<T> {
  const run: Run = { ...described, stop: new AbortController(), ended: Promise.resolve({ success: false }) }
  runs.add(run)
  const done = work(run).finally(() => runs.delete(run))
  run.ended = done.catch((error) => ({ success: false, error: String(error) }))
  return done
}
