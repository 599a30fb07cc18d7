import { companyKey } from './global-state'
import { mayBeCarriedOut } from './http/write'
import { protectText, revealText } from './session/secrets'

/** Does one thing and answers what later steps need to know. `isAgain`: it was begun before, and may have been done. */
export type Step<Work> = (work: Work, isAgain: boolean) => Promise<Partial<Work> | void>

interface Kept {
  /** The step that comes next. */
  next: number
  work: string
}

/**
 * Several writes that are one act, such as a new end and the payment for it: steps over one plain record. It is kept before
 * the first step, so that whatever comes between, the rest is done by `goOn`, and by the next start of the program (see
 * `app/acts.ts`). `of` says whose act it is, an order's number for instance, which has one at a time.
 *
 *     export const extension = act<Extension>('extension', [moveEnd, notePayment])
 *     await extension.run(orderId, { orderId, end, ... })
 *
 * The record outlives the user on this computer. One that tells of people is `personal`: it is kept protected, and lost when
 * the user signs out.
 */
export function act<Work extends object>(name: string, steps: readonly Step<Work>[], kind?: 'personal') {
  const prefix = () => `act_${name}_${companyKey()}_`
  const underWay = new Map<string, Promise<Work | null>>()

  const store = (key: string, kept: Kept) => localStorage.setItem(key, JSON.stringify(kept))
  const written = (work: Work) => (kind ? protectText(JSON.stringify(work)) : JSON.stringify(work))
  const keptAt = (key: string) => JSON.parse(localStorage.getItem(key) ?? 'null') as Kept | null
  async function workIn(kept: Kept): Promise<Work> {
    return JSON.parse(kind ? await revealText(kept.work) : kept.work)
  }

  async function perform(key: string, kept: Kept, isAgain: boolean): Promise<Work> {
    let work = await workIn(kept)
    for (let at = kept.next; at < steps.length; at++) {
      try {
        const found = await steps[at](work, isAgain && at === kept.next)
        // Before anything else: what is done must not be done again.
        kept = { ...kept, next: at + 1 }
        store(key, kept)
        if (found) {
          work = { ...work, ...found }
          store(key, (kept = { ...kept, work: await written(work) }))
        }
      } catch (error) {
        // Nothing has been done, and nothing is left to do.
        if (at === 0 && !mayBeCarriedOut(error)) localStorage.removeItem(key)
        throw error
      }
    }
    localStorage.removeItem(key)
    return work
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
    /** Rejects with what stopped it. Nothing is left of one whose first step was refused. */
    async run(of: number | string, work: Work): Promise<Work> {
      const key = prefix() + of
      const ended = await once(key, async () => {
        const kept = { next: 0, work: await written(work) }
        store(key, kept)
        return perform(key, kept, false)
      })
      return ended ?? work
    },
    /** What was begun for this one and has not ended. */
    async begun(of: number | string): Promise<Work | null> {
      const kept = keptAt(prefix() + of)
      return kept && workIn(kept).catch(() => null)
    },
    /** Does the rest; null where there is none. */
    goOn(of: number | string): Promise<Work | null> {
      const key = prefix() + of
      return once(key, async () => {
        const kept = keptAt(key)
        return kept && perform(key, kept, true)
      })
    },
    /** Whose acts have not ended. */
    left: (): string[] =>
      Object.keys(localStorage)
        .filter((key) => key.startsWith(prefix()))
        .map((key) => key.slice(prefix().length)),
  }
}
export type Act = Pick<ReturnType<typeof act<object>>, 'left' | 'goOn'>
