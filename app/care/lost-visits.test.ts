// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import { findLostRows } from './merge-rows'
import { restoreLostVisits } from './lost-visits'

const question = vi.spyOn($dialog, 'confirm')
const storeAgain = vi.fn(async () => {})

// The checks wait up to minutes, so fake timers let the tests run through them at once.
// `mockReset` also drops the answer that an earlier test has set, hence the new default.
beforeEach(() => {
  vi.useFakeTimers()
  question.mockReset().mockResolvedValue('ok')
  storeAgain.mockClear()
})
afterEach(() => vi.useRealTimers())

const old = { visit_date: '2026-07-01', flow_rate: '2.0' }
/**
 * Same day as the visit of the colleague below and another flow rate, so a comparison by date
 * alone would not notice that one replaced the other.
 */
const mine = { visit_date: '2026-08-01', flow_rate: '2L' }
const theirs = { visit_date: '2026-08-01', flow_rate: '3L' }

// The last column counts the questions asked and the saves repeated. "2.00" in place of "2L" must
// not raise a question, and declining must not save.
test.each<[string, object[], 'ok' | null, [asked: number, stored: number]]>([
  ['is stored, in the format of the server', [old, { ...mine, flow_rate: '2.00' }], 'ok', [0, 0]],
  ['is stored beside one of a colleague', [old, mine, theirs], 'ok', [0, 0]],
  ['was overwritten', [old, theirs], 'ok', [1, 1]],
  ['was overwritten, and the user declines', [old, theirs], null, [1, 0]],
])('a visit that %s', async (_, now, answer, counts) => {
  question.mockResolvedValue(answer)
  restoreLostVisits('sheet 1', '김영희', async () => findLostRows([old], [old, mine], now), storeAgain)
  await vi.runAllTimersAsync()
  expect([question.mock.calls.length, storeAgain.mock.calls.length]).toEqual(counts)
})

// The check after 3 seconds still finds everything. The visit disappears after one minute, so only
// the check after 3 minutes can notice it, and it asks once.
test('a visit that a late request removes minutes later is noticed', async () => {
  let stored = [old, mine]
  restoreLostVisits('sheet 1', '김영희', async () => findLostRows([old], [old, mine], stored), storeAgain)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(question).not.toHaveBeenCalled()
  stored = [old, theirs]
  await vi.runAllTimersAsync()
  expect([question.mock.calls.length, storeAgain.mock.calls.length]).toEqual([1, 1])
})

// The first call alone would report a lost visit. The later call for "sheet 1" must replace it,
// although another sheet was saved in between.
test('only the latest save of a sheet is checked', async () => {
  restoreLostVisits('sheet 1', '김영희', async () => [mine], storeAgain)
  restoreLostVisits('sheet 2', '김영희', async () => [], storeAgain)
  restoreLostVisits('sheet 1', '김영희', async () => [], storeAgain)
  await vi.runAllTimersAsync()
  expect(question).not.toHaveBeenCalled()
})
