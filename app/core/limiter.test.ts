/*
 * Checks that the limiter keeps to its maximum and survives failures, and that paged lists come
 * back complete and in page order.
 */
import { expect, test } from 'vitest'
import { createLimiter, fetchAllPages } from './limiter'

test('at most two tasks run at once, and a failed one makes room for the next', async () => {
  const limit = createLimiter(2)
  let running = 0
  let peak = 0
  const work = (fails: boolean) => async () => {
    peak = Math.max(peak, ++running)
    await new Promise((resolve) => setTimeout(resolve))
    running--
    if (fails) throw new Error('refused')
    return 'done'
  }
  const results = await Promise.allSettled(
    [true, false, true, false, false].map((fails) => limit(work(fails))),
  )
  // First letters of 'rejected' and 'fulfilled', in the order of the input, not of completion.
  expect(results.map(({ status }) => status[0]).join('')).toBe('rfrff')
  expect([peak, running]).toEqual([2, 0])
})

test.each([[undefined], [0], [1], [9]])(
  'a list of %s pages is read whole and in order',
  async (totalPages) => {
    const pages = await fetchAllPages(async (page) => ({ page, totalPages }))
    // Page 1 is read in any case, so undefined and 0 both give [1].
    expect(pages.map(({ page }) => page)).toEqual(
      Array.from({ length: totalPages || 1 }, (_, index) => index + 1),
    )
  },
)
