// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import { operations } from '@/core/http/operation'
import { leave } from '@/core/http/waiting'
import { failureList } from '@/testing/failure-list'
import { fakeServer } from '@/testing/fake-server'
import { claimLog, type ClaimRef } from './claim-log'
import { askAboutSentClaim, findEarlierAttempts } from './sent-before'
import { recordAccepted } from './accepted-claims'

afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  window.DesktopBridge = undefined
})
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * The id 3 is the one that the log entries below carry after the task type, as in [oxygen-claim
 * 3].
 */
const claim = (kind: ClaimRef['kind']): ClaimRef => ({
  kind,
  step: '청구등록',
  id: 3,
  orderId: 7,
  name: '김하늘',
})

// The columns are the kind, the button pressed in the dialog, the value returned and the number of
// log entries left. 'ok' keeps the entry and allows another attempt; 'other' deletes it and
// returns null, so nothing is sent.
test.each([
  ['oxygen', 'ok', { again: true }, 1],
  ['oxygen', null, null, 1],
  // The assistive board lists no failures.
  ['assistance', 'other', null, 0],
] as const)(
  'a colleague’s %s claim of unknown outcome needs a confirmation: %s',
  async (kind, press, answer, left) => {
    const log = failureList([
      { num: 1, failure_reason: `[${kind}-claim 3] 접수 여부 모름`, created_at: '2026-03-02 23:30:00' },
    ])
    fakeServer(log.answers)
    const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(press)
    expect(await askAboutSentClaim(claim(kind))).toEqual(answer)
    const [{ html, other }] = question.mock.lastCall!
    // Korean time in every time zone.
    expect(html).toMatch(/2026-03-02 23:30.*접수 여부 모름/s)
    expect([Boolean(other), log.stored.length]).toEqual([kind === 'assistance', left])
  },
)

test('the log entry of an assistive claim cannot be deleted while a colleague sends it', async () => {
  const failure_reason = '[assistance-claim 3 7f3a9c21] 접수 여부 모름'
  // An entry made this moment counts as being sent, so the dialog shows it as such and offers no
  // button to delete it.
  fakeServer(failureList([{ num: 1, failure_reason, created_at: new Date().toISOString() }]).answers)
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  expect(await askAboutSentClaim(claim('assistance'))).toBeNull()
  const [{ html, other }] = question.mock.lastCall!
  expect([html, other]).toEqual([expect.stringContaining('보내는 중'), undefined])
})

// With a readable but empty log, the host's confirmed claim is ignored, since it may have been
// reopened. An unreadable log makes the host's word count, and an unconfirmed claim is unknown
// whatever the log says.
test.each([
  ['accepted and reopened since', { confirmed: true }, [], undefined],
  ['accepted, while the log is unreadable', { confirmed: true }, null, 'accepted'],
  ['accepted, as the log says', { confirmed: true }, ['접수 확인됨'], 'accepted'],
  ['of unknown outcome', { confirmed: false }, [], 'unknown'],
] as const)('a claim that this computer has sent, %s', async (_, record, logged, state) => {
  const entries = (logged ?? []).map((reason, num) => ({
    num,
    failure_reason: `[diabetes-claim 3] ${reason}`,
    created_at: '2026-03-02 23:30:00',
  }))
  // Without a route for the log its read fails, which is the case that null stands for in the
  // table.
  fakeServer(logged ? failureList(entries).answers : {})
  const sent = { type: 'diabetes-claim', claimDataId: '3', sentAt: 1, ...record }
  window.DesktopBridge = { isDesktop: true, getSentClaims: async () => [sent] } as never
  const [earlier] = (await findEarlierAttempts([claim('diabetes')])).values()
  expect(earlier?.state).toBe(state)
})

test('a completed claim is sent again only after a confirmation', async () => {
  fakeServer(failureList().answers)
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  // An empty log leaves nothing to ask about; the second call passes isCompleted, which alone
  // brings up the question.
  expect(await askAboutSentClaim(claim('assistance'))).toEqual({ again: false })
  expect(question).not.toHaveBeenCalled()
  expect(await askAboutSentClaim(claim('assistance'), true)).toEqual({ again: true })
})

test.each([
  ['the log', () => askAboutSentClaim(claim('oxygen'))],
  ['an earlier read', () => claimLog.load('oxygen').then(() => askAboutSentClaim(claim('oxygen')))],
])('while the server is silent the user can end the wait for %s, and nothing is sent', async (_, ask) => {
  let respond = () => {}
  fakeServer({
    'GET /automationFailure': () =>
      new Promise((resolve) => (respond = () => resolve({ data: { failures: [] } }))),
  })
  // The host answers after 10 ms, well inside the 50 ms pause, so that only the log request is
  // still open when the wait is ended.
  window.DesktopBridge = { isDesktop: true, getSentClaims: () => pause(10).then(() => []) } as never
  const button = document.createElement('button')
  const asked = new Promise((resolve, reject) => {
    // Asking inside a click handler ties the request to an operation, which the user can then
    // leave.
    button.onclick = () => void ask().then(resolve, reject)
  })
  document.body.append(button)
  button.click()
  await pause(50)
  expect([...operations].some(leave)).toBe(true)
  // The late answer must not revive the claim: findEarlierAttempts checks for a canceled operation
  // after the reads, and the call rejects.
  respond()
  await expect(asked).rejects.toMatchObject({ code: 'ERR_CANCELED' })
})

test('an accepted claim that the log does not store yet counts as sent', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const log = failureList()
  // No route here stores a log entry, so the accepted claim stays among the unrecorded ones, which
  // sentStateOf checks before the log.
  fakeServer({
    'GET /diabetesClaimData/:orderId': () => ({ data: [{ num: 3, status: '청구등록' }] }),
    'GET /automationFailure': log.answers['GET /automationFailure'],
  })
  const { step } = claim('diabetes')
  await recordAccepted({ orderId: 7, claimDataId: 3, claimType: 'diabetes', step, stage: step })
  const [earlier] = (await findEarlierAttempts([claim('diabetes')])).values()
  expect(earlier?.state).toBe('accepted')
})
