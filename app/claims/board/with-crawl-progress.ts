import type { CrawlResult, CrawlTask } from '@bridge/index'
import { $dialog, crawler } from '@/core'

/**
 * Lets the program look something up at the insurer's public site, and shows how far it is; nobody can touch the page
 * meanwhile. Null when this is no desktop program, which the user has been told.
 */
export async function withCrawlProgress(
  task: CrawlTask,
  /** The steps whose words are shown. */
  steps: readonly string[],
  title: string,
  text: string,
): Promise<CrawlResult | null> {
  const host = await crawler()
  if (!host) return null
  const busy = $dialog.busy(title, text)
  const unsubscribe = host.onCrawlingProgress(({ type, message }) => {
    if (steps.includes(type ?? '')) busy.update(title, message || text)
  })
  try {
    return await host.startCrawling(task)
  } finally {
    unsubscribe()
    busy.close()
  }
}
