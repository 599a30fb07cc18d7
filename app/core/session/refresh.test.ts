// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { keepSessionAlive } from './refresh'

const HOUR = 3_600
/** A token that was issued this many hours ago and lasts seven days. */
function tokenFrom(hours: number): string {
  const iat = Date.now() / 1000 - hours * HOUR
  // Only the middle part carries data, with times in seconds. The dashes merely fill the other two
  // places of the token.
  return `-.${btoa(JSON.stringify({ iat, exp: iat + 7 * 24 * HOUR }))}.-`
}

const apiRequest = vi.fn()
beforeEach(() => {
  // The fake clock must be installed before `keepSessionAlive`, or its interval would run on real
  // time.
  vi.useFakeTimers()
  window.DesktopBridge = { isDesktop: true, apiRequest } as never
  apiRequest.mockReset()
  keepSessionAlive()
})
afterEach(() => void vi.useRealTimers())

test.each([
  ['of today stays', 20, { statusCode: 200 }, false],
  ['of yesterday is renewed', 25, { statusCode: 200 }, true],
  ['is renewed by a server that writes numbers as texts', 25, { statusCode: '200' }, true],
  ['stays if the server refuses', 25, { statusCode: 403 }, false],
  ['that has expired stays', 7 * 24 + 1, { statusCode: 200 }, false],
])('a token %s', async (_, age, mark, isRenewed) => {
  const old = tokenFrom(age)
  localStorage.setItem('token', old)
  apiRequest.mockResolvedValue({ success: true, status: 200, data: { ...mark, token: 'fresh' } })
  // Half an hour fires the check once, and the async variant also lets the request's promises
  // settle. By then 20 hours have become 20.5, still under a day, while 25 have become 25.5.
  await vi.advanceTimersByTimeAsync(30 * 60_000)
  expect(localStorage.getItem('token')).toBe(isRenewed ? 'fresh' : old)
})
