/*
 * Runs claims and early sign-ins through the real runner in a browser window, against one test
 * portal that serves the whole run. The claim itself is a mock: each test puts its page actions
 * into `during`, and `seen` records which claims ran and under which company. The portal's
 * counters and trouble switches show what the runner requested and how it copes with failures. The
 * window, the sign-in and the runner's queue outlive a test, so a test that needs a new sign-in
 * first expires the sessions.
 */
import type { CrawlResult, CrawlTask } from '@bridge'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { BrowserContext, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { certificate, patient, runTask, startTestPortal } from '../testing/test-portal'
import { createNhisRunner, prewarmNhis } from './nhis-runner'
import { leavePortal } from './portal-window'

let setup: Awaited<ReturnType<typeof startTestPortal>>
/** What the mock claim does on the page. */
let during: (page: Page) => Promise<Partial<CrawlResult> | void>
/** Claims that ran, with the company of their session. */
const seen: string[] = []
const flow = createNhisRunner({
  label: '시험청구',
  // The company name is read from the page itself, so an entry in `seen` proves which session the
  // claim really had.
  loadRunner: async () => async (page, task) => {
    seen.push(`${task.claimId}: ${await page.locator('#member').innerText()}`)
    // The result of `during` is spread last: `{ success: false }` replaces the default success,
    // and a `during` that returns nothing leaves it.
    return { success: true, ...(await during(page)) }
  },
})
const run = (claimId: string, changes: Partial<CrawlTask> = {}, signal?: AbortSignal) =>
  runTask(flow, { type: 'diabetes-claim', claimId, client_info: patient, ...changes }, signal)
/**
 * Visits add up over the tests, so compare this number with an earlier one instead of a fixed
 * value.
 */
const starts = () => setup.portal.visits.filter(({ path }) => path === '/portal/index.do').length

beforeAll(async () => void (setup = await startTestPortal()))
afterAll(() => setup.close())
beforeEach(() => {
  during = async () => {}
  // Setting the length to 0 empties both arrays in place, so other holders of the same array see
  // the change too.
  seen.length = setup.portal.signIns.length = 0
  setup.portal.trouble = {}
})

test('every claim runs in the session of its own company', async () => {
  const { portal } = setup
  portal.certificateWindow = 'frame'
  await run('a')
  await run('b')
  portal.certificateWindow = 'popup'
  await run('c', { certificateName: '새롬의료기' })
  // Without a certificate the runner answers before the claim joins the queue, so `d` appears
  // neither in `seen` nor in `signIns`.
  expect(await run('d', { certificateName: '', cert_password: '' })).toMatchObject({
    success: false,
    error: '인증서 이름 또는 비밀번호가 없습니다.',
  })
  // The user has signed in by hand for another company, in the same window.
  portal.signInByHand('한빛메디케어(구)')
  await run('e', { certificateName: '새롬의료기' })
  // The user has signed out of the program.
  await leavePortal()
  await run('f', { certificateName: '새롬의료기' })
  const saerom = ['c: 새롬의료기 님', 'e: 새롬의료기 님', 'f: 새롬의료기 님']
  expect(seen).toEqual(['a: 한빛메디케어 님', 'b: 한빛메디케어 님', ...saerom])
  // Four sign-ins for five claims that ran: `b` reuses the session of `a`, while `c` changes the
  // company, `e` follows the sign-in by hand and `f` the sign-out.
  expect(portal.signIns).toEqual(['한빛메디케어', '새롬의료기', '새롬의료기', '새롬의료기'])
})

test.each([
  ['a patient without a name', { client_info: { ...patient, name: ' ' } }, /이름이 없어/],
  [
    'half a resident number',
    { client_info: { ...patient, resident_num2: '1******' } },
    /번호가 완전하지 않아/,
  ],
  ['a missing attachment', { files: ['/nowhere/처방전.pdf'] }, /: 처방전.pdf \(파일이 없습니다\)$/],
])('%s: the claim fails before a window opens', async (_, changes, reason) => {
  // The unknown certificate is a probe: had the runner tried to sign in, the error would name the
  // certificate instead of the expected reason.
  const result = await run('a', { ...changes, certificateName: '없는회사' })
  expect(result).toMatchObject({ outcome: 'not-sent', error: expect.stringMatching(reason) })
})

test.each([
  ['a portal that never responds', 'silent'],
  ['a frozen page', 'frozen'],
] as const)('%s delays neither a stop nor the next claim', async (_, trouble) => {
  const { portal } = setup
  const stopIn = async (action: string) => {
    portal.trouble = { [action]: trouble }
    const stop = new AbortController()
    const asked = () => portal.visits.filter(({ path }) => path.endsWith(action)).length
    const before = asked()
    const claim = run(action, {}, stop.signal)
    // The stop must hit a request that is already hanging, so the test first waits until the
    // portal has received it.
    await vi.waitUntil(() => asked() > before, { timeout: 20_000 })
    const start = performance.now()
    stop.abort()
    expect(await claim).toMatchObject({ outcome: 'stopped' })
    expect(performance.now() - start).toBeLessThan(10_000)
  }
  during = async (page) => void (await page.evaluate("portal.ask('save')"))
  await stopIn('save')
  await stopIn('start')
  portal.trouble = {}
  during = async () => {}
  // A turn that never ended would block the queue, and this claim would not finish.
  expect(await run('next')).toMatchObject({ outcome: 'done' })
})

test('a frozen page is replaced, and an unsaved form next to it stays open', async () => {
  let form!: Page
  // The `notice` makes the runner keep this page open as an unsaved form.
  during = async (page) => ((form = page), { notice: '저장해 주세요.' })
  await run('form')
  during = async (page) => {
    void page.evaluate('setTimeout(() => { for (;;); })')
    // Gives the endless loop time to start. The failed result then keeps the runner from returning
    // the page to the start page, so the next claim meets it frozen.
    await page.waitForTimeout(200)
    return { success: false }
  }
  await run('frozen')
  // The runner catches a failed expectation in here and turns it into a failed claim, so the
  // outcome must be checked outside as well.
  during = async (page) => void expect(page.context()).toBe(form.context())
  expect(await run('next')).toMatchObject({ outcome: 'done' })
  // The two pages are the form and the page that replaced the frozen one.
  expect([form.isClosed(), form.context().pages().length]).toEqual([false, 2])
  await form.close()
})

test('claims run one after the other, and a stop ends only its own claim', async () => {
  let running = 0
  let most = 0
  const stopFirst = new AbortController()
  const stopWaiting = new AbortController()
  during = async (page) => {
    most = Math.max(most, ++running)
    // Only the first claim finds one entry here. It stops the waiting claim while that is still
    // queued, and itself 50 ms later, within its own wait of 300 ms.
    if (seen.length === 1) {
      stopWaiting.abort()
      setTimeout(() => stopFirst.abort(), 50)
    }
    await page.waitForTimeout(300).finally(() => running--)
  }
  const results = await Promise.all([
    run('first', {}, stopFirst.signal),
    run('waiting', {}, stopWaiting.signal),
    run('third'),
  ])
  const stopped = { success: false, cancelled: true, error: '사용자가 청구를 중지했습니다.' }
  expect(results).toMatchObject([stopped, stopped, { success: true }])
  expect(most).toBe(1)
  expect(seen.map((line) => line.split(':')[0])).toEqual(['first', 'third'])
})

test('after an early sign-in a claim skips the start page; a running claim is not disturbed', async () => {
  const request = { type: 'diabetes-claim', ...certificate }
  const { signal } = new AbortController()
  during = async () => {
    // The running claim counts in the queue, so the early sign-in is skipped at once. Waiting for
    // a turn here would deadlock, because the claim awaits this call.
    expect(await prewarmNhis(request, { signal })).toEqual({ success: false, skipped: true })
  }
  await run('a')
  during = async (page) => void (await page.goto('about:blank'))
  await run('b', {}, signal)
  expect(await prewarmNhis(request, { signal })).toMatchObject({ success: true })
  const before = starts()
  // Counted while the claim runs, because after a success the runner takes the page back to the
  // start page.
  during = async () => void expect(starts()).toBe(before)
  expect(await run('c')).toMatchObject({ success: true })
})

test('a password refused at the early sign-in is not tried again by its claim', async () => {
  setup.portal.expireSessions()
  const wrong = { ...certificate, cert_password: 'wrong-password' }
  const { signal } = new AbortController()
  const attempts = () => setup.portal.visits.filter(({ path }) => path.endsWith('/sign-in')).length
  const before = attempts()
  // Not awaited, yet it takes its place in the queue before the claim does. The claim then finds
  // the stored refusal and reports it without a second attempt.
  void prewarmNhis({ type: 'diabetes-claim', ...wrong }, { signal })
  expect(await run('a', wrong)).toMatchObject({ outcome: 'not-sent', isCertificateRefused: true })
  expect(attempts()).toBe(before + 1)
  expect(await run('b')).toMatchObject({ success: true })
})

test.each([
  ['a wrong password', () => {}, { cert_password: 'wrong-password' }, /비밀번호가 일치하지 않습니다/],
  [
    'an unknown certificate',
    () => {},
    { certificateName: '없는회사' },
    /인증서를 찾을 수 없습니다: 없는회사/,
  ],
  [
    'maintenance',
    () => void (setup.portal.maintenance = '시스템 점검 안내'),
    {},
    /점검\/오류 안내가 감지되었습니다/,
  ],
  [
    'a start page that fails',
    () => void (setup.portal.trouble = { index: 'broken' }),
    {},
    /^공단 첫 화면이 열리지 않습니다 \(오류 500\)/,
  ],
])('%s is reported, and the next claim works', async (_, prepare, changes, reason) => {
  // After a failed claim the next one opens the start page again.
  during = async () => ({ success: false })
  await run('before')
  during = async () => {}
  seen.length = 0
  setup.portal.expireSessions()
  // The trouble starts only now, so that the claim `before` can still sign in.
  prepare()
  const result = await run('a', changes)
  expect(result).toMatchObject({ success: false, claimSuccess: false, step: '공단 로그인' })
  expect(result.error).toMatch(reason)
  Object.assign(setup.portal, { maintenance: '', trouble: {} })
  expect(await run('b')).toMatchObject({ success: true })
  expect(seen).toEqual(['b: 한빛메디케어 님'])
})

test('only the insurer reaches programs on this computer', async () => {
  const states: string[] = []
  during = async (page) => {
    const other = await page.context().newPage()
    // The same server under another host name is another origin for the browser, so the permission
    // given to the portal must not apply there.
    await other.goto(page.url().replace('127.0.0.1', 'localhost'))
    for (const site of [page, other])
      states.push(
        await site.evaluate(async () => {
          const name = 'local-network-access' as PermissionName
          return (await navigator.permissions.query({ name })).state
        }),
      )
    await other.close()
  }
  await run('a')
  expect(states).toEqual(['granted', 'prompt'])
})

test('closing the window ends the claim, and no secret reaches the log', async () => {
  let window!: BrowserContext
  during = async (page) => void (window = page.context())
  await run('before')
  setup.portal.expireSessions()
  setup.portal.trouble = { certificates: 'silent' }
  const { visits } = setup.portal
  // Old visits would satisfy the wait below before the new sign-in has reached the certificate
  // list.
  visits.length = 0
  const signingIn = run('a')
  await vi.waitUntil(() => visits.some(({ path }) => path.endsWith('/certificates')), { timeout: 20_000 })
  await window.pages().at(-1)!.close()
  expect(await signingIn).toMatchObject({ outcome: 'not-sent', isBrowserClosed: true })
  setup.portal.trouble = {}

  during = async (page) => {
    await page.context().close()
    await page.locator('#x').fill('wrong-password')
  }
  expect(await run('a')).toMatchObject({
    success: false,
    isBrowserClosed: true,
    error: '브라우저 창이 닫혀 작업을 완료하지 못했습니다. 창을 닫지 말고 다시 시도해 주세요.',
  })
  during = async (page) => void (await page.locator('#x').fill('wrong-password', { timeout: 50 }))
  expect(await run('b')).toMatchObject({ success: false })
  const log = readFileSync(join(setup.folder, 'logs/main.log'), 'utf8')
  // Shows that the errors were logged at all; otherwise an empty log would also pass the check for
  // secrets.
  expect(log).toContain('처리 오류')
  expect(log).not.toMatch(/wrong-password|demo-only/)
})
