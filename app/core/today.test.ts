/*
 * Checks that a calendar showing the current month follows the change of year and that one showing
 * another month does not.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'

afterEach(() => void vi.useRealTimers())

test('at the end of the year a calendar of this month goes on with the next one, another one stays', async () => {
  // Ten seconds before midnight in Korea, set before the import reads the day.
  vi.useFakeTimers({ now: new Date('2026-12-31T14:59:50Z') })
  const { followMonth, today } = await import('./today')
  const [current, chosen] = [reactive({ month: '2026-12' }), reactive({ month: '2026-11' })]
  followMonth(current)
  followMonth(chosen)
  await vi.advanceTimersByTimeAsync(15_000)
  expect([today.value, current.month, chosen.month]).toEqual(['2027-01-01', '2027-01', '2026-11'])
})
