import type { CrawlResult, CrawlTask } from '@bridge/index'
import { shallowReactive } from 'vue'
import { $globalState, $toast, companyKey, desktop, minuteInKorea, NO_CERTIFICATE } from '@/core'
import type { HistoryTab } from './history-row'
import { crawlTabOfTask, LOOKUP_LABELS, storeLookup, yearOf, type Lookup, type Unsaved } from './store-lookup'

/** Look-ups in progress, started by this page or by one before a reload. */
const running = shallowReactive(new Set<Lookup>())
const own = () => [...running].filter((lookup) => lookup.companyKey === String(companyKey()))

export const claimCrawling = {
  isBusy: (tab: HistoryTab): boolean => own().some((lookup) => crawlTabOfTask(lookup) === tab),
  /** Lists are looked up one at a time; monthly amounts can be looked up in parallel. */
  isListBusy: (): boolean => own().some((lookup) => crawlTabOfTask(lookup) !== 'monthly'),
  /** Returns a function that removes the look-up. */
  add(lookup: Lookup): () => void {
    running.add(lookup)
    return () => void running.delete(lookup)
  },
}

export interface Period {
  startDate: string
  endDate: string
}

/** Whether a look-up can start now; if not, the user sees the reason. */
export function mayLookUp(tab: HistoryTab): boolean {
  const { company_certificate_id: certificate, company_certificate_pw: password } = $globalState
  if (!certificate || !password) {
    $toast.info(tab === 'monthly' ? '공단 조회 불가' : '공단 청구조회 불가능', NO_CERTIFICATE)
  } else if (tab === 'monthly' ? claimCrawling.isBusy(tab) : claimCrawling.isListBusy()) {
    $toast.warning('크롤링 진행 중', '이미 청구내역 조회가 진행 중입니다.')
  } else if (!desktop()) {
    $toast.info('공단 조회 불가', '공단 조회는 데스크톱 프로그램에서만 할 수 있습니다.')
  } else return true
  return false
}

function taskOf(tab: HistoryTab, period?: Period): CrawlTask {
  const task = {
    certificateName: $globalState.company_certificate_id,
    cert_password: $globalState.company_certificate_pw,
    companykey: companyKey(),
    ...period,
  }
  if (tab === 'monthly') {
    const claimId = `monthly_claim_${period?.startDate.slice(0, 4)}_${Date.now()}`
    return { type: 'monthly-claim-amount', claimId, ...task }
  }
  if (tab === 'prosthetic') {
    return { type: 'assistance-check-claim', claimId: `assistance_check_claim_${minuteInKorea()}`, ...task }
  }
  return { type: 'check-claim', claimId: `check_claim_${minuteInKorea()}`, targetTab: tab, ...task }
}

/** Fetches a tab from the insurer, stores it and reports the result. Continues when the page is left. */
export async function lookUp(tab: HistoryTab, period?: Period): Promise<Unsaved | null> {
  if (!mayLookUp(tab)) return null
  const task = taskOf(tab, period)
  const lookup: Lookup = {
    type: task.type,
    targetTab: task.targetTab ?? null,
    startDate: task.startDate ?? null,
    endDate: task.endDate ?? null,
    companyKey: String(companyKey()),
  }
  const end = claimCrawling.add(lookup)
  try {
    const failed = (error: Error): CrawlResult => ({ success: false, error: error.message })
    const result = await desktop()!.startCrawling(task).catch(failed)
    if (result.success || !result.isBrowserClosed) return await storeLookup(lookup, result)
    const label = tab === 'monthly' ? `${yearOf(lookup)}년 월별 청구금액` : LOOKUP_LABELS[tab]
    const description = '공단 창이 닫혀 조회를 멈췄습니다. 다시 누르면 새 창으로 시작합니다.'
    $toast.info(`${label} 조회 중단`, description)
    return null
  } finally {
    end()
  }
}
