import type { CrawlProgress, CrawlResult, CrawlTask, CrawlTaskType, PrewarmRequest } from '@bridge'

/** What a run gets besides its task. */
export interface FlowRun {
  /** Aborted when the user stops exactly this run; a run that still waits for its turn must end too. */
  signal: AbortSignal
  /** Tells the page what the run is doing; never fails. */
  progress(event: CrawlProgress): void
  /**
   * A claim calls it right before it presses the button that sends. Throws when that cannot be written down: then it
   * must not be pressed.
   */
  sending(): void
}

/** One of the program's own automations. Its module is loaded when the first task needs it. */
export interface Flow {
  /**
   * Answers a record for every failure; a stopped run answers `cancelled: true` with its text. A claim that the insurer
   * has turned down answers `outcome: 'refused'` with `portalSaid`.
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

/** Flows that have been used since the start; the others hold nothing that could be stopped or closed. */
export const loadedFlows = (): Flow[] => [...loaded]

const closers = new Set<() => Promise<unknown> | void>()

/** Whoever opens a browser says here how to close it when the program quits. Returns the function that takes it back. */
export function closeAtQuit(close: () => Promise<unknown> | void) {
  closers.add(close)
  return () => void closers.delete(close)
}

/** Closes every automation browser; failures are of no interest at that moment. */
export async function closeAutomationBrowsers() {
  await Promise.allSettled([...closers].map(async (close) => close()))
}
