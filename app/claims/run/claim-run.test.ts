/*
 * Runs claims from `claimRun.send` to their end against a fake desktop host and a fake server, and
 * checks what the user, the shared log and local storage hold afterwards. The hook before each
 * test builds both fakes around shared variables: a test sets the host's answer or swaps a server
 * handler, sends a claim, then looks at the tasks, the recorded claims and the stored log entries.
 * Some tests drive the log directly to set up what another computer has stored. The last tests
 * check the fields built for the portal and need no claim run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ClaimTask } from '@bridge/index'
import { $dialog, session } from '@/core'
import { readServerClock } from '@/core/http/server-clock'
import { clearAllStorage } from '@/core/session/purge'
import { failureList } from '@/testing/failure-list'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { claimFailures, claimLog, LOOK_FIRST } from './claim-log'
import { claimRun, type ClaimJob } from './claim-run'
import { clientInfoOf, type ClaimOrder } from './claim-task'
import { retryRecording, unrecordedClaims } from './accepted-claims'

const order: ClaimOrder = {
  id: 7,
  oxygenType: '',
  oxygenStart: '',
  oxygenEnd: '',
  rentalStart: '2026-01-05',
  diabetesStart: '',
  products: [],
}
/**
 * By default an attended claim without documents, so `send` goes through file preparation with an
 * empty list and emits page events at the end. `more` is spread last and replaces any default.
 */
const job = (more: Partial<ClaimJob> = {}): ClaimJob => ({
  kind: 'oxygen',
  step: '청구등록',
  id: 3,
  orderId: 7,
  name: '김하늘',
  // Returning content lets the claim go out. A string in its place would end the claim as
  // `skipped`.
  read: async () => ({ info: { name: '김하늘' }, products: [] }),
  files: [],
  ...more,
})
let tasks: ClaimTask[]
/**
 * Read when the host is called, so a test sets it before sending. A promise that stays open keeps
 * the claim running until the test resolves it.
 */
let result: object | Promise<object>
let isAway: boolean
let recorded: object[]
let server: Parameters<typeof fakeServer>[0]
let log: ReturnType<typeof failureList>
/**
 * `discard` appends to this list, so the last element is the id of the attempt released most
 * recently.
 */
const releasedRun = () => JSON.parse(localStorage.getItem('releasedClaims_') ?? '[]').at(-1)
const logged = () => log.stored.map(({ failure_reason }) => failure_reason)

beforeEach(() => {
  ;[tasks, recorded, isAway] = [[], [], false]
  result = { success: true, outcome: 'done' }
  localStorage.clear()
  // The faked clock moves on by 400 ms for each 400 ms of real time, so waits in the tested code
  // end without a test advancing them.
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 400 })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  window.DesktopBridge = {
    isDesktop: true,
    startCrawling: async (task: ClaimTask) => (tasks.push(task), result),
    stopCrawling: vi.fn(async () => ({ success: true })),
    saveCrawlingFiles: async ({ files }: { files: { name: string }[] }) => ({
      success: true,
      files: files.map(({ name }) => ({ name, originalName: name, path: `/tmp/${name}` })),
      failed: [],
    }),
  } as never
  log = failureList()
  // The log's handlers are copied into a new object: a test can replace one here and still find
  // the original in `log.answers`. Tests change this object after it was handed to `fakeServer`,
  // so they must assign to its keys and not to the variable.
  server = {
    ...log.answers,
    'POST /claimCrawlResult': (claim) => {
      // A 502 can come from a proxy, so it stands for a server that is away and not for one that
      // rejects the claim.
      if (isAway) throw refusal(502)
      recorded.push(claim)
    },
  }
  fakeServer(server)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  window.DesktopBridge = undefined
})

test('a task contains order and record, and an accepted claim is recorded on our server', async () => {
  expect(await claimRun.send(job())).toMatchObject({ outcome: 'done', isRecorded: true })
  expect(tasks[0]).toMatchObject({ type: 'oxygen-claim', rental_info: { order_id: 7, claim_data_id: 3 } })
  // `stage` is undefined for an attended claim, and `toEqual` ignores undefined properties.
  expect(recorded).toEqual([{ orderId: 7, claimDataId: 3, claimType: 'oxygen', step: '청구등록' }])
  expect([claimRun.running, unrecordedClaims()]).toEqual([null, []])
})

test('an accepted claim is recorded once our server responds, and never sent again', async () => {
  isAway = true
  expect(await claimRun.send(job())).toMatchObject({ outcome: 'done', isRecorded: false })
  expect(unrecordedClaims()).toMatchObject([{ claimDataId: 3 }])
  isAway = false
  await retryRecording()
  expect([tasks.length, recorded.length, unrecordedClaims()]).toEqual([1, 1, []])
})

// One task covers claims 3 and 4 of the order, so a single acceptance must lead to two records on
// the server, although only one thing was sent to the insurer.
test('a delegation is recorded for each claim that it covers, also after our server was away', async () => {
  isAway = true
  const end = await claimRun.send(job({ kind: 'diabetes', step: '위임내역등록', others: [4] }))
  expect(end).toMatchObject({ outcome: 'done', isRecorded: false })
  isAway = false
  await retryRecording()
  expect(recorded).toMatchObject([{ claimDataId: 3 }, { claimDataId: 4 }])
  expect(tasks).toHaveLength(1)
})

// Unlike a 502, a 404 is a final answer: the claim must not stay in the list of those to record
// later.
test('a claim deleted after its acceptance is reported to our server only once', async () => {
  server['POST /claimCrawlResult'] = () => {
    throw refusal(404)
  }
  expect((await claimRun.send(job())).outcome).toBe('done')
  expect(unrecordedClaims()).toEqual([])
})

// The third row shows the host's outcome being replaced: `endOf` turns `not-sent` with
// `isPatientNotRegistered` into `not-registered`.
test.each([
  ['refused', { outcome: 'refused', error: '자격이 없습니다' }],
  ['unconfirmed', { outcome: 'unconfirmed', error: '청구내역을 확인하세요' }],
  ['not-registered', { outcome: 'not-sent', error: '', isPatientNotRegistered: true }],
])('%s is no success and records nothing', async (outcome, answer) => {
  result = { success: false, ...answer }
  expect((await claimRun.send(job())).outcome).toBe(outcome)
  expect([recorded, unrecordedClaims()]).toEqual([[], []])
})

/**
 * The third part of the prefix is an attempt id, here `other`. With it, an entry younger than 15
 * minutes counts as `sending`.
 */
const sending = (id: number, num?: number) => ({
  num,
  failure_reason: `[oxygen-claim ${id} other] 접수 여부 모름`,
})
// The last column is the number of log entries left. The attempt's own entry gets a number between
// 50 and 500, so a colleague's 50 wins and 500 loses. Without an attempt id the number does not
// matter: an unknown or accepted entry blocks even at 500. Claim 33 must not match claim 3, which
// is why whole keys are compared and not their beginnings.
test.each<[string, object, string, number]>([
  ['is sent by a colleague who came first', sending(3, 50), 'skipped', 1],
  ['is sent by a colleague who came later', sending(3, 500), 'done', 0],
  ['may have been sent', { num: 500, failure_reason: '[oxygen-claim 3] 접수 여부 모름' }, 'skipped', 1],
  ['was accepted', { num: 500, failure_reason: '[oxygen-claim 3] 접수 확인됨' }, 'skipped', 1],
  ['has failed before', { num: 50, failure_reason: '[oxygen-claim 3] 자격이 없습니다' }, 'done', 0],
  ['is another one than a colleague sends', sending(33, 50), 'done', 1],
])('a claim that %s', async (_, other, outcome, left) => {
  // The entry must be recent, or one with an attempt id would count as `unknown` instead of
  // `sending`.
  log.stored.push({ created_at: new Date().toISOString(), ...other })
  const end = await claimRun.send(job())
  expect([end.outcome, tasks.length]).toEqual([outcome, outcome === 'done' ? 1 : 0])
  expect(log.stored).toHaveLength(left)
})

test('while the server does not respond no claim is sent, and a log entry that arrives late is deleted', async () => {
  const read = log.answers['GET /automationFailure']
  // Storing the entry still works and only reading it back fails. `reserve` then rejects, because
  // nobody can tell whether another computer came first.
  server['GET /automationFailure'] = () => {
    throw networkError()
  }
  expect(await claimRun.send(job())).toMatchObject({
    outcome: 'not-sent',
    error: expect.stringMatching(/서버|네트워크/),
  })
  server['GET /automationFailure'] = read
  // It carries the id of the attempt just released. The next read finds that id among the obsolete
  // ones, hides the entry and deletes it.
  log.add({ failure_reason: `[oxygen-claim 3 ${releasedRun()}] 접수 여부 모름` })
  await claimLog.load('oxygen')
  expect([tasks, logged()]).toEqual([[], []])
})

test('an entry that the server has stored twice does not block its own claim', async () => {
  const store = server['POST /automationFailure']!
  // Both entries carry the same attempt id. `reserve` leaves out entries by that id and not by
  // number, otherwise the lower-numbered twin would look like a colleague's.
  server['POST /automationFailure'] = (sent) => (store(sent), store(sent))
  expect((await claimRun.send(job())).outcome).toBe('done')
  expect(logged()).toEqual([])
})

test('an accepted claim is no failure, even if its log entry could not be deleted at first', async () => {
  const remove = server['DELETE /automationFailure/:num']
  server['DELETE /automationFailure/:num'] = () => {
    throw refusal(503)
  }
  await claimRun.send(job())
  server['DELETE /automationFailure/:num'] = remove
  await claimLog.load('oxygen')
  expect(logged()).toEqual([])
})

test('this computer remembers a claim’s log entry before it sends the claim', async () => {
  const known: unknown[] = []
  // `read` is called after the entry was reserved, so it sees what a crash at that point would
  // leave behind. The string it returns ends the claim as skipped, which releases the same id.
  await claimRun.send(
    job({ read: async () => (known.push(claimRun.pending()[0]?.entry), '삭제되었습니다.') }),
  )
  expect([known, claimRun.pending()]).toEqual([[releasedRun()], []])
})

test('a claim in progress is no failure on a computer with a wrong clock', async () => {
  const sentAt = new Date()
  log.add({ ...sending(3), created_at: sentAt.toISOString() })
  // The local clock is now an hour ahead while the server's stays at the time of sending. By local
  // time the entry would be 60 minutes old, past the limit of 15, and would show as an unknown
  // outcome.
  vi.setSystemTime(sentAt.getTime() + 3_600_000)
  readServerClock({ headers: { date: sentAt.toUTCString() } })
  await claimLog.load('oxygen')
  // The server clock outlives the test, so it is brought back in line with the local one.
  readServerClock({ headers: { date: new Date().toUTCString() } })
  expect([claimFailures.oxygen, claimLog.sent(job())]).toMatchObject([[], [{ state: 'sending' }]])
})

test('a claim is sent although the server refuses its log entry', async () => {
  server['POST /automationFailure'] = () => {
    throw refusal(404)
  }
  expect((await claimRun.send(job())).outcome).toBe('done')
})

test('an unknown outcome is logged for other computers until the claim is accepted', async () => {
  result = { success: false, outcome: 'unconfirmed', error: '접수 여부 모름 (공단 알림: 점검)' }
  await claimRun.send(job())
  // The stored outcome has no attempt id, so other computers see it as unknown at once and not as
  // still sending. The entry reserved before sending is deleted after this one is stored.
  expect(logged()).toEqual([`[oxygen-claim 3] 접수 여부 모름 (공단 알림: 점검)\n${LOOK_FIRST}`])
  expect(claimFailures.oxygen).toMatchObject([{ failure_reason: expect.stringMatching(/^접수 여부 모름/) }])
  // The user sends it again, and it is accepted.
  claimLog.allowAgain(claimLog.sent(job()))
  result = { success: true, outcome: 'done' }
  await claimRun.send(job())
  expect([tasks.length, logged()]).toEqual([2, []])
})

test('an accepted claim has no failures left, and a new failure replaces earlier ones', async () => {
  for (const reason of ['자격이 없습니다', '로그인 실패'])
    log.add({ failure_reason: `[oxygen-claim 3] ${reason}` })
  log.add({ failure_reason: '[oxygen-claim 4] 다른 청구' })
  await claimLog.load('oxygen')
  await claimLog.add(job(), '기간 오류')
  expect(logged()).toEqual(['[oxygen-claim 3] 기간 오류', '[oxygen-claim 4] 다른 청구'])
  await claimRun.send(job())
  expect(logged()).toEqual(['[oxygen-claim 4] 다른 청구'])
})

test('a repeat without an answer leaves an accepted claim accepted', async () => {
  log.add({ failure_reason: '[diabetes-claim 3] 접수 확인됨' })
  await claimLog.load('diabetes')
  // `storeOutcome` leaves accepted entries out of those it replaces when the new outcome is
  // unknown.
  await claimLog.storeOutcome(job({ kind: 'diabetes' }), 'unknown')
  expect(claimLog.claimIds('diabetes', 'accepted')).toEqual([3])
})

test('a notification in response to a delegation means that the patient is not registered', async () => {
  result = { success: false, outcome: 'refused', error: '', notification: '수급자 등록 후 이용하세요.' }
  expect((await claimRun.send(job({ step: '위임내역등록' }))).outcome).toBe('not-registered')
  // The same answer to a claim stays a refusal: a notification has this meaning just for the
  // delegation step. An unconfirmed outcome is kept even there, since the insurer may have the
  // delegation.
  expect((await claimRun.send(job())).outcome).toBe('refused')
  result = {
    success: false,
    outcome: 'unconfirmed',
    error: '접수 여부 모름',
    notification: '접수되었습니다.',
  }
  expect((await claimRun.send(job({ step: '위임내역등록' }))).outcome).toBe('unconfirmed')
})

test('no second claim is sent while one runs, and only the running one can be stopped', async () => {
  let end = (_: object) => {}
  result = new Promise<object>((resolve) => (end = resolve))
  const first = claimRun.send(job())
  await vi.waitFor(() => expect(tasks).toHaveLength(1))
  expect(await claimRun.send(job({ orderId: 8 }))).toMatchObject({ outcome: 'not-sent' })
  const { id } = claimRun.running!
  // An id that is not running counts as ended, so the host is not called and the running claim
  // goes on.
  expect(await claimRun.stop('one that has ended meanwhile')).toBe(true)
  await claimRun.stop(id)
  expect(vi.mocked(window.DesktopBridge!.stopCrawling).mock.calls).toEqual([[id]])
  end({ success: false, outcome: 'stopped', error: '' })
  expect([(await first).outcome, claimRun.running, tasks.length]).toEqual(['stopped', null, 1])
})

test('after a logout a claim in progress keeps its ids, and its patient’s name is never stored in plain text', async () => {
  let end = (_: object) => {}
  result = new Promise<object>((resolve) => (end = resolve))
  const sent = claimRun.send(job())
  await vi.waitFor(() => expect(tasks).toHaveLength(1))
  expect(claimRun.pending()).toMatchObject([{ orderId: 7, patient: '김하늘' }])
  // Names are kept in the encrypted storage, apart from the ids, so a logout can delete them while
  // the claim stays traceable.
  expect(JSON.stringify({ ...localStorage })).not.toContain('김하늘')
  // An expired session, then a logout.
  for (const [end, patient] of [
    ['login-page', '김하늘'],
    ['logout', ''],
  ] as const) {
    clearAllStorage(end)
    expect(claimRun.pending()).toMatchObject([{ orderId: 7, claimDataId: 3, patient }])
  }
  end({ success: true, outcome: 'done' })
  await sent
  expect([recorded.length, claimRun.pending()]).toEqual([1, []])
})

test('a user who signed in meanwhile gets no result, and the claim stays pending', async () => {
  let end = (_: object) => {}
  result = new Promise<object>((resolve) => (end = resolve))
  const sent = claimRun.send(job())
  await vi.waitFor(() => expect(tasks).toHaveLength(1))
  // Stands for another sign-in. `send` compares this number at its end: on a difference it
  // withholds the outcome and frees the portal, but leaves the claim in the pending list.
  session.number++
  end({ success: false, outcome: 'unconfirmed', error: '' })
  expect([await sent, claimRun.running]).toEqual([{ outcome: 'given-up' }, null])
  expect(claimRun.pending()).toMatchObject([{ claimDataId: 3 }])
})

test('documents that cannot be downloaded are listed, and the user decides', async () => {
  // Each reply but the first fails differently: a web page labelled as PDF, a PDF of a few bytes,
  // and an HTTP error. The good one is padded to 100 characters so that it does not count as torn.
  const replies: Record<string, Response> = {
    good: new Response('%PDF-1'.padEnd(100), { headers: { 'content-type': 'application/pdf' } }),
    expired: new Response('<!doctype html>', { headers: { 'content-type': 'application/pdf' } }),
    torn: new Response('%PDF-1', { headers: { 'content-type': 'application/pdf' } }),
    gone: new Response('', { status: 404 }),
  }
  vi.stubGlobal('fetch', async (url: string) => replies[url])
  // Null means that the user cancels. This comes before the log entry is reserved.
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  const files = Object.keys(replies).map((url) => ({ fileName: `${url}.pdf`, url, documentType: '' }))
  expect((await claimRun.send(job({ files }))).outcome).toBe('given-up')
  expect(question.mock.calls[0][0].html).toMatch(
    /expired\.pdf \(파일 대신.*torn\.pdf \(내용이 비어.*gone\.pdf \(다운로드 실패 \(HTTP 404\)\)/s,
  )
  expect(tasks).toEqual([])
})

const claim = (fields: object) => ({ num: 1, number: '500101-1234567', ...fields }) as never
const devices = (home: boolean, mobile: boolean, both: boolean) => ({
  homeOxygen: home,
  mobileOxygen: mobile,
  simultaneousOxygen: both,
})
const bothDevices = {
  home_oxygen_number: 'A',
  home_start_date: '2026-01-01',
  mobile_oxygen_number: 'B',
  mobile_start_date: '2026-01-01',
}
// `toMatchObject` checks just the listed fields. In the fourth row, 15:00 UTC on 31 January is
// midnight in Korea, so the date becomes 1 February. The last row has no start date of its own and
// takes the order's rental start, 5 January.
test.each([
  [
    'the order holds both',
    '청구등록',
    '가정용/휴대용',
    { receipt_type: '가정용' },
    devices(true, true, true),
  ],
  [
    'the record has both',
    '청구등록',
    '',
    bothDevices,
    { ...devices(false, false, true), receiptType: '동시접수' },
  ],
  ['the record has both, for a delegation', '위임내역등록', '', bothDevices, devices(true, true, false)],
  [
    'a claim',
    '청구등록',
    '휴대용',
    { start_date: '2026-01-31T15:00:00Z', gas_item2: '1', home_count: '3차' },
    {
      oxygenSdate: '20260201',
      bloodGasItem2: true,
      bloodGasItem1: false,
      homeBillingCount: '3차',
      issuanceType: '최초',
      resident_num1: '500101',
      resident_num2: '1234567',
    },
  ],
  ['a delegation', '위임내역등록', '가정용', {}, { resident_num: '5001011234567', oxygenSdate: '20260105' }],
] as const)('fields for the portal: %s', (_, step, oxygenType, fields, expected) => {
  expect(clientInfoOf('oxygen', step, claim(fields), { ...order, oxygenType })).toMatchObject(expected)
})

test('diabetes and assistive claims bring their own fields', () => {
  const diabetes = clientInfoOf(
    'diabetes',
    '청구등록',
    claim({ purchase_date: '2026-02-01', cgm_lot: 'L1', continuous_glucose: 1 }),
    order,
  )
  expect(diabetes).toMatchObject({ purchase_date: '20260201', lot: 'L1', continuousGlucose: true })
  const device = clientInfoOf(
    'assistance',
    '청구등록',
    claim({ device_lr: 'L', insp_doctor_license_no: '9', claim_amount: 5 }),
    order,
  )
  // The record has no value for `prescInstSame`, and the portal's field is still expected to be 0
  // and not undefined.
  expect(device).toMatchObject({ deviceLR: 'L', inspDoctorLicenseNo: '9', claimAmount: 5, prescInstSame: 0 })
})
