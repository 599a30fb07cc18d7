import type { AutoCrawlStatus } from '@bridge/index'
import { $globalState, companyKey, protectText, storedToken } from '@/core'

export const PENDING_CRAWL = 'pendingAutoCrawling'

/** Stores the request for the daily insurer queries, which the header starts. */
export async function requestAutoCrawl(): Promise<void> {
  try {
    const { company_certificate_id: name, company_certificate_pw: password, company_features } = $globalState
    const request =
      name && password
        ? {
            certificateName: name,
            cert_password: await protectText(password),
            branchId: String(companyKey()),
            companyKey: companyKey(),
            token: await protectText(storedToken() ?? ''),
            companyFeatures: company_features,
          }
        : { skipped: true, reason: '인증서 정보가 등록되지 않았습니다.' }
    localStorage.setItem(PENDING_CRAWL, JSON.stringify({ ...request, timestamp: Date.now() }))
  } catch (error) {
    console.error('[AutoCrawling] 자동 크롤링 트리거 실패:', (error as Error).message)
  }
}

/** Header notice about the insurer queries that run in the background after a sign-in. */
export interface CrawlNotice {
  status: string
  text: string
  /** Milliseconds until the notice disappears. */
  clearAfter?: number
}

export const crawlFailed = (text: string): CrawlNotice => ({ status: 'error', text, clearAfter: 5000 })

const texts: Partial<Record<AutoCrawlStatus['status'], string>> = {
  started: '자동 크롤링 준비 중...',
  'check-claim-start': '산소발생기 청구내역 조회 중...',
  'claim-list-start': '청구위임내역 조회 중...',
  'assistance-claim-start': '보장구 청구내역 조회 중...',
  'monthly-claim-start': '월별 청구금액 조회 중...',
}
const subjects: Partial<Record<AutoCrawlStatus['status'], string>> = {
  'check-claim-done': '산소발생기 청구내역',
  'claim-list-done': '청구위임내역',
  'assistance-claim-done': '보장구 청구내역',
  'diabetes-claim-done': '당뇨 청구내역',
}

/** The notice after a host event. An unknown event only changes the text. */
export function crawlNotice(event: AutoCrawlStatus, current: CrawlNotice | null): CrawlNotice | null {
  const { status, message, success } = event
  if (status === 'completed') return { status, text: '자동 크롤링 완료!', clearAfter: 60_000 }
  if (status === 'error') return crawlFailed('크롤링 오류 발생')
  const subject = subjects[status]
  const text = subject ? `${subject} 조회 ${success === false ? '실패' : '완료'}` : texts[status]
  if (text) return { status, text }
  return current && { ...current, text: message || '' }
}

const dayOf = (time: unknown) => /^\d{4}-\d{2}-\d{2}/.exec(String(time ?? ''))?.[0] ?? null

/** The days on which the insurer's records were last fetched; `complete` when all three sets are from today. */
export function lastCrawls(
  today: string,
  last: { oxygen?: unknown; delegation?: unknown; months?: unknown },
) {
  const months = Array.isArray(last.months) ? last.months : []
  const newest = months.map((row) => String(row?.crawled_at ?? '')).sort()
  const [oxygen, delegation] = [dayOf(last.oxygen), dayOf(last.delegation)]
  const monthly = dayOf(newest.at(-1)) === today
  return { oxygen, delegation, monthly, complete: monthly && oxygen === today && delegation === today }
}
