import { companyKey } from '../session/global-state'
import { isReported } from '../dialogs/failure'
import { RefusedPayload } from './error'
import { currentOperation, runIn } from './operation'
import { isOutcomeUnknown } from './write'

/** Returns fields for later steps. `isRetry`: an earlier attempt may have been executed. */
type Step<Work> = (work: Work, isRetry: boolean) => Promise<Partial<Work> | void>

interface StoredJob<Work> {
  /** Index of the next step. */
  next: number
  work: Work
}

/**
 * Runs several writes as one job, such as a new end date and the payment for it. The steps share one plain record,
 * which is stored before the first step. After an interruption `resume` runs the remaining steps, at the latest at the
 * next program start (`app/resume-jobs.ts`). `id`, for instance an order's number, can have one unfinished job at a
 * time.
 *
 *     export const extension = resumableJob<Extension>('extension', [moveEnd, notePayment])
 *     await extension.run(orderId, { orderId, end, ... })
 *
 * The record stays on this computer after a logout, so it must not contain names.
 */
export function resumableJob<Work extends object>(name: string, steps: readonly Step<Work>[]) {
  const prefix = () => `act_${name}_${companyKey()}_`
  const activeRuns = new Map<string, Promise<Work | null>>()

  const store = (key: string, job: StoredJob<Work>) => localStorage.setItem(key, JSON.stringify(job))
  const loadJob = (key: string) => JSON.parse(localStorage.getItem(key) ?? 'null') as StoredJob<Work> | null

  /** Runs the remaining steps of a stored job. `first` replaces the first step. */
  async function runSteps(key: string, isRetry: boolean, first = steps[0]): Promise<Work | null> {
    for (let job = loadJob(key); job; isRetry = false) {
      const { next, work } = job
      if (next === steps.length) {
        localStorage.removeItem(key)
        return work
      }
      const result = await (next ? steps[next] : first)(work, isRetry).catch((error) => {
        // The first write was refused, so there is nothing to resume. An expired session says nothing about an earlier try.
        const isRefused = !isOutcomeUnknown(error) && !(isRetry && isReported(error))
        if (next === 0 && isRefused) localStorage.removeItem(key)
        throw error
      })
      job = { next: next + 1, work: { ...work, ...(result as Partial<Work>) } }
      store(key, job)
    }
    return null
  }

  /** Runs one job per key at a time in all windows. A second call in the same window joins the first. */
  function once(key: string, work: () => Promise<Work | null>): Promise<Work | null> {
    const locks = globalThis.navigator?.locks
    const operation = currentOperation()
    const withLock = async () => (locks ? await locks.request(key, () => runIn(operation, work)) : work())
    const running = activeRuns.get(key) ?? withLock().finally(() => activeRuns.delete(key))
    activeRuns.set(key, running)
    return running
  }

  return {
    /**
     * Rejects with the error that stopped it. If the first step was refused, nothing is left to resume. Also rejects
     * while an earlier job for `id` is unfinished.
     *
     * `first` replaces the first step, for a write whose input must not be stored. After an interruption the first step
     * then only checks whether that write was executed, and throws a `RefusedPayload` if not.
     */
    async run(id: number | string, work: Work, first?: Step<Work>): Promise<Work> {
      const key = prefix() + id
      const finished = await once(key, async () => {
        if (loadJob(key)) throw new RefusedPayload('먼저 시작한 작업이 아직 끝나지 않았습니다.')
        store(key, { next: 0, work })
        return runSteps(key, false, first)
      })
      return finished ?? work
    },
    /** The record of the unfinished job, or null. */
    pending: (id: number | string): Work | null => loadJob(prefix() + id)?.work ?? null,
    /** Runs the remaining steps; null if there is no unfinished job. */
    resume(id: number | string): Promise<Work | null> {
      const key = prefix() + id
      return once(key, () => runSteps(key, true))
    },
    /** For a job that another one replaces. */
    discard: (id: number | string): void => localStorage.removeItem(prefix() + id),
    /** Ids with an unfinished job. */
    pendingIds: (): string[] =>
      Object.keys(localStorage)
        .filter((key) => key.startsWith(prefix()))
        .map((key) => key.slice(prefix().length)),
  }
}
export type ResumableJob = Pick<ReturnType<typeof resumableJob<object>>, 'pendingIds' | 'resume'>
