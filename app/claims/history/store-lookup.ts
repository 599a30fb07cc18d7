/*
 * Turns the result of a finished look-up into stored history and a message to the user. The type
 * of the run decides the tab, the tab decides which list of the result is used, and monthly
 * amounts take their own path. Both paths first check that the look-up succeeded, contains its
 * list and belongs to the company now signed in. Only then do they save, and what could not be
 * saved goes back to the caller.
 */
import {
  isDiabetesClaimRow,
  isOxygenClaimRow,
  saveCrawledClaimsRequest,
  type ClaimTab,
  type CrawlData,
  type CrawledClaimRecord,
  type CrawlResult,
  type MonthlyNhisAmount,
  type RunningCrawl,
} from '@bridge/index'
import { $format, $notify, ask, companyKey, failureReason, hasFeature, todayInKorea } from '@/core'
import type { HistoryTab } from './history-row'

/** What the host knows of a look-up after a page reload. */
export type Lookup = Pick<RunningCrawl, 'type' | 'targetTab' | 'startDate' | 'endDate' | 'companyKey'>

/**
 * Filled only after a failed save: `rows` by a look-up of claims, `amounts` by one of monthly
 * sums.
 */
export interface Unsaved {
  rows?: CrawledClaimRecord[]
  amounts?: MonthlyNhisAmount[]
}

export const LOOKUP_LABELS: Record<ClaimTab, string> = {
  'claim-list': '청구위임내역',
  oxygen: '산소 청구내역',
  diabetes: '당뇨 청구내역',
  prosthetic: '보장구 청구내역',
}

/** The tab for which a run fetches rows; null for other runs. */
export function crawlTabOfTask({ type, targetTab }: Pick<Lookup, 'type' | 'targetTab'>): HistoryTab | null {
  // These two types stand for one tab each. Only "check-claim" depends on `targetTab`, and without
  // one it counts as oxygen.
  if (type === 'monthly-claim-amount') return 'monthly'
  if (type === 'assistance-check-claim') return 'prosthetic'
  return type === 'check-claim' ? ((targetTab as ClaimTab | null) ?? 'oxygen') : null
}

/**
 * A start date of "2025-03-01" gives 2025; without a start date the current year in Korea is used.
 */
export const yearOf = ({ startDate }: Lookup): number => Number((startDate ?? todayInKorea()).slice(0, 4))

const dataOf = (result: CrawlResult) => (result.data ?? {}) as CrawlData

/** A missing list is a failure, not an empty list. */
const hasList = (tab: ClaimTab, result: CrawlResult) =>
  Array.isArray(tab === 'claim-list' ? dataOf(result).claimData2 : dataOf(result).claimData)
/**
 * An oxygen or diabetes look-up can bring rows of both kinds in `claimData`, so they are filtered
 * by kind here.
 */
function rowsFor(tab: ClaimTab, result: CrawlResult): CrawledClaimRecord[] {
  const { claimData = [], claimData2 = [] } = dataOf(result)
  if (tab === 'claim-list') return claimData2
  if (tab === 'prosthetic') return claimData
  return claimData.filter(tab === 'oxygen' ? isOxygenClaimRow : isDiabetesClaimRow)
}

/** Why the result cannot be stored: a user of another company may have signed in meanwhile. */
function companyMismatch({ companyKey: owner }: Lookup): string | null {
  if (!companyKey()) return '로그인 정보가 없어 결과를 저장하지 못했습니다.'
  // The look-up holds the key as text, so the current key is converted before the strict
  // comparison.
  return owner === String(companyKey()) ? null : '다른 업체로 로그인되어 있어 결과를 저장하지 못했습니다.'
}

/** The reason for a failure to save; null after a success. */
async function saveErrorOf(saving: () => Promise<unknown>): Promise<string | null> {
  // Turns an exception into a text, so that callers can save something else or hand back the rows
  // after a failure.
  try {
    await saving()
    return null
  } catch (error) {
    console.error('[청구내역] 저장 실패:', (error as Error).message)
    return failureReason(error, '데이터 저장에 실패했습니다.')
  }
}

const post = (tab: ClaimTab, rows: CrawledClaimRecord[]) =>
  ask('POST /saveCrawledClaims', saveCrawledClaimsRequest(companyKey(), tab, rows), { silent: true })

/**
 * Stores the result of a look-up and reports it. An empty list is never sent: it would delete the tab's history. Returns
 * rows that could not be stored, so that the page can show them.
 */
export async function storeLookup(lookup: Lookup, result: CrawlResult): Promise<Unsaved | null> {
  const tab = crawlTabOfTask(lookup)
  if (tab === 'monthly') return storeMonthlyAmounts(lookup, result)
  if (!tab) return null

  const label = LOOKUP_LABELS[tab]
  const { startDate, endDate } = lookup
  const period = startDate && endDate && tab !== 'prosthetic' ? `${startDate} ~ ${endDate} · ` : ''
  const mismatch = companyMismatch(lookup)
  if (!result.success || !hasList(tab, result)) {
    const reason = result.error || (result.success ? '공단 응답에 목록이 없습니다.' : '알 수 없는 오류')
    // A failure is kept from a user of another company, since it concerns a look-up that is not
    // theirs.
    if (!mismatch) $notify('error', `${label} 조회 실패`, period + reason)
    return null
  }
  if (mismatch) {
    $notify('warning', `${label} 조회 완료 (저장 실패)`, mismatch)
    return null
  }
  const rows = rowsFor(tab, result)
  // Stays at the number of rows found unless the server returns the list it has stored.
  let count = rows.length
  const fault = await saveErrorOf(async () => {
    if (rows.length) count = (await post(tab, rows)).data?.length ?? count
  })
  // Diabetes rows that came along with an oxygen look-up are saved separately. This happens even
  // if saving the oxygen rows failed, and a failure here gives its own warning without changing
  // the result.
  const diabetes = tab === 'oxygen' && hasFeature('diabetes') ? rowsFor('diabetes', result) : []
  if (diabetes.length && (await saveErrorOf(() => post('diabetes', diabetes)))) {
    const text = `산소 조회에 함께 담긴 당뇨 청구내역 ${diabetes.length}건을 저장하지 못했습니다.`
    $notify('warning', '당뇨 청구내역 저장 실패', text)
  }
  if (fault) {
    const text = `${period}${rows.length}건을 조회했지만 저장하지 못했습니다. ${fault}`
    $notify('warning', `${label} 조회 완료 (저장 실패)`, text)
    return { rows }
  }
  if (rows.length) $notify('success', `${label} 조회 완료`, `${period}${count}건 저장`)
  else $notify('info', `${label} 조회 완료`, `${period}조회된 내역이 없습니다.`)
  return null
}

async function storeMonthlyAmounts(lookup: Lookup, result: CrawlResult): Promise<Unsaved | null> {
  const year = yearOf(lookup)
  const title = `${year}년 월별 청구금액 조회`
  const { monthlyAmounts, totalCount = 0, totalAmount = 0 } = dataOf(result)
  const mismatch = companyMismatch(lookup)
  if (!result.success || !Array.isArray(monthlyAmounts)) {
    if (!mismatch) $notify('error', `${title} 실패`, result.error || '공단 청구금액 조회에 실패했습니다.')
    return null
  }
  if (mismatch) {
    $notify('warning', `${title} 완료 (저장 실패)`, mismatch)
    return null
  }
  const found = `지급처리 ${$format.price(totalCount)}건 · ${$format.won(totalAmount)}`
  const fault = await saveErrorOf(async () => {
    // An empty list is not posted, yet it counts as a success, because `saveErrorOf` then has
    // nothing that could fail.
    if (monthlyAmounts.length)
      await ask('POST /saveMonthlyNhisAmount', { year, monthlyAmounts }, { silent: true })
  })
  if (!fault) {
    $notify('success', `${title} 완료`, found)
    return null
  }
  const lost = `${found} · 저장하지 못해 다시 열면 보이지 않습니다. ${fault}`
  $notify('warning', `${title} 완료 (저장 실패)`, lost)
  // Handed back so that the amounts can still be shown, although they are gone when the page is
  // opened again.
  return { amounts: monthlyAmounts }
}
