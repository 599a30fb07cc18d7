// @vitest-environment happy-dom
import { createApp, h } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $toast, globalMessageSystem, session } from '@/core'
import { failureList } from '@/testing/failure-list'
import { fakeServer } from '@/testing/fake-server'
import { usePendingClaims } from './pending-claims'
import { claimFailures, claimLog } from './claim-log'
import { claimRun } from './claim-run'

/**
 * Matches the sent claim below: kind and step give the type oxygen-claim, and claimDataId 3 is
 * compared as '3'. begunAt 5 is the lower limit for sentAt, so 6 counts as this run and 4 as an
 * older one.
 */
const begun = {
  id: 'run-1',
  entry: 'abc',
  kind: 'oxygen',
  step: '청구등록',
  orderId: 7,
  claimDataId: 3,
  patient: '김하늘',
  companyKey: '',
  begunAt: 5,
}
const sent = { type: 'oxygen-claim', claimDataId: '3', sentAt: 6 }
const done = { success: true, outcome: 'done' }

// Without a signed-in user the mount hook returns before it looks at any claim.
beforeEach(() => void (session.signedIn = true))
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  localStorage.clear()
  window.DesktopBridge = undefined
})

// The columns are the case, what the host knows, whether the result reaches the server, and the
// kind of the single notification.
test.each([
  ['ends after a reload', { running: true, ends: done }, true, 'success'],
  ['ended during a reload', { ends: done }, true, 'success'],
  ['was accepted before the program closed', { sent: { ...sent, confirmed: true } }, true, 'success'],
  ['may have been accepted', { sent: { ...sent, confirmed: false } }, false, 'warning'],
  ['was never sent', {}, false, 'info'],
  ['was sent before, but not again', { sent: { ...sent, confirmed: true, sentAt: 4 } }, false, 'info'],
] as const)('a claim that %s', async (_, what, isRecorded, told) => {
  const { running, ends, sent }: { running?: boolean; ends?: object; sent?: object } = what
  // Must precede the mount, which starts the 3000 ms timer for interrupted claims.
  vi.useFakeTimers()
  localStorage.setItem('claimsBegun', JSON.stringify([begun]))
  /** The claim must block the next one until its result is recorded. */
  let runningThen: string | undefined
  const recorded = vi.fn(() => void (runningThen = claimRun.running?.id))
  const log = failureList([{ num: 1, failure_reason: '[oxygen-claim 3 abc] 접수 여부 모름', created_at: '' }])
  fakeServer({ 'POST /claimCrawlResult': recorded, ...log.answers })
  const kinds = ['success', 'warning', 'info'] as const
  const filed = vi.spyOn(globalMessageSystem, 'addMessage').mockReturnValue()
  const toasts = new Map(kinds.map((kind) => [kind, vi.spyOn($toast, kind)]))
  // Replaced by the page's listener as soon as it subscribes, so that the test can play the host
  // and deliver a result.
  let hear: (finished: object) => void = () => {}
  window.DesktopBridge = {
    isDesktop: true,
    onCrawlingFinished: (heard: typeof hear) => ((hear = heard), () => {}),
    getRunningCrawls: async () => (running ? [{ claimId: 'run-1' }] : []),
    getSentClaims: async () => (sent ? [sent] : []),
  } as never

  const app = createApp({ setup: () => (usePendingClaims(), () => h('div')) })
  app.mount(document.createElement('div'))
  // Long enough for the host's answers to settle, but short of the 3000 ms after which interrupted
  // claims are reported.
  await vi.advanceTimersByTimeAsync(100)
  expect(claimRun.running?.id).toBe(running ? 'run-1' : undefined)
  if (ends) hear({ claimId: 'run-1', result: ends })
  // Passes the 3000 ms limit. A claim that has ended by then must not be reported a second time.
  await vi.advanceTimersByTimeAsync(5000)

  expect(recorded).toHaveBeenCalledTimes(isRecorded ? 1 : 0)
  for (const [kind, toast] of toasts) expect(toast).toHaveBeenCalledTimes(kind === told ? 1 : 0)
  // The notification stays for users who were away.
  expect(filed.mock.calls.map(([{ type }]) => type)).toEqual(told ? [told] : [])
  expect([claimRun.running, claimRun.pending()]).toEqual([null, []])
  expect(runningThen).toBe(running ? 'run-1' : undefined)
  // The log entry stays only if the insurer may have the claim.
  await claimLog.load('oxygen')
  expect(claimFailures.oxygen).toHaveLength(told === 'warning' ? 1 : 0)
  app.unmount()
})

test('unsent claims of an interrupted run are reported to the next user, not on the login page', () => {
  const told = vi.spyOn(globalMessageSystem, 'addMessage').mockReturnValue()
  localStorage.setItem('runLeft_claims_', '3')
  // Signed out comes first: that mount must leave the stored count in place, so the second one can
  // still report it. The spy's count runs on across both, from 0 to 1.
  for (const signedIn of [false, true]) {
    session.signedIn = signedIn
    const app = createApp({ setup: () => (usePendingClaims(), () => h('div')) })
    app.mount(document.createElement('div'))
    expect(told).toHaveBeenCalledTimes(signedIn ? 1 : 0)
    app.unmount()
  }
})
