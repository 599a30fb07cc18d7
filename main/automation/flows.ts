import type { CrawlProgress, CrawlResult, CrawlTask, CrawlTaskType, PrewarmRequest } from '@bridge'

/** What a run gets besides its task. */
export interface FlowRun {
  /** Aborted when the user stops this run. A run that still waits for its turn must end, too. */
  signal: AbortSignal
  /** Reports progress to the page. Never throws. */
  progress(event: CrawlProgress): void
  /** A claim calls it right before it presses the send button. If it rejects, the claim must not be sent. */
  beforeSend(): Promise<void>
}

/** One of the program's own automations. Its module is loaded with the first task. */
export interface Flow {
  /**
   * Resolves also when it fails: with `cancelled: true` after a stop, and with `outcome: 'refused'` and `portalSaid` if
   * the insurer has rejected the claim.
   */
  run(task: CrawlTask, run: FlowRun): Promise<CrawlResult>
  /** Signs in ahead of the first claim. The dispatcher does not wait for it. */
  prewarm?(request: PrewarmRequest, run: Pick<FlowRun, 'signal'>): Promise<unknown>
  /** Closes a window that a failed run left open for the user to see. Called when the user presses stop. */
  closeLeftovers?(): Promise<void>
}

interface FlowEntry {
  types: readonly CrawlTaskType[]
  load(): Promise<Flow>
}

const entries = new Map<string, () => Promise<Flow>>()
const loaded = new Set<Flow>()

/**
 * Adds a flow to the dispatcher, which loads it on first use:
 * `registerFlow({ types: ['diabetes-claim'], load: async () => (await import('./diabetes/claim')).diabetesClaim })`
 * The program's flows are listed in `builtin-flows.ts`.
 */
export function registerFlow({ types, load }: FlowEntry) {
  let flow: Promise<Flow> | undefined
  const once = () =>
    (flow ??= load().then(
      (ready) => {
        loaded.add(ready)
        return ready
      },
      (error) => {
        flow = undefined
        throw error
      },
    ))
  for (const type of types) entries.set(type, once)
}

export async function flowFor(type: string): Promise<Flow | undefined> {
  return entries.get(type)?.()
}

/** Flows that were used since the start. The others have nothing to stop or close. */
export const loadedFlows = (): Flow[] => [...loaded]

const closers = new Set<() => Promise<unknown> | void>()

/** Registers how to close a browser when the program quits. The returned function undoes this. */
export function closeAtQuit(close: () => Promise<unknown> | void) {
  closers.add(close)
  return () => void closers.delete(close)
}

/** Closes every automation browser and ignores failures. */
export async function closeAutomationBrowsers() {
  await Promise.allSettled([...closers].map(async (close) => close()))
}
