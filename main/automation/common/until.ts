import { setTimeout as pause } from 'node:timers/promises'

/** Time limits of the portal automation, in milliseconds. */
export const TIMEOUTS = {
  SHORT: 1000,
  MEDIUM: 2000,
  LONG: 3000,
  ELEMENT: 20_000,
  POPUP: 10_000,
  PAGE: 30_000,
}

/**
 * Repeats the probe until it returns something. Null after `limit` milliseconds. `every` is the pause between two
 * probes, or returns a promise to wait for.
 */
export async function until<T>(
  probe: () => Promise<T | null | undefined | false | ''>,
  limit: number,
  every: number | (() => Promise<unknown>) = 40,
): Promise<T | null> {
  const end = performance.now() + limit
  for (;;) {
    const found = await probe()
    if (found) return found as T
    if (performance.now() >= end) return null
    await (typeof every === 'number' ? pause(every) : every())
  }
}

/** The result, or the fallback if it fails or takes longer than `limit` milliseconds. */
export async function within<T, F>(answer: Promise<T>, limit: number, fallback: F): Promise<T | F> {
  const late = new AbortController()
  try {
    return await Promise.race([
      answer.catch(() => fallback),
      pause(limit, fallback, { signal: late.signal, ref: false }),
    ])
  } finally {
    late.abort()
  }
}
