/*
 * Checks both halves of the limiter with fake work: `createLimiter` by counting the tasks that run
 * at once, `fetchAllPages` by changing the stored list between two page requests. The second
 * compares the result with the list as it is after the change and counts requests, so a needless
 * or a skipped repetition fails, too.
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
  // First letters of "rejected" and "fulfilled", in the order of the calls.
  expect(results.map(({ status }) => status[0]).join('')).toBe('rfrff')
  expect([peak, running]).toEqual([2, 0])
})

interface Row {
  num: number
}
const rowsOf = (count: number): Row[] => Array.from({ length: count }, (_, index) => ({ num: index + 1 }))
/**
 * Returns the removed row in an array, so that a case can spread it into its new place.
 */
const take = (rows: Row[], num: number) =>
  rows.splice(
    rows.findIndex((row) => row.num === num),
    1,
  )

/** Pages of ten; before the request `at`, a colleague changes the list. */
test.each<[string, number, at: number, change: (rows: Row[]) => unknown]>([
  ['no change', 35, 0, () => {}],
  ['no rows', 0, 0, () => {}],
  ['one page', 7, 0, () => {}],
  ['a row deleted on the first page', 35, 2, (rows) => take(rows, 1)],
  ['a row deleted on a later page', 35, 4, (rows) => take(rows, 15)],
  ['a row added in front', 35, 2, (rows) => rows.unshift({ num: 99 })],
  ['a row moved to the front', 35, 2, (rows) => rows.unshift(...take(rows, 33))],
  ['a row moved to an earlier page', 35, 3, (rows) => rows.splice(12, 0, ...take(rows, 33))],
])('a list is read whole, in order and each row once: %s', async (_, count, at, change) => {
  const stored = rowsOf(count)
  let requests = 0
  const read = async (page: number) => {
    if (++requests === at) change(stored)
    const rows = stored.slice((page - 1) * 10, page * 10)
    return { rows, totalPages: Math.ceil(stored.length / 10), totalItems: stored.length }
  }
  expect(await fetchAllPages(read, ({ num }) => num)).toEqual(stored)
  // 35 rows are four pages, and page 1 is read again as a check: 5 requests. A change costs pages
  // 2 to 4 and page 1 once more: 9. In the last case page 1 and the total stay equal; only row 20,
  // read on pages 2 and 3, reveals that row 33 was missed.
  expect(requests).toBe(count <= 10 ? 1 : at ? 9 : 5)
})
