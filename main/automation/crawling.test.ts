import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type {
  CrawlResult,
  CrawlTask,
  FinishedCrawl,
  RunningCrawl,
  SavedCrawlFile,
  SentClaim,
  StopAnswer,
} from '@bridge'
import { answer, connectPage, RejectedCall } from '../channels'
import { setPlatform, type DesktopPlatform } from '../platform'
import { registerCrawling } from './crawling'
import { registerFlow, type Flow, type FlowRun } from './flows'
import { answers, calls, MOCK_CRAWLERS, resetMock } from './testing/mock-crawlers'

const askUser = vi.hoisted(() => vi.fn(async (_question: object) => ({ response: 1 })))
vi.mock('../ask-user', () => ({ askUser }))
vi.setConfig({ testTimeout: 30_000 })

/** Events that the page received. */
let events: [string, any][] = []
const loadPage = () => {
  events = []
  connectPage((event, payload) => events.push([event, payload]))
}
const finished = () =>
  events.filter(([event]) => event === 'crawling-finished').map(([, crawl]) => crawl as FinishedCrawl)

const start = (task: Partial<CrawlTask>) => answer('start-crawling', [task]) as Promise<CrawlResult>
const stop = (what?: string) => answer('stop-crawling', [what]) as Promise<StopAnswer>
const running = () => answer('get-running-crawls', []) as Promise<RunningCrawl[]>

/** Runs that last until the test finishes or stops them. */
const started: { task: CrawlTask; run: FlowRun; finish(result: CrawlResult): void }[] = []
const closeLeftovers = vi.fn(async () => {})
const prewarm = vi.fn(async () => {})
const flow: Flow = {
  run: (task, run) =>
    new Promise((finish) => {
      started.push({ task, run, finish })
      run.signal.addEventListener('abort', () => finish({ success: false, cancelled: true }))
    }),
  prewarm,
  closeLeftovers,
}
const waitForRuns = (count: number) =>
  vi.waitFor(() => expect(started).toHaveLength(count), { interval: 2, timeout: 20_000 })

const temporary = mkdtempSync(join(tmpdir(), 'crawling-'))
beforeAll(() => {
  for (const name of ['TMPDIR', 'TEMP', 'CORVANTA_USER_DATA']) vi.stubEnv(name, temporary)
  vi.stubEnv('CORVANTA_CRAWLERS', MOCK_CRAWLERS)
  setPlatform({ blockPowerSave: () => () => {} } as unknown as DesktopPlatform)
  registerCrawling()
  registerFlow({
    types: ['diabetes-claim', 'assistance-claim', 'nhis-diabetes-register', 'nhis-model-register'],
    load: async () => flow,
  })
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(temporary, { recursive: true, force: true })
})
beforeEach(() => {
  rmSync(join(temporary, 'nhis-pw'), { recursive: true, force: true })
  resetMock()
  started.length = 0
  vi.clearAllMocks()
  loadPage()
})

const company = { certificateName: '회사', cert_password: 'pass-1234' }

test('a claim runs on our own flow; its attachments are deleted when it ends', async () => {
  const files = [{ name: '처방전.pdf', data: [1] }]
  const saved = (await answer('save-crawling-files', [{ claimId: 5, files }])) as { files: SavedCrawlFile[] }
  const [{ path }] = saved.files
  const claim = start({
    __runId: 'run_1',
    type: 'diabetes-claim',
    claimId: 5,
    rental_info: { company_key: 32 },
  })
  await waitForRuns(1)
  expect(await running()).toMatchObject([
    { id: 'run_1', type: 'diabetes-claim', companyKey: '32', targetTab: null },
  ])
  expect(started[0].task).not.toHaveProperty('__runId')
  expect(existsSync(path)).toBe(true)

  started[0].run.progress({ type: 'diabetes-claim', status: 'progress', message: '...' })
  started[0].finish({ success: true, claimSuccess: true })
  expect(await claim).toEqual({ success: true, claimSuccess: true, outcome: 'done' })
  expect(existsSync(path)).toBe(false)
  expect(events.map(([event]) => event)).toEqual(['crawling-progress', 'crawling-finished'])
  expect(finished()).toMatchObject([{ id: 'run_1', result: { success: true } }])
  expect(await running()).toEqual([])
})

test('other tasks run on the scripts, which report through the program', async () => {
  answers['check-claim'] = () => {
    globalThis.sendCrawlingProgress?.({ type: 'check-claim', status: 'progress', currentCount: 3 })
    globalThis.notifyNhisLoginFailed?.()
    return { success: true }
  }
  expect(await start({ type: 'check-claim', claimId: 'a', ...company })).toMatchObject({
    success: true,
    claimId: 'a',
  })
  expect(events.filter(([event]) => event !== 'crawling-finished')).toEqual([
    ['crawling-progress', { type: 'check-claim', status: 'progress', currentCount: 3 }],
    ['nhis-login-failed', {}],
  ])
  vi.stubEnv('USE_PW_NHIS_REGISTER', 'off')
  answers['nhis-diabetes-register'] = () => ({ success: true, products: [] })
  await start({ type: 'nhis-diabetes-register' })
  expect(calls.at(-1)).toMatchObject({ category: 'nhis-register', options: { headless: true } })
  vi.stubEnv('USE_PW_NHIS_REGISTER', 'on')
})

test('a task that cannot run rejects, and its end is reported, too', async () => {
  const text = '공인인증서 아이디 또는 비밀번호가 없습니다.'
  await expect(start({ type: 'check-claim' })).rejects.toThrow(new RejectedCall(text))
  expect(finished()).toMatchObject([
    { id: expect.stringMatching(/^check-claim_\d+$/), result: { error: text } },
  ])
  await expect(start({})).rejects.toThrow('크롤링 타입이 지정되지 않았습니다.')
  expect(finished()[1].id).toMatch(/^crawl_\d+$/)
})

test('a claim in progress cannot be started again', async () => {
  const task = { type: 'diabetes-claim', claimId: 'first', rental_info: { order_id: 9, company_key: 32 } }
  const claim = start(task)
  await waitForRuns(1)
  for (const claimId of ['first', 'after-a-reload'])
    expect(await start({ ...task, claimId })).toMatchObject({ success: false, claimSuccess: false })
  const other = start({ ...task, claimId: 'other', rental_info: { order_id: 10, company_key: 32 } })
  await waitForRuns(2)
  for (const { finish } of started) finish({ success: true })
  expect(await Promise.all([claim, other])).toMatchObject([{ outcome: 'done' }, { outcome: 'done' }])
})

const subject = (order_id: number, claim_data_id?: number) => ({ order_id, company_key: 32, claim_data_id })
const sent = async (order_id: number) =>
  ((await answer('get-sent-claims', [32])) as SentClaim[]).filter(({ orderId }) => orderId === `${order_id}`)

test('a claim counts as possibly sent until its outcome is known', async () => {
  const claim = start({ type: 'diabetes-claim', claimId: 'x', rental_info: subject(20, 7) })
  await waitForRuns(1)
  expect(await sent(20)).toEqual([])
  await started[0].run.beforeSend()
  const [unconfirmed] = await sent(20)
  expect(unconfirmed).toMatchObject({ orderId: '20', claimDataId: '7', confirmed: false })
  expect(await stop('x')).toMatchObject({ success: true })
  const result = await claim
  expect(result).toMatchObject({ outcome: 'unconfirmed', cancelled: true })
  expect(result.error).toBe('접수 여부 모름')

  // Another claim record of the order is another claim. The same record needs a confirmation, even with new dates.
  const other = start({ type: 'diabetes-claim', rental_info: subject(20, 8) })
  await waitForRuns(2)
  started[1].finish({ success: false, error: '[메뉴 이동] 실패' })
  expect(await other).toMatchObject({ outcome: 'not-sent' })
  const patient = { name: '홍길동', use_start_date: '2026-03-07', payment_days: 90 }
  expect(
    await start({ type: 'diabetes-claim', rental_info: subject(20, 7), client_info: patient }),
  ).toMatchObject({
    outcome: 'not-sent',
    alreadySent: true,
  })
  expect(askUser.mock.calls[0][0]).toMatchObject({ message: '홍길동 · 2026.03.07 ~ 2026.06.04' })

  // It is sent again and refused: the record of the first attempt stays.
  const again = start({ type: 'diabetes-claim', rental_info: subject(20, 7), sendAgain: true })
  await waitForRuns(3)
  await started[2].run.beforeSend()
  started[2].finish({ success: false, outcome: 'refused', portalSaid: '이미 접수된 청구입니다.' })
  expect(await again).toMatchObject({ outcome: 'refused', portalSaid: '이미 접수된 청구입니다.' })
  expect(await sent(20)).toEqual([unconfirmed])

  // Once accepted, only the pages know whether it has been rejected since.
  const accepted = start({ type: 'diabetes-claim', rental_info: subject(20, 7), sendAgain: true })
  await waitForRuns(4)
  await started[3].run.beforeSend()
  started[3].finish({ success: true })
  expect(await accepted).toMatchObject({ outcome: 'done' })
  void start({ type: 'diabetes-claim', rental_info: subject(20, 7), sendAgain: false })
  await waitForRuns(5)
  started[4].finish({ success: false, error: '로그인 실패' })
})

const failed = (error: string) => ({ success: false, error })
const rejected = (claimError: string) => ({ success: true, claimSuccess: false, claimError })
const unknown = '접수 여부 모름'
let order = 100
test.each([
  ['a success', { success: true }, 'done'],
  ['a rejected claim', rejected('반려'), 'refused'],
  ['an unknown patient', { success: false, isPatientNotRegistered: true }, 'refused'],
  ['a missing certificate', failed('인증서를 찾을 수 없습니다'), 'not-sent'],
  ['a failed sign-in', failed('로그인 실패'), 'not-sent'],
  ['nothing', undefined, 'unconfirmed', unknown],
  ['an empty record', {}, 'unconfirmed', unknown],
  ['a time-out', failed('timed out'), 'unconfirmed', unknown],
  ['a stale element', failed('stale element reference'), 'unconfirmed', unknown],
  ['an unexpected alert', failed('unexpected alert open: 접수되었습니다'), 'unconfirmed', unknown],
  ['something not found', failed('접수번호를 찾을 수 없습니다'), 'unconfirmed', unknown],
  ['a rejection without a reason', rejected(''), 'unconfirmed', unknown],
  ['a time-out reported as rejection', rejected('응답 시간 초과'), 'unconfirmed'],
  ['a question of the portal', rejected('공단으로 전송하시겠습니까?'), 'unconfirmed', unknown],
  ['an incomplete sentence', rejected('정상 접수되'), 'unconfirmed'],
  ['a missing element reported as rejection', rejected('no such element: #result'), 'unconfirmed', unknown],
  ['an unreadable result', rejected('접수 결과를 확인할 수 없습니다'), 'unconfirmed'],
  [
    'a closed browser',
    failed('no such window'),
    'unconfirmed',
    `사용자의 요청으로 크롬창이 닫혔습니다. ${unknown}`,
  ],
])('a script returns %s', async (_, script, outcome, error?: string) => {
  answers['oxygen-claim'] = () => script as CrawlResult
  const ids = { claimId: 'run', scriptClaimId: 30 }
  const task = { type: 'oxygen-claim', rental_info: subject(++order), sendAgain: true, ...ids, ...company }
  expect(await start(task)).toMatchObject({ outcome, ...(error && { error }) })
  expect(calls[0].task.claimId).toBe(30)
  expect((await sent(order)).map(({ confirmed }) => confirmed)).toEqual(
    { done: [true], unconfirmed: [false] }[outcome] ?? [],
  )
})

test.each([
  ['로그인에 실패했습니다. (알림: 인증서 비밀번호가 일치하지 않습니다.)', true],
  ['로그인에 실패했습니다. 인증서 정보를 확인해주세요.', undefined],
])('a claim after which the certificate must not be tried again: %s', async (error, isCertificateRefused) => {
  const claim = start({ type: 'diabetes-claim', rental_info: subject(50) })
  await waitForRuns(1)
  started[0].finish({ success: false, error })
  expect((await claim).isCertificateRefused).toBe(isCertificateRefused)
})

test('a stop by claim id ends only that run', async () => {
  const [one, two] = ['1', '2'].map((claimId) => start({ type: 'diabetes-claim', claimId }))
  await waitForRuns(2)
  expect(await stop('2')).toEqual({
    success: true,
    message: '공단 청구가 중단되었습니다.',
    category: 'nhis-claim',
  })
  expect(await two).toMatchObject({ cancelled: true })
  expect(started[0].run.signal.aborted).toBe(false)
  started[0].finish({ success: true })
  expect(await one).toMatchObject({ outcome: 'done' })
})

test('a stop without a name ends every run, and resolves when they have ended', async () => {
  answers['oxygen-claim'] = () => new Promise(() => {})
  const runs = [
    start({ type: 'oxygen-claim', ...company }),
    start({ type: 'assistance-claim' }),
    start({ type: 'nhis-model-register' }),
  ]
  await waitForRuns(2)
  await vi.waitFor(() => expect(calls).toHaveLength(1), 20_000)
  expect(await stop('nhis-register')).toEqual({
    success: true,
    message: '공단 품목 조회가 중단되었습니다.',
    category: 'nhis-register',
  })
  expect(await stop('nhis-register')).toEqual({
    success: false,
    message: 'nhis-register 크롤링이 실행 중이 아닙니다.',
  })
  expect(await running()).toHaveLength(2)
  expect(await stop()).toEqual({ success: true, message: '2개의 크롤링이 중단되었습니다.' })
  expect(await running()).toEqual([])
  expect(await stop()).toEqual({ success: false, message: '실행 중인 크롤링이 없습니다.' })
  for (const result of await Promise.all(runs))
    expect(result).toMatchObject({ success: false, cancelled: true })
  expect(closeLeftovers).toHaveBeenCalled()
})

test('a claim that the insurer has already accepted is not reported as stopped', async () => {
  const claim = start({ type: 'diabetes-claim', claimId: 'sent' })
  await waitForRuns(1)
  started[0].finish({ success: true })
  expect(await stop('sent')).toMatchObject({
    success: false,
    message: '중단하기 전에 작업이 이미 완료되었습니다.',
  })
  expect(await claim).toMatchObject({ outcome: 'done' })
})

test('a result that came during a page reload reaches the new page', async () => {
  const ends = async (claimId: string) => {
    const claim = start({ type: 'diabetes-claim', claimId })
    await vi.waitFor(() => expect(started.at(-1)?.task.claimId).toBe(claimId), {
      interval: 2,
      timeout: 20_000,
    })
    started.at(-1)!.finish({ success: true, claimId })
    await claim
  }
  const waitForResults = (...claims: string[]) =>
    vi.waitFor(() => expect(finished().map(({ result }) => result.claimId)).toEqual(claims), 20_000)
  vi.useFakeTimers({ toFake: ['Date'] })
  await ends('long before')
  vi.advanceTimersByTime(10_000)
  await ends('just before')
  loadPage()
  await running()
  await waitForResults('just before')
  // Another part of the page starts to listen.
  await running()
  await waitForResults('just before', 'just before')
  vi.advanceTimersByTime(10_000)

  // After a crash, the new page sends requests before its window reports that it has loaded.
  connectPage(null)
  await ends('without a page')
  await running()
  loadPage()
  await waitForResults('without a page')
  await ends('as usual')
  await waitForResults('without a page', 'as usual')
  vi.useRealTimers()
})

test('an early sign-in follows the switch of its claim and can be stopped', async () => {
  const request = { type: 'diabetes-claim', ...company }
  vi.stubEnv('USE_PW_DIABETES', 'False ')
  expect(await answer('prewarm-nhis', [request])).toEqual({ success: false, skipped: true })
  vi.stubEnv('USE_PW_DIABETES', undefined)
  let signal!: AbortSignal
  prewarm.mockImplementationOnce(async (...args: unknown[]) => {
    signal = (args[1] as FlowRun).signal
    await new Promise((resolve) => signal.addEventListener('abort', resolve))
  })
  expect(await answer('prewarm-nhis', [request])).toEqual({ success: true })
  expect(await running()).toEqual([])
  await vi.waitFor(() => expect(signal).toBeDefined(), 20_000)
  expect(await stop()).toMatchObject({ success: true, category: 'nhis-claim' })
})
