import { vi } from 'vitest'

/** Under fake timers: lets the pauses of a longer piece of work pass at once, and answers what it answers. */
export async function skipTimers<Result>(work: Promise<Result>): Promise<Result> {
  let isOver = false
  const end = () => (isOver = true)
  void work.then(end, end)
  while (!isOver) await vi.advanceTimersByTimeAsync(500)
  return work
}
