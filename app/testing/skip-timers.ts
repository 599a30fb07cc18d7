import { vi } from 'vitest'

/** With fake timers: advances them until the work is done and returns its result. */
export async function skipTimers<Result>(work: Promise<Result>): Promise<Result> {
  let isOver = false
  const end = () => (isOver = true)
  void work.then(end, end)
  while (!isOver) await vi.advanceTimersByTimeAsync(500)
  return work
}
