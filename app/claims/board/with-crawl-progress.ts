import type { CrawlResult, CrawlTask } from '@bridge/index'
import { $dialog, crawler } from '@/core'

/**
 * Runs a look-up on the insurer's public site behind a dialog with its progress. Outside the desktop program it tells the
 * user and returns null.
 */
export async function withCrawlProgress(
  task: CrawlTask,
  /** Steps whose messages are shown. */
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
