import type { FinishedCrawl } from '@bridge/index'
import { desktop, tellPage } from '@/core'
import { claimCrawling } from './lookups'
import { crawlTabOfTask, storeLookup, yearOf } from './store-lookup'

/**
 * A look-up goes on while the page is loaded anew. Installed once when the page starts, whichever screen is open, this
 * takes up those that an earlier page had begun: their tabs are busy, and what they find is stored.
 */
export async function installClaimCrawlRecovery(): Promise<void> {
  const host = desktop()
  if (!host?.onCrawlingFinished) return
  const ends = new Map<string, () => void>()
  const heard = new Set<string>()

  async function recover(run: FinishedCrawl) {
    const tab = crawlTabOfTask(run)
    // The host may tell of one end twice.
    if (!tab || run.owned || heard.has(run.id)) return
    heard.add(run.id)
    ends.get(run.id)?.()
    if (run.result.isBrowserClosed) return
    await storeLookup(run, run.result)
    tellPage('claim-crawl-recovered', tab === 'monthly' ? { tab, year: yearOf(run) } : { tab })
  }

  host.onCrawlingFinished((run) => void recover(run))
  try {
    for (const run of await host.getRunningCrawls()) {
      if (crawlTabOfTask(run) && !heard.has(run.id)) ends.set(run.id, claimCrawling.add(run))
    }
  } catch (error) {
    console.error('[청구내역] 진행 중 크롤링 조회 실패:', (error as Error).message)
  }
}
