import { setImmediate as nextTurn } from 'node:timers/promises'
import {
  isDiabetesClaimRow,
  isOxygenClaimRow,
  koreanDate,
  saveCrawledClaimsRequest,
  type AutoCrawlRequest,
  type AutoCrawlStatus,
  type ClaimTab,
  type CrawlData,
  type CrawledClaimRecord,
  type CrawlResult,
  type CrawlTask,
} from '@bridge'
import { isRefusal } from '@bridge/server/path'
import { apiBase } from '../central-server'
import { send } from '../channels'
import { log } from '../log'
import { request as exchange } from '../server-requests/http'
import { keepSecret, messageOf } from './common/redact'
import { crawlers } from './crawlers'

const CATEGORY = 'auto-crawl'

function report(status: AutoCrawlStatus['status'], message: string, extra: Partial<AutoCrawlStatus> = {}) {
  try {
    send('auto-crawling-result', { status, message, ...extra })
  } catch (error) {
    log.warn('AutoCrawling', '진행 상태 전송 실패:', messageOf(error))
  }
}

/** Outcome of a lookup, as reported to the page. */
interface Outcome {
  success: boolean
  /** The step that failed: the lookup or saving its rows. */
  failed?: '조회' | '저장'
  error?: string
}

function reportDone(status: AutoCrawlStatus['status'], subject: string, outcome: Outcome) {
  const { success, failed = '조회', error = '알 수 없는 오류' } = outcome
  if (success) report(status, `${subject} 조회/저장 완료`, { success })
  else report(status, `${subject} ${failed} 실패: ${error}`, { success, error })
}

/** Refreshes a company's records with up to four lookups. Each is saved with that company's token. */
class BackgroundCrawl {
  private readonly stop = new AbortController()
  private readonly today = koreanDate()
  private readonly year = this.today.slice(0, 4)

  constructor(private readonly request: AutoCrawlRequest) {}

  abort() {
    this.stop.abort()
  }

  async run() {
    const { companyFeatures = [] } = this.request
    const from = `${this.year}-01-01`
    report('started', '자동 크롤링을 시작합니다...')
    try {
      report('check-claim-start', `산소발생기 청구내역 조회 시작 (${from} ~ ${this.today})`)
      reportDone('check-claim-done', '산소발생기 청구내역', await this.oxygenHistory(from))

      report('claim-list-start', '청구위임내역 조회 시작')
      const delegations = await this.lookUp('check-claim', 'claimlist', { targetTab: 'claim-list' })
      reportDone('claim-list-done', '청구위임내역', await this.save(delegations, 'claim-list', 'claimData2'))

      if (companyFeatures.includes('assistive')) {
        report('assistance-claim-start', '보장구 청구내역 조회 시작')
        const range = { startDate: from, endDate: this.today }
        const devices = await this.lookUp('assistance-check-claim', 'assistance', range)
        reportDone(
          'assistance-claim-done',
          '보장구 청구내역',
          await this.save(devices, 'prosthetic', 'claimData'),
        )
      }

      report('monthly-claim-start', `${this.year}년 월별 청구금액 조회 시작`)
      await this.monthlyAmounts()
      report('completed', '자동 크롤링이 완료되었습니다.')
    } catch (error) {
      const text = messageOf(error)
      log.error('AutoCrawling', '자동 크롤링 실패:', text)
      report('error', `자동 크롤링 중 오류가 발생했습니다: ${text}`, { error: text })
    } finally {
      await crawlers.closeCategory(CATEGORY)
    }
  }

  /** Each lookup needs a new browser: the portal fails on pages that the last one left open. */
  private async lookUp(type: string, name: string, fields: Partial<CrawlTask>): Promise<CrawlResult> {
    await crawlers.closeCategory(CATEGORY)
    const { certificateName, cert_password, branchId } = this.request
    const task = { type, claimId: `auto_${name}_${Date.now()}`, certificateName, cert_password, branchId }
    const { signal } = this.stop
    const result = await crawlers.runTaskForType(CATEGORY, { ...task, ...fields }, type, {
      headless: true,
      signal,
    })
    if (signal.aborted) throw new Error('사용자가 크롤링을 중지했습니다.')
    return result
  }

  private async oxygenHistory(from: string): Promise<Outcome> {
    const range = { startDate: from, endDate: this.today, targetTab: 'oxygen' as const }
    const history = await this.lookUp('check-claim', 'check', range)
    const outcome = await this.save(history, 'oxygen', 'claimData', isOxygenClaimRow)
    if (history.success && this.request.companyFeatures?.includes('diabetes')) {
      const diabetes = await this.save(history, 'diabetes', 'claimData', isDiabetesClaimRow)
      if (diabetes.success) report('diabetes-claim-done', '당뇨 청구내역 저장 완료', { success: true })
    }
    return outcome
  }

  /** Saves the rows of a lookup. An empty list is never sent: it would delete the stored rows. */
  private async save(
    result: CrawlResult,
    tab: ClaimTab,
    list: 'claimData' | 'claimData2',
    belongs: (row: CrawledClaimRecord) => boolean = () => true,
  ): Promise<Outcome> {
    if (!result.success) return { success: false, error: result.error }
    const found = (result.data as CrawlData | undefined)?.[list]
    if (!Array.isArray(found)) return { success: false, error: '공단 응답에 목록이 없습니다.' }
    const rows = found.filter(belongs)
    const body = saveCrawledClaimsRequest(this.request.companyKey ?? '', tab, rows)
    return rows.length ? this.post('/saveCrawledClaims', body, SAVE_LABELS[tab]) : { success: true }
  }

  private async monthlyAmounts() {
    const result = await this.lookUp('monthly-claim-amount', 'monthly', { startDate: `${this.year}0101` })
    const monthlyAmounts = (result.data as CrawlData | undefined)?.monthlyAmounts
    if (!result.success || !monthlyAmounts?.length) return
    const body = { companykey: this.request.companyKey, year: Number(this.year), monthlyAmounts }
    await this.post('/saveMonthlyNhisAmount', body, '월별 청구금액')
  }

  private async post(path: string, body: object, label: string): Promise<Outcome> {
    const { token, companyKey } = this.request
    if (!token || !companyKey) return { success: true }
    try {
      const { data } = await exchange(apiBase() + path, {
        method: 'POST',
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
        body: JSON.stringify(body),
        timeout: 30_000,
      })
      const reply = (data ?? {}) as { message?: string }
      if (isRefusal(reply)) throw new Error(reply.message || '서버가 저장을 거부했습니다.')
      return { success: true }
    } catch (error) {
      const text = messageOf(error)
      log.warn('AutoCrawling', `${label} 저장 실패 (무시):`, text)
      return { success: false, failed: '저장', error: text }
    }
  }
}

const SAVE_LABELS: Record<ClaimTab, string> = {
  oxygen: '산소발생기 청구내역',
  diabetes: '당뇨 청구내역',
  'claim-list': '청구위임내역',
  prosthetic: '보장구 청구내역',
}

const queue: AutoCrawlRequest[] = []
let current: { crawl: BackgroundCrawl; ended: Promise<void> } | null = null
let isWorking = false

async function runQueue() {
  isWorking = true
  await nextTurn()
  for (let request = queue.shift(); request; request = queue.shift()) {
    const crawl = new BackgroundCrawl(request)
    current = { crawl, ended: crawl.run() }
    await current.ended
    current = null
  }
  isWorking = false
}

/** Refreshes a company's records after a sign-in. Refreshes run one after the other. */
export function startAutoCrawling(request: AutoCrawlRequest) {
  const { certificateName, cert_password, token } = request
  if (!certificateName || !cert_password)
    return { success: false as const, error: '인증서 정보가 없어 자동 크롤링을 건너뜁니다.' }
  const missing = crawlers.checkCrawlerModules()
  if (missing) return missing as CrawlResult & { success: false; error: string }
  keepSecret(cert_password, token)
  queue.push(request)
  if (!isWorking) void runQueue()
  return { success: true as const, message: '자동 크롤링이 백그라운드에서 시작되었습니다.' }
}

/** Stops the current refresh and discards waiting ones. False if none is in progress. */
export async function stopBackgroundCrawl(): Promise<boolean> {
  queue.length = 0
  if (!current) return false
  current.crawl.abort()
  await current.ended
  return true
}
