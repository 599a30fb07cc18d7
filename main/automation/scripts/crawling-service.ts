import { setTimeout as delay } from 'node:timers/promises'
import type { CrawlCategory, CrawlingStatus, CrawlResult, CrawlTask } from '@bridge'
import { CRAWL_TASK_TYPES } from '@bridge'
import { log } from '../../log'
import { keepSecret, messageOf, redact } from '../common/redact'
import { keepAwake } from '../keep-awake'
import type { RunOptions, ScriptBrowser, ScriptRunner } from './script-contract'
import { CRAWLER_MODULE_MISSING, CrawlerModuleMissing, ScriptModules } from './script-modules'
import { scriptsInstalled } from './staged-scripts'

const DRIVER_TIMEOUT_MS = 5_000
const CLEANUP_TIMEOUT_MS = 5_000
/** A stopped run has this time to return its own result. */
const GRACE_MS = 1_500

/** Tasks without certificate that are missing in `CRAWL_TASK_TYPES`, because no page sends them. */
const WITHOUT_CERTIFICATE = ['navigate-homepage', 'nhis-notice-price', 'nhis-notice-price-match']

const needsCertificate = (type: string) =>
  !WITHOUT_CERTIFICATE.includes(type) &&
  (CRAWL_TASK_TYPES as Record<string, { certificate: boolean }>)[type]?.certificate !== false

interface ScriptInstance {
  browser: ScriptBrowser
  runner: ScriptRunner
  /** Name of the certificate that is signed in. */
  certificate?: string
  ending?: Promise<boolean>
}

interface ScriptRun {
  headless?: boolean
  /** Aborted when the user stops this run. */
  signal?: AbortSignal
  /** Called if another run of the same category must end first. */
  onWait?(): void
  /** Called right before the script starts. If it rejects, the run ends. */
  onStart?(): Promise<void>
}

async function withTimeout<T>(limit: number, work: Promise<T>): Promise<T> {
  const timer = new AbortController()
  const late = delay(limit, undefined, { signal: timer.signal }).then(() => {
    throw new Error(`timeout: ${limit} ms`)
  })
  late.catch(() => {})
  return Promise.race([work, late]).finally(() => timer.abort())
}

const whenAborted = (signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    if (signal.aborted) resolve()
    else signal.addEventListener('abort', () => resolve(), { once: true })
  })

/** Messages of the scripts may quote what was typed into the portal. */
function withoutPersonalData(answer: CrawlResult): CrawlResult {
  const shown = { ...answer }
  for (const key of ['error', 'message', 'claimError'] as const)
    if (typeof shown[key] === 'string') shown[key] = redact(shown[key])
  return shown
}

const stoppedResult = (): CrawlResult => ({
  success: false,
  cancelled: true,
  error: '사용자가 크롤링을 중지했습니다.',
})

/** Runs tasks on the crawler scripts, with one browser per category and one task at a time in each. */
export class CrawlingService {
  private readonly instances = new Map<string, ScriptInstance>()
  private readonly queues = new Map<string, Promise<unknown>>()

  /** Tasks wait until the scripts are repaired and their earlier browsers have ended. */
  prepared: Promise<unknown> = Promise.resolve()

  constructor(readonly modules = new ScriptModules()) {}

  /** Null if the scripts can be loaded, else the result for the run that needs them. */
  checkCrawlerModules(extra: object = {}): CrawlResult | null {
    try {
      this.modules.ensureLoaded()
      return null
    } catch (error) {
      if (!(error instanceof CrawlerModuleMissing)) throw error
      const text = error.message
      return {
        success: false,
        claimSuccess: false,
        code: CRAWLER_MODULE_MISSING,
        error: text,
        message: text,
        ...extra,
      }
    }
  }

  /** Throws if the task has no type or no certificate. Every other failure is part of the result. */
  async runTaskForType(
    category: CrawlCategory,
    task: CrawlTask,
    type: string = task.type,
    run: ScriptRun = {},
  ): Promise<CrawlResult> {
    if (!type) throw new Error('크롤링 타입이 지정되지 않았습니다.')
    const claimId = task.claimId || task.claim_id || `unknown_${Date.now()}`
    const numbered = { ...task, claimId, claim_id: claimId }
    if (task.branchId && task.branchId !== 'UNKNOWN') this.setBranch(task.branchId)
    const certificate = task.certificateName || task.certificate_id
    const password = task.cert_password || task.certificate_pw
    if (needsCertificate(type) && !(certificate && password))
      throw new Error('공인인증서 아이디 또는 비밀번호가 없습니다.')
    await this.prepared
    await scriptsInstalled()
    const missing = this.checkCrawlerModules({ claimId, type })
    if (missing) return missing

    keepSecret(password, task.client_info?.resident_num, task.client_info?.resident_num2)
    const result = await this.runInTurn(category, run, () => this.execute(category, numbered, type, run))
    return { ...result, claimId, type }
  }

  private setBranch(id: string) {
    try {
      this.modules.streamer()?.setBranchId(id)
    } catch (error) {
      log.warn('CrawlingService', '브랜치 ID 설정 실패:', messageOf(error))
    }
  }

  private runInTurn(
    category: string,
    { signal, onWait }: ScriptRun,
    work: () => Promise<CrawlResult>,
  ): Promise<CrawlResult> {
    const before = this.queues.get(category)
    const mine = (async () => {
      if (before) {
        onWait?.()
        await Promise.race(signal ? [before, whenAborted(signal)] : [before])
      }
      return signal?.aborted ? stoppedResult() : work()
    })()
    const free = Promise.allSettled([before, mine])
    this.queues.set(category, free)
    void free.then(() => this.queues.get(category) === free && this.queues.delete(category))
    return mine
  }

  private async execute(
    category: string,
    task: CrawlTask,
    type: string,
    { headless, signal, onStart }: ScriptRun,
  ): Promise<CrawlResult> {
    const options: RunOptions = headless ? { headless: true } : {}
    const release = keepAwake()
    let instance: ScriptInstance | undefined
    const drive = async () => {
      instance = await this.initializeForType(category, options, task, signal)
      const { browser, runner } = instance
      runner.driver = await browser.getSafeDriver(false, options)
      runner.isInitialized = true
      if (signal?.aborted) {
        await this.endRun(category, instance)
        return stoppedResult()
      }
      await onStart?.()
      return runner.executeCrawling(type, task, options)
    }
    try {
      const work = drive()
      const end = async () => !instance || this.endRun(category, instance)
      const answer = await (signal ? Promise.race([work, this.stopWhenAborted(work, signal, end)]) : work)
      const success = Boolean(answer?.success)
      return {
        ...withoutPersonalData(answer),
        success,
        ...(signal?.aborted && !success && { cancelled: true }),
      }
    } catch (error) {
      const text = messageOf(error)
      log.error('CrawlingService', `${category} 크롤링 작업 실패:`, text)
      return { success: false, error: text, ...(signal?.aborted && { cancelled: true }) }
    } finally {
      release()
    }
  }

  /** Ends the run when the user stops it. The run may still return its own result within `GRACE_MS`. */
  private async stopWhenAborted(work: Promise<unknown>, signal: AbortSignal, end: () => Promise<boolean>) {
    await whenAborted(signal)
    // A run that can't be ended continues and returns its own result.
    if (!(await end())) await work
    await Promise.race([work, delay(GRACE_MS)])
    return stoppedResult()
  }

  /** Ends the run of an instance, which closes its browser. Later calls wait for the same end. */
  private endRun(category: string, instance: ScriptInstance): Promise<boolean> {
    instance.ending ??= (async () => {
      for (const part of [instance.runner, instance.browser]) {
        try {
          await withTimeout(CLEANUP_TIMEOUT_MS, part.cleanup())
          return true
        } catch (error) {
          log.warn('CrawlingService', `${category} 크롤링 중단 실패:`, messageOf(error))
        }
      }
      instance.ending = undefined
      return false
    })()
    return instance.ending
  }

  /** Returns the category's browser. Starts a new one if the old one doesn't respond or belongs to another company. */
  private async initializeForType(
    category: string,
    options: RunOptions,
    task: CrawlTask,
    signal?: AbortSignal,
  ): Promise<ScriptInstance> {
    const certificate = task.certificateName || task.certificate_id
    const existing = this.instances.get(category)
    if (existing) {
      const sameCompany = !certificate || !existing.certificate || certificate === existing.certificate
      if (sameCompany && !existing.ending && (await this.isAlive(existing))) {
        existing.certificate ??= certificate
        return existing
      }
      this.instances.delete(category)
      try {
        await withTimeout(CLEANUP_TIMEOUT_MS, existing.browser.cleanup())
      } catch (error) {
        log.warn('CrawlingService', `'${category}' 죽은 드라이버 정리 실패(무시):`, messageOf(error))
      }
    }
    const { Browser, Runner } = this.modules.ensureLoaded()
    const browser = new Browser()
    await browser.initialize(false, options)
    const runner = new Runner(category)
    runner.setWebdriverManager(browser)
    runner.driver = browser.getDriver()
    runner.isInitialized = true
    const instance: ScriptInstance = { browser, runner, certificate }
    // After a stop, the next run may already have set its own instance.
    if (!signal?.aborted) this.instances.set(category, instance)
    return instance
  }

  private async isAlive({ browser }: ScriptInstance) {
    try {
      const driver = browser.getDriver()
      return driver ? (await withTimeout(DRIVER_TIMEOUT_MS, driver.getAllWindowHandles())).length > 0 : false
    } catch {
      return false
    }
  }

  async closeCategory(category: CrawlCategory) {
    const instance = this.instances.get(category)
    if (!instance) return
    this.instances.delete(category)
    await this.close(category, instance)
  }

  private async close(category: string, instance: ScriptInstance) {
    await this.endRun(category, instance)
    try {
      await withTimeout(CLEANUP_TIMEOUT_MS, instance.browser.cleanup())
    } catch (error) {
      log.warn('CrawlingService', `${category} 인스턴스 정리 중 오류:`, messageOf(error))
    }
  }

  /** Closes all browsers of the scripts. The next task starts a new one. */
  async cleanup() {
    const open = [...this.instances]
    this.instances.clear()
    await Promise.all(open.map(([category, instance]) => this.close(category, instance)))
  }

  status(category?: string): CrawlingStatus {
    const stateOf = ({ runner }: ScriptInstance) => ({
      isRunning: runner.isProcessing ?? false,
      hasProcess: true,
    })
    const one = category && this.instances.get(category)
    if (one) return { ...stateOf(one), category }
    const instances = Object.fromEntries(
      [...this.instances].map(([name, instance]) => [name, stateOf(instance)]),
    )
    return { instances, anyRunning: Object.values(instances).some(({ isRunning }) => isRunning) }
  }
}
