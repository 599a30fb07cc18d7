import { $dialog, dialogParagraph, isReported } from '@/core'

/** Runs one after the other and shows a count. A failure does not stop the rest. */
export async function eachWithProgress<Item extends { name: string }>(
  title: string,
  items: readonly Item[],
  work: (item: Item) => Promise<unknown>,
  done = '완료',
): Promise<{ item: Item; error: unknown }[]> {
  const progress = (count: number) => `${count} / ${items.length} ${done}`
  const notice = $dialog.busy(title, progress(0))
  const failures: { item: Item; error: unknown }[] = []
  try {
    for (const [index, item] of items.entries()) {
      try {
        await work(item)
      } catch (error) {
        // The session has ended: nothing more can be done.
        if (isReported(error)) throw error
        console.error(`${title} ${item.name}:`, (error as Error).message)
        failures.push({ item, error })
      }
      notice.update(title, progress(index + 1))
    }
  } finally {
    notice.close()
  }
  return failures
}

/** Reports the result of a run in one dialog. */
export function reportCounts(
  title: string,
  done: number,
  failed: number,
  more: (string | number | false | undefined)[] = [],
  before = '',
): Promise<void> {
  const lines = [before, `성공: ${done}건`, `실패: ${failed}건`, ...more].filter(Boolean)
  const html = dialogParagraph(lines.join('<br>'))
  return $dialog.alert(failed ? 'warning' : 'success', title, undefined, { html })
}

/** Returns a function that runs `work`, unless its last call is still running. It ignores double clicks. */
export function oneAtATime(): (work: () => Promise<void>) => Promise<void> {
  let isRunning = false
  return async (work) => {
    if (isRunning) return
    isRunning = true
    try {
      await work()
    } finally {
      isRunning = false
    }
  }
}
