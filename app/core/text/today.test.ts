/*
 * Runs the calendar helpers over a Korean new year with fake timers. Values that matched the old
 * day must move on, while chosen ones stay.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'

afterEach(() => void vi.useRealTimers())

test('a calendar of the current month or year moves on with it, another one stays', async () => {
  // This is 23:59:50 in Korea. The clock is faked before the import because the module reads the
  // day and starts its interval while loading.
  vi.useFakeTimers({ now: new Date('2026-12-31T14:59:50Z') })
  const { followMonth, followYear, today } = await import('./today')
  const [current, chosen] = [reactive({ month: '2026-12' }), reactive({ month: '2026-11' })]
  const years = [2026, 2025].map((year) => reactive({ year }))
  years.forEach(followYear)
  followMonth(current)
  followMonth(chosen)
  // The interval ticks once, at 00:00:05 on 1 January in Korea.
  await vi.advanceTimersByTimeAsync(15_000)
  expect([today.value, current.month, chosen.month]).toEqual(['2027-01-01', '2027-01', '2026-11'])
  expect(years).toEqual([{ year: 2027 }, { year: 2025 }])
})

test('a default date range follows the calendar, also across restarts; a chosen one stays', async () => {
  vi.useFakeTimers({ now: new Date('2026-12-31T14:59:50Z') })
  // Without this the import would return the module loaded by the test above, with its day already
  // changed.
  vi.resetModules()
  const { useDateRange } = await import('./today')
  const { presetSpan } = await import('./date-text')
  const thisMonth = (day: string) => presetSpan('thisMonth', day)
  const moved = vi.fn()
  const chosen = { start: '2026-08-01', end: '2026-12-31' }
  const lists = [useDateRange(thisMonth, moved), useDateRange(thisMonth, moved, chosen)]
  await vi.advanceTimersByTimeAsync(15_000)
  const january = { start: '2027-01-01', end: '2027-01-31' }
  expect(lists.map(({ value }) => value)).toEqual([january, chosen])
  // Both lists share this callback, so one call means that the chosen range caused no reload.
  expect(moved).toHaveBeenCalledOnce()

  const kept = (start: string, lastVisit: string) =>
    useDateRange(thisMonth, moved, { start, end: '2026-12-31', lastVisit: Date.parse(lastVisit) }).value.start
  // Today is already 1 January here. The range equals the default on the last visit, 30 December,
  // so it moves on; a start on the 24th does not match and stays.
  expect(kept('2026-12-01', '2026-12-30T09:00:00Z')).toBe('2027-01-01')
  expect(kept('2026-12-24', '2026-12-30T09:00:00Z')).toBe('2026-12-24')
  // In January, the range of December was chosen by the user.
  expect(kept('2026-12-01', '2026-12-31T15:00:00Z')).toBe('2026-12-01')
})
