import type { AutoCrawlRequest } from '@bridge/index'
import { onScopeDispose, ref } from 'vue'
import { $globalState, ask, desktop, isGuest, revealText, todayInKorea } from '@/core'
import {
  crawlFailed,
  crawlNotice,
  lastCrawls,
  PENDING_CRAWL,
  requestAutoCrawl,
  type CrawlNotice,
} from './auto-crawl'

const LOG = '[AutoCrawling-Header]'
const PENDING_VALID_MS = 600_000
const LAST_DAY = 'lastAutoCrawling'
const CHECK_MS = 30 * 60_000

type PendingCrawl = AutoCrawlRequest & { skipped?: boolean; reason?: string; timestamp: number }

/** Starts the insurer queries after a login, else once a day, and reports their progress. */
export function useAutoCrawl() {
  const notice = ref<CrawlNotice | null>(null)
  let clearing: ReturnType<typeof setTimeout> | undefined

  function show(next: CrawlNotice | null) {
    notice.value = next
    clearTimeout(clearing)
    if (next?.clearAfter) clearing = setTimeout(() => (notice.value = null), next.clearAfter)
  }

  async function checkAndStartAutoCrawling(): Promise<void> {
    const host = desktop()
    const parked = localStorage.getItem(PENDING_CRAWL)
    if (!host?.startAutoCrawling || !parked) return
    localStorage.removeItem(PENDING_CRAWL)
    localStorage.setItem(LAST_DAY, todayInKorea())
    try {
      const request = JSON.parse(parked) as PendingCrawl
      if (Date.now() - request.timestamp > PENDING_VALID_MS) {
        return console.log(`${LOG} 대기 데이터 만료, 삭제`)
      }
      if (request.skipped) {
        console.log(`${LOG} 인증서 정보 없음:`, request.reason)
        return show(crawlFailed(request.reason || '인증서 정보가 없습니다'))
      }
      if (await checkAlreadyCrawledToday(request.companyKey)) {
        console.log(`${LOG} 오늘 이미 크롤링 완료, 스킵`)
        const company = { companykey: request.companyKey }
        await ask('POST /logCrawlingSkipped', company, { silent: true }).catch(() => {})
        return
      }
      show({ status: 'started', text: '자동 크롤링 시작 중...' })
      const answer = await host.startAutoCrawling({
        certificateName: request.certificateName,
        cert_password: await revealText(request.cert_password ?? ''),
        branchId: request.branchId,
        companyKey: request.companyKey,
        token: await revealText(request.token ?? ''),
        companyFeatures: request.companyFeatures ?? [],
      })
      if (answer.success) return
      console.error(`${LOG} 자동 크롤링 시작 실패:`, answer.error)
      show(crawlFailed(answer.error || '크롤링 시작 실패'))
    } catch (error) {
      console.error(`${LOG} 자동 크롤링 실행 실패:`, (error as Error).message)
      show(crawlFailed('크롤링 시작 중 오류'))
    }
  }

  async function startOnNewDay(): Promise<void> {
    const { company_certificate_id: name, company_certificate_pw: password } = $globalState
    if (isGuest() || !name || !password || localStorage.getItem(LAST_DAY) === todayInKorea()) return
    await requestAutoCrawl()
    await checkAndStartAutoCrawling()
  }

  const host = desktop()
  if (host?.onAutoCrawlingResult) {
    const stop = host.onAutoCrawlingResult((event) => show(crawlNotice(event, notice.value)))
    onScopeDispose(stop)
    void checkAndStartAutoCrawling()
    const clock = setInterval(startOnNewDay, CHECK_MS)
    onScopeDispose(() => clearInterval(clock))
  }
  onScopeDispose(() => clearTimeout(clearing))
  return { notice }
}

/** False if the server does not respond: the queries then run. */
async function checkAlreadyCrawledToday(companykey?: number | string): Promise<boolean> {
  const today = todayInKorea()
  const options = { silent: true, silentUnauthorized: true }
  const unknown = () => ({ data: null })
  const year = Number(today.slice(0, 4))
  const [oxygen, delegation, months] = await Promise.all([
    ask('GET /getLastOxygenCrawlAt', { companykey }, options).catch(unknown),
    ask('GET /getLastDelegationCrawlAt', { companykey }, options).catch(unknown),
    ask('GET /getMonthlyNhisAmount', { companykey, year }, options).catch(unknown),
  ])
  const last = lastCrawls(today, {
    oxygen: oxygen.data?.lastCrawledAt,
    delegation: delegation.data?.lastCrawledAt,
    months: months.data,
  })
  console.log(
    `${LOG} KST 오늘: ${today}, 산소발생기: ${last.oxygen}, 청구위임: ${last.delegation}, 월별금액: ${last.monthly}`,
  )
  return last.complete
}
