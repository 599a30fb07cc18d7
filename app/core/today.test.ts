import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.useRealTimers())

test('the day goes on at midnight in Korea, wherever the computer is', async () => {
  vi.useFakeTimers({ now: new Date('2027-12-31T14:55:00Z') })
  const { today } = await import('./today')
  expect(today.value).toBe('2027-12-31')
  vi.advanceTimersByTime(10 * 60_000)
  expect(today.value).toBe('2028-01-01')
})
