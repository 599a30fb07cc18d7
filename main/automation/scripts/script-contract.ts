import type { CrawlProgress, CrawlResult, CrawlTask } from '@bridge'

/*
 * The interface of the crawler scripts, which are delivered separately. Each file below is directly in the scripts'
 * folder and loaded with `require`.
 */

/** How to start the browser of a run. */
export interface RunOptions {
  headless?: boolean
}

/** logStreamer.js exports `getStreamer()`, which returns this or null. It sends the scripts' log to the server. */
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
  /** Returns a working driver, and restarts the browser if necessary. */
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

/** tempProfiles.js exports `cleanupStaleProfiles(options)`, which returns this. */
export interface ProfileCleanup {
  removed: number
  skipped: number
  inUse: number
}

declare global {
  /** Set by the program, called by the scripts to report progress. */
  var sendCrawlingProgress: ((progress: CrawlProgress) => void) | undefined
  /** Set by the program, called by the scripts if the portal refuses the certificate. */
  var notifyNhisLoginFailed: ((failure?: { reason?: string }) => void) | undefined
}
