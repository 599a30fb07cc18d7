import type { CrawlResult, CrawlTask } from '@bridge/index'
import { $dialog, $getErrorMessage, $notify, $toast, desktop } from '@/core'
import { withCrawlProgress } from '../../board/with-crawl-progress'

interface LookUp {
  /** Name of the operation in messages. */
  name: string
  /** Message at the start. */
  opening: string
  task: CrawlTask
  /** Steps whose progress messages are shown. */
  steps: readonly string[]
  busy: { title: string; text: string }
  /** Title of the message after a failure. */
  refused: string
  /** Used if a failure has no reason. */
  fallbackText: string
}

/** Looks something up on the insurer's public site. Null after a failure, which is already reported. */
export async function askPublicSite(lookUp: LookUp): Promise<CrawlResult | null> {
  const { name, opening, task, steps, busy, refused, fallbackText } = lookUp
  if (desktop()) $toast.info(`${name} 시작`, opening)
  try {
    const result = await withCrawlProgress(task, steps, busy.title, busy.text)
    if (!result || result.success) return result
    await reportFailure(name, refused, result.error || fallbackText)
  } catch (error) {
    console.error(`[${name}] 크롤링 오류:`, (error as Error).message)
    await reportFailure(name, '오류 발생', $getErrorMessage(error, fallbackText))
  }
  return null
}

export async function reportFailure(name: string, title: string, text: string): Promise<void> {
  $notify('error', `${name} 실패`, text)
  await $dialog.alert('error', title, text)
}
