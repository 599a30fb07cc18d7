import type { CrawlProgress, CrawlResult, CrawlTask } from '@bridge'

/*
 * What the program calls on the crawler scripts. They are delivered separately; each file below lies directly in
 * the scripts' folder and is loaded with `require`.
 */

/** Tells a run how to start its browser. */
export interface RunOptions {
  headless?: boolean
}

/** logStreamer.js exports `getStreamer()`, which answers this or null: the road of the scripts' log to the server. */
export interface LogStreamer {
  setApiUrl(url: string): void
  setBranchId(id: string): void
  flush?(): Promise<unknown> | void
}

interface ScriptDriver {
  getAllWindowHandles(): Promise<unknown[]>
}

/** webDriverManager.js exports this class. */
export interface ScriptBrowser {
  initialize(headless: boolean, options: RunOptions): Promise<unknown>
  getDriver(): ScriptDriver | null | undefined
  /** Answers a driver that works, starting the browser anew where needed. */
  getSafeDriver(headless: boolean, options: RunOptions): Promise<ScriptDriver>
  cleanup(): Promise<unknown>
}

/** crawlingManager.js exports this class as `CrawlingManager`. */
export interface ScriptRunner {
  driver: unknown
  isInitialized: boolean
  /** True while a task runs. */
  readonly isProcessing?: boolean
  setWebdriverManager(browser: ScriptBrowser): void
  executeCrawling(type: string, task: CrawlTask, options: RunOptions): Promise<CrawlResult>
  /** Stops the run and closes its browser. */
  cleanup(): Promise<unknown>
}

/** tempProfiles.js exports `cleanupStaleProfiles(options)`, which answers this. */
export interface ProfileCleanup {
  removed: number
  skipped: number
  inUse: number
}

declare global {
  /** Set by the program, called by the scripts: how far a run is. */
  var sendCrawlingProgress: ((progress: CrawlProgress) => void) | undefined
  /** Set by the program, called by the scripts: the portal refused the certificate. */
  var notifyNhisLoginFailed: ((failure?: { reason?: string }) => void) | undefined
}
