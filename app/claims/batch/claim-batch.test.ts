/*
 * Runs `claimBatch` against a fake desktop bridge and a fake server, and checks which claims are
 * sent, recorded and reported. Each test sets `answer` to decide what the bridge returns, starts
 * claims with `run`, and lets `skipTimers` pass the waiting times. The bridge collects its tasks
 * in `tasks`, the server the ids of recorded claims in `recorded`. All of this is set up anew
 * before each test, and the session number is raised after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ClaimTask } from '@bridge/index'
import { $globalState, globalMessageSystem, session } from '@/core'
import { failureList } from '@/testing/failure-list'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { claimFailures } from '../run/claim-log'
import { claimRun } from '../run/claim-run'
import { unrecordedClaims } from '../run/accepted-claims'
import { claimBatch, type BatchClaim } from './claim-batch'
import { reportInterruptedRuns } from './interrupted-runs'

/**
 * The id of the papers, such as "run-2" for claim 2, comes back as `claimId` in the task. The
 * tests tell the claims apart by it.
 */
const claim = (id: number, more: Partial<BatchClaim> = {}): BatchClaim => ({
  kind: 'oxygen',
  step: '청구등록',
  id,
  orderId: id * 10,
  name: `환자${id}`,
  papers: { id: `run-${id}`, paths: [] },
  // Resolves to the data to send. A string instead is the reason why the claim is not sent.
  read: async () => ({ info: { name: '' }, products: [] }),
  ...more,
})
const states = () => claimBatch.patients.map(({ status }) => status)

let answer: (task: ClaimTask) => object | Promise<object>
let tasks: ClaimTask[]
let recorded: unknown[]
/**
 * Kept in a variable so that a test can replace a route while a run is going on.
 */
let server: Parameters<typeof fakeServer>[0]
let asked: ReturnType<typeof fakeServer>

beforeEach(() => {
  ;[tasks, recorded] = [[], []]
  $globalState.company_key = 1
  answer = () => ({ success: true, outcome: 'done' })
  localStorage.clear()
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  window.DesktopBridge = {
    isDesktop: true,
    // The task is noted before `answer` is called, so `tasks` counts it even while its answer is
    // pending.
    startCrawling: async (task: ClaimTask) => (tasks.push(task), answer(task)),
    stopCrawling: async () => ({ success: true }),
  } as never
  server = {
    'POST /claimCrawlResult': ({ claimDataId }) => void recorded.push(claimDataId),
    ...failureList().answers,
  }
  asked = fakeServer(server)
})
afterEach(() => {
  // Ends the session and with it a run that a test has left open, so that the next test can hold
  // the batch.
  session.number++
  vi.useRealTimers()
  vi.restoreAllMocks()
  window.DesktopBridge = undefined
})

/**
 * `hold` gives null while another run has the batch. The place is released even if the start
 * fails.
 */
const run = (...claims: BatchClaim[]) => {
  const place = claimBatch.hold()
  return place ? place.start(claims).finally(place.release) : Promise.reject(new Error('refused'))
}

test('each result is reported, and a failure does not stop the other claims', async () => {
  answer = ({ claimId }) =>
    claimId === 'run-2'
      ? { success: false, outcome: 'refused', error: '자격이 없습니다' }
      : { success: true, outcome: 'done' }
  const finished = { read: async () => '이미 청구완료되었습니다.' }
  // A user is set before messages are looked at, here and in the other tests that read them.
  globalMessageSystem.setUserId('staff')
  // Claim 1 is given twice but listed and sent once, which leaves four patients.
  await skipTimers(run(claim(1), claim(2), claim(1), claim(3, finished), claim(4)))
  expect(globalMessageSystem.messages[0]).toMatchObject({
    type: 'warning',
    text: expect.stringContaining(
      '성공 2건 · 실패 1건 · 보내지 않음 1건\n환자2: 자격이 없습니다\n환자3: 이미 청구완료되었습니다.\n▶ 실패:',
    ),
  })
  expect(states()).toEqual(['success', 'fail', 'skipped', 'success'])
  // Claims 1, 2 and 4 reach the bridge, and the server records the two that succeeded. Claim 3 is
  // not part of the total: 2 completed and 1 failed make 3.
  expect([recorded, tasks.length]).toEqual([[1, 4], 3])
  const { active, total, completed, failed } = claimBatch
  expect([active, total, completed, failed]).toEqual([false, 3, 2, 1])
  // A claim that was not sent is no failure and stays out of this list.
  expect(claimFailures.oxygen).toMatchObject([{ patient_id: 2, failure_reason: '자격이 없습니다' }])
  expect(tasks.every(({ sendAgain }) => sendAgain === false)).toBe(true)
})

test('an unknown outcome is reported with a warning against sending the claim again', async () => {
  answer = () => ({ success: false, outcome: 'unconfirmed', error: '접수 여부 모름' })
  globalMessageSystem.setUserId('staff')
  await skipTimers(run(claim(1), claim(2)))
  const look = '공단 청구내역에서 확인하기 전에는 다시 청구하지 마세요.'
  expect(claimFailures.oxygen[0].failure_reason).toBe(`접수 여부 모름\n${look}`)
  // The newest message comes first: the summary of the run, then claim 2, then claim 1. The
  // summary puts patients with the same reason on one line.
  expect(globalMessageSystem.messages.slice(0, 3)).toMatchObject([
    {
      text: expect.stringContaining(
        `성공 0건 · 실패 2건\n환자1, 환자2: 접수 여부 모름\n▶ 접수 여부 모름: ${look}`,
      ),
    },
    { title: '환자2님의 청구등록: 접수 여부 모름' },
    { title: '환자1님의 청구등록: 접수 여부 모름' },
  ])
})

test('claims to look into come before those that a colleague has sent', async () => {
  answer = ({ claimId }) =>
    claimId === 'run-8'
      ? { success: false, outcome: 'unconfirmed', error: '접수 여부 모름' }
      : { success: false, outcome: 'refused', error: '자격이 없습니다' }
  globalMessageSystem.setUserId('staff')
  const skipped = [1, 2, 3, 4, 5, 6].map((id) => claim(id, { read: async () => `이유 ${id}` }))
  await skipTimers(run(...skipped, claim(7), claim(8)))
  const lines = globalMessageSystem.messages[0].text.split('\n')
  expect(lines.slice(1, 4)).toEqual(['환자8: 접수 여부 모름', '환자7: 자격이 없습니다', '환자1: 이유 1'])
  expect(lines[6]).toBe('외 3명')
})

test('after a refused certificate only claims with another one are sent', async () => {
  const refused = {
    outcome: 'not-sent',
    error: '인증서 비밀번호가 일치하지 않습니다.',
    isCertificateRefused: true,
  }
  // The certificate "지점" alone is accepted. Claim 3 brings it along, while the others have none of
  // their own.
  answer = ({ certificateName }) =>
    certificateName === '지점' ? { success: true, outcome: 'done' } : { success: false, ...refused }
  $globalState.company_certificate_id = '회사'
  globalMessageSystem.setUserId('staff')
  const certificate = { name: '지점', password: 'pw' }
  const other = { read: async () => ({ info: { name: '' }, products: [], certificate }) }
  await skipTimers(run(claim(1), claim(2), claim(3, other), claim(4)))
  // Claim 1 is refused, so claims 2 and 4 are skipped without reaching the bridge.
  expect(tasks.map(({ claimId }) => claimId)).toEqual(['run-1', 'run-3'])
  expect(states()).toEqual(['fail', 'skipped', 'success', 'skipped'])
  expect(globalMessageSystem.messages[0].text).toMatch(
    /환자2, 환자4: 인증서나 비밀번호가 거절되어.*\n▶ 인증서:/,
  )
})

test('a claim accepted while our server is away is remembered, with a warning against sending it again', async () => {
  answer = () => {
    // The routes break only once the bridge has the claim, so it is accepted but can be neither
    // recorded nor reported as failed. That is why the failure below is marked `local_only`.
    server['POST /claimCrawlResult'] = server['POST /automationFailure'] = () => {
      throw networkError()
    }
    return { success: true, outcome: 'done' }
  }
  await skipTimers(run(claim(1)))
  expect(claimBatch.patients[0]).toMatchObject({
    status: 'fail',
    reason: expect.stringContaining('다시 청구하지 마세요'),
  })
  expect(unrecordedClaims()).toMatchObject([{ claimDataId: 1 }])
  expect(claimFailures.oxygen).toMatchObject([{ patient_id: 1, local_only: true }])
})

test('a short outage of our server fails no claim', async () => {
  // The first reading fails with a network error and the next one succeeds. The 404 of the second
  // claim is an answer of the server and fails the claim.
  const read = vi.fn(claim(1).read).mockRejectedValueOnce(networkError())
  const refused = async () => {
    throw refusal(404, '주문이 없습니다')
  }
  await skipTimers(run(claim(1, { read }), claim(2, { read: refused })))
  expect(claimBatch.patients).toMatchObject([
    { status: 'success' },
    { status: 'fail', reason: '주문이 없습니다' },
  ])
})

test('a claim that waits for our server when the run is stopped has not failed', async () => {
  const read = vi.fn(async () => {
    throw networkError()
  })
  const stopped = run(claim(5, { read }))
  // Stopping before the first reading would not test a claim that is waiting for the server.
  await vi.waitFor(() => expect(read).toHaveBeenCalled())
  await claimBatch.stop()
  await skipTimers(stopped)
  expect([tasks, claimFailures.oxygen, states()]).toEqual([[], [], ['waiting']])
})

test('a stopped run sends no more claims, and does not end the next run', async () => {
  // Holds the resolver of the latest task, so the test decides when the bridge answers.
  let end = (_: object) => {}
  answer = () => new Promise<object>((resolve) => (end = resolve))
  globalMessageSystem.setUserId('staff')
  const first = run(claim(1, { kind: 'diabetes' }), claim(2))
  await vi.waitFor(() => expect(tasks).toHaveLength(1))
  expect(claimBatch.hold()).toBeNull()
  await claimBatch.stop()
  expect(globalMessageSystem.messages[0].text).toContain('2건 중지됨')
  // Starts while the first task is still unanswered. `end` belongs to that task until the second
  // one reaches the bridge.
  const second = run(claim(3))
  end({ success: false, outcome: 'stopped', error: '중지했습니다' })
  await skipTimers(first)
  // The late end of the first run must neither free the batch held by the second nor list a
  // failure for the stopped claim.
  expect([claimBatch.active, claimFailures.diabetes]).toEqual([true, []])
  // From here on `end` answers the task of claim 3.
  await vi.waitFor(() => expect(tasks).toHaveLength(2))
  end({ success: true, outcome: 'done' })
  await skipTimers(second)
  expect([tasks.map(({ claimId }) => claimId), recorded]).toEqual([['run-1', 'run-3'], [3]])
  expect([states(), claimBatch.active, claimRun.running]).toEqual([['success'], false, null])
})

test('a run stopped during its preparation shows no patients of the run before', async () => {
  globalMessageSystem.setUserId('staff')
  await skipTimers(run(claim(1, { kind: 'diabetes' })))
  // Holding without starting is the state in which claims are still being prepared. The one
  // patient of the run before must be gone by then.
  claimBatch.hold()
  expect([claimBatch.visible, claimBatch.total]).toEqual([false, 0])
  await claimBatch.stop()
  expect(globalMessageSystem.messages[0].title).toBe('청구 자동화가 중지되었습니다')
})

test('a run ends with its session, and the next user sees none of its patients', async () => {
  let end = (_: object) => {}
  answer = () => new Promise<object>((resolve) => (end = resolve))
  const first = run(claim(1), claim(2))
  await vi.waitFor(() => expect(tasks).toHaveLength(1))
  // Empties the log of requests, so that the check below sees just those made after the change of
  // user.
  asked.splice(0)
  $globalState.company_key = 2
  globalMessageSystem.setUserId('next')
  session.number++
  expect([claimBatch.active, claimBatch.patients]).toEqual([false, []])
  // The bridge accepts claim 1 after the session has ended. Nothing may be sent to the server in
  // the name of the next user, so the claim is remembered for company 1.
  end({ success: true, outcome: 'done' })
  await skipTimers(first)
  reportInterruptedRuns()
  expect([tasks.length, globalMessageSystem.messages.length]).toEqual([1, 0])
  expect([claimFailures.oxygen, asked.map(([on]) => on)]).toEqual([[], []])
  expect(unrecordedClaims(1)).toMatchObject([{ claimDataId: 1 }])
  // Users of the run's company learn how many claims were not sent.
  $globalState.company_key = 1
  reportInterruptedRuns()
  // The second call must add nothing, as the expected list has exactly one message. Of the two
  // claims one was sent, which leaves 1.
  reportInterruptedRuns()
  expect(globalMessageSystem.messages).toMatchObject([{ text: expect.stringContaining('1명은 청구하지') }])
})

test('claims prepared by one user are not sent in the run of the next one', async () => {
  const earlier = claimBatch.hold()!
  session.number++
  const place = claimBatch.hold()!
  // The place is from the ended session, so starting it sends nothing.
  await earlier.start([claim(1)])
  earlier.release()
  // Releasing the old place must leave the batch with its new holder.
  expect([tasks, claimBatch.active]).toEqual([[], true])
  place.release()
  expect(claimBatch.active).toBe(false)
})
