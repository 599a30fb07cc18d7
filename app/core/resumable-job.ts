import { companyKey } from './global-state'
import { RefusedPayload } from './http/error'
import { isOutcomeUnknown } from './http/write'

/** Does one thing and answers what later steps need to know. `isAgain`: it was begun before, and may have been done. */
type Step<Work> = (work: Work, isAgain: boolean) => Promise<Partial<Work> | void>

interface Kept<Work> {
  /** The step that comes next. */
  next: number
  work: Work
}

/**
 * Several writes that are one act, such as a new end and the payment for it: steps over one plain record. It is kept before
 * the first step, so that whatever comes between, the rest is done by `goOn`, and by the next start of the program (see
 * `app/acts.ts`). `of` says whose act it is, an order's number for instance, which has one at a time.
 *
 *     export const extension = act<Extension>('extension', [moveEnd, notePayment])
 *     await extension.run(orderId, { orderId, end, ... })
 *
 * The record outlives the user on this computer, so it tells of nobody by name.
 */
export function resumableJob<Work extends object>(name: string, steps: readonly Step<Work>[]) {
  const prefix = () => `act_${name}_${companyKey()}_`
  const underWay = new Map<string, Promise<Work | null>>()

  const store = (key: string, kept: Kept<Work>) => localStorage.setItem(key, JSON.stringify(kept))
  const keptAt = (key: string) => JSON.parse(localStorage.getItem(key) ?? 'null') as Kept<Work> | null

  /** Does what is kept there and has not been done. */
  async function perform(key: string, isAgain: boolean): Promise<Work | null> {
    for (let kept = keptAt(key); kept; isAgain = false) {
      const { next, work } = kept
      if (next === steps.length) {
        localStorage.removeItem(key)
        return work
      }
      const found = await steps[next](work, isAgain).catch((error) => {
        // Nothing has been done, and nothing is left to do.
        if (next === 0 && !isOutcomeUnknown(error)) localStorage.removeItem(key)
        throw error
      })
      kept = { next: next + 1, work: { ...work, ...(found as Partial<Work>) } }
      store(key, kept)
    }
    return null
  }

  /** One at a time, in all windows: a second press means the same act. */
  function once(key: string, work: () => Promise<Work | null>): Promise<Work | null> {
    const locks = globalThis.navigator?.locks
    const inTurn = async () => (locks ? await locks.request(key, work) : work())
    const running = underWay.get(key) ?? inTurn().finally(() => underWay.delete(key))
    underWay.set(key, running)
    return running
  }

  return {
    /**
     * Rejects with what stopped it. Nothing is left of one whose first step was refused. One that another window has left
     * unfinished is not written over.
     */
    async run(of: number | string, work: Work): Promise<Work> {
      const key = prefix() + of
      const ended = await once(key, async () => {
        if (keptAt(key)) throw new RefusedPayload('먼저 시작한 작업이 아직 끝나지 않았습니다.')
        store(key, { next: 0, work })
        return perform(key, false)
      })
      return ended ?? work
    },
    /** What was begun for this one and has not ended. */
    pending: (of: number | string): Work | null => keptAt(prefix() + of)?.work ?? null,
    /** Does the rest; null where there is none. */
    resume(of: number | string): Promise<Work | null> {
      const key = prefix() + of
      return once(key, () => perform(key, true))
    },
    /** Whose acts have not ended. */
    pendingIds: (): string[] =>
      Object.keys(localStorage)
        .filter((key) => key.startsWith(prefix()))
        .map((key) => key.slice(prefix().length)),
  }
}
export type ResumableJob = Pick<ReturnType<typeof resumableJob<object>>, 'pendingIds' | 'resume'>
