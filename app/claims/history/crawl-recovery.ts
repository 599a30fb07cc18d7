import type { FinishedCrawl } from '@bridge/index'
import { desktop, emitPageEvent } from '@/core'
import { claimCrawling } from './lookups'
import { endReclaim } from './pending-reclaims'
import { crawlTabOfTask, storeLookup, yearOf } from './store-lookup'

/**
 * Look-ups and re-claims continue during a page reload. Installed once when the page starts, this takes over those of the
 * earlier page: it marks the tabs of look-ups as busy, stores their results and reports how re-claims ended.
 */
export async function installClaimCrawlRecovery(): Promise<void> {
  const host = desktop()
  if (!host?.onCrawlingFinished) return
  const ends = new Map<string, () => void>()
  const heard = new Set<string>()

  async function recover(run: FinishedCrawl) {
    // The host may report a result twice.
    if (run.owned || heard.has(run.id)) return
    heard.add(run.id)
    if (run.type === 're-claim-list' || run.type === 're-oxygen-claim') endReclaim(run.claimId!, run.result)
    const tab = crawlTabOfTask(run)
    if (!tab) return
    ends.get(run.id)?.()
    if (run.result.isBrowserClosed) return
    await storeLookup(run, run.result)
    emitPageEvent('claim-crawl-recovered', tab === 'monthly' ? { tab, year: yearOf(run) } : { tab })
  }

  host.onCrawlingFinished((run) => void recover(run))
  try {
    for (const run of await host.getRunningCrawls()) {
      if (heard.has(run.id)) continue
      if (crawlTabOfTask(run)) ends.set(run.id, claimCrawling.add(run))
    }
  } catch (error) {
    console.error('[청구내역] 진행 중 크롤링 조회 실패:', (error as Error).message)
  }
}
