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

/** A look-up's outcome as the page hears it. */
interface Outcome {
  success: boolean
  /** What failed: the look-up or the saving of its rows. */
  failed?: '조회' | '저장'
  error?: string
}

function reportDone(status: AutoCrawlStatus['status'], subject: string, outcome: Outcome) {
  const { success, failed = '조회', error = '알 수 없는 오류' } = outcome
  if (success) report(status, `${subject} 조회/저장 완료`, { success })
  else report(status, `${subject} ${failed} 실패: ${error}`, { success, error })
}

/** One refresh of a company's records: four look-ups, one after the other, each saved with that company's token. */
class BackgroundCrawl {
  private readonly stop = new AbortController()
  private readonly today = koreanDate()
  private readonly year = this.today.slice(0, 4)

  constructor(private readonly given: AutoCrawlRequest) {}

  abort() {
    this.stop.abort()
  }

  async run() {
    const { companyFeatures = [] } = this.given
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
      await crawlers.drop(CATEGORY)
    }
  }

  /** Each look-up starts in a fresh browser: the portal's pages don't forgive what the last one left. */
  private async lookUp(type: string, name: string, fields: Partial<CrawlTask>): Promise<CrawlResult> {
    await crawlers.drop(CATEGORY)
    const { certificateName, cert_password, branchId } = this.given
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
    if (history.success && this.given.companyFeatures?.includes('diabetes')) {
      const diabetes = await this.save(history, 'diabetes', 'claimData', isDiabetesClaimRow)
      if (diabetes.success) report('diabetes-claim-done', '당뇨 청구내역 저장 완료', { success: true })
    }
    return outcome
  }

  /** Saves the rows of a look-up. An empty list would clear what is stored, so none is ever sent. */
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
    const body = saveCrawledClaimsRequest(this.given.companyKey ?? '', tab, rows)
    return rows.length ? this.post('/saveCrawledClaims', body, SAVE_LABELS[tab]) : { success: true }
  }

  private async monthlyAmounts() {
    const result = await this.lookUp('monthly-claim-amount', 'monthly', { startDate: `${this.year}0101` })
    const monthlyAmounts = (result.data as CrawlData | undefined)?.monthlyAmounts
    if (!result.success || !monthlyAmounts?.length) return
    const body = { companykey: this.given.companyKey, year: Number(this.year), monthlyAmounts }
    await this.post('/saveMonthlyNhisAmount', body, '월별 청구금액')
  }

  private async post(path: string, body: object, label: string): Promise<Outcome> {
    const { token, companyKey } = this.given
    if (!token || !companyKey) return { success: true }
    try {
      const { data } = await exchange(apiBase() + path, {
        method: 'POST',
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
        body: JSON.stringify(body),
        timeout: 30_000,
      })
      const reply = data as { success?: boolean; message?: string } | null
      if (reply?.success === false) throw new Error(reply.message || '서버가 저장을 거부했습니다.')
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

const waiting: AutoCrawlRequest[] = []
let current: { crawl: BackgroundCrawl; ended: Promise<void> } | null = null
let working = false

async function workOff() {
  working = true
  await nextTurn()
  for (let request = waiting.shift(); request; request = waiting.shift()) {
    const crawl = new BackgroundCrawl(request)
    current = { crawl, ended: crawl.run() }
    await current.ended
    current = null
  }
  working = false
}

/** Refreshes a company's records after a sign-in. A second sign-in waits until the first one's refresh has ended. */
export function startAutoCrawling(request: AutoCrawlRequest) {
  const { certificateName, cert_password, token } = request
  if (!certificateName || !cert_password)
    return { success: false as const, error: '인증서 정보가 없어 자동 크롤링을 건너뜁니다.' }
  const missing = crawlers.checkCrawlerModules()
  if (missing) return missing as CrawlResult & { success: false; error: string }
  keepSecret(cert_password, token)
  waiting.push(request)
  if (!working) void workOff()
  return { success: true as const, message: '자동 크롤링이 백그라운드에서 시작되었습니다.' }
}

/** Ends the refresh that is running and those that wait; false when there is none. */
export async function stopBackgroundCrawl(): Promise<boolean> {
  waiting.length = 0
  if (!current) return false
  current.crawl.abort()
  await current.ended
  return true
}
