/*
 * Exercises sending claims again from the user's choice to the final report, with a fake desktop
 * host, scripted dialogs and a fake server. The host puts each patient it is asked to send into
 * `sent` and answers with `result`, while `log` holds the entries that the server has stored. A
 * test sets `result` or replaces a server answer, runs `reclaimRefused`, and then compares these
 * three with the messages shown. A colleague's computer or a restarted program is imitated by
 * resetting the modules and importing them again, so that only what is stored or copied carries
 * over.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { CrawlTask } from '@bridge/index'
import { $dialog, $globalState, globalMessageSystem, secretStorage } from '@/core'
import { failureList } from '@/testing/failure-list'
import { fakeServer, networkError } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { claimFailures, claimLog } from '../run/claim-log'
import { historyRow } from './history-row'
import { beginReclaim, reclaimStateOf } from './pending-reclaims'
import { reclaimRefused, stopReclaims } from './reclaim'

/**
 * The status must contain "지급불가", since `reclaimRefused` leaves out rows with another one.
 */
const rows = ['가람', '나래', '다솜'].map((name, id) =>
  historyRow({ id: String(id + 1), 수진자명: name, 처리상태: '지급불가' }),
)
let sent: string[]
let result: object
let log: ReturnType<typeof failureList>

beforeEach(() => {
  ;[sent, result, log] = [[], { success: true, outcome: 'done' }, failureList()]
  // Without both certificate values `mayReclaim` returns false, and no test would get as far as a
  // dialog.
  Object.assign($globalState, {
    company_key: 7,
    company_certificate_id: '회사',
    company_certificate_pw: 'pw',
  })
  globalMessageSystem.setUserId('staff')
  window.DesktopBridge = {
    isDesktop: true,
    // The name is recorded before the answer is given, so `sent` also includes claims that the
    // host then refuses. `result` is read at the time of the call, which lets a test change it
    // between two runs.
    startCrawling: async ({ patientName }: CrawlTask) => (sent.push(String(patientName)), result),
    stopCrawling: async () => ({ success: true }),
    getRunningCrawls: async () => [],
  } as never
  // This category needs neither tax data nor files, so a run goes straight from the dialogs to
  // sending.
  vi.spyOn($dialog, 'choose').mockResolvedValue('patient')
  // Staff send what the dialog has preselected.
  vi.spyOn($dialog, 'form').mockImplementation(async (_, { rows, sent }: any) =>
    rows.filter((row: object) => !sent.includes(row)),
  )
  fakeServer(log.answers)
})
afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  window.DesktopBridge = undefined
})

test('a colleague sees which claims were sent again, and leaves them out', async () => {
  await reclaimRefused(rows.slice(0, 2))
  expect(sent).toEqual(['가람', '나래'])
  // The other computer has only the common list.
  vi.resetModules()
  localStorage.clear()
  const colleague = await import('./reclaim')
  const core = await import('@/core')
  // The newly imported core has its own state. Without the certificate and company key the
  // colleague's run would end before the dialog opens.
  Object.assign(core.$globalState, { ...$globalState })
  const form = vi.spyOn(core.$dialog, 'form').mockResolvedValue(null)
  const { fakeServer: serve } = await import('@/testing/fake-server')
  serve(log.answers)
  await colleague.reclaimRefused(rows)
  expect(form.mock.calls[0][1]).toMatchObject({ sent: [{ name: '가람' }, { name: '나래' }] })
  await claimLog.load('oxygen')
  expect(claimFailures.oxygen).toEqual([])
})

test('a claim that a colleague sends again in the same second is left to them', async () => {
  // The original answer is kept because the replacement below calls it twice for one patient.
  const answer = log.answers['POST /automationFailure']
  fakeServer({
    ...log.answers,
    'POST /automationFailure': (entry) => {
      // Replaces the last word before the bracket, so "[re-oxygen-claim 5 a]" becomes
      // "[re-oxygen-claim 5 colleague]" and the entry looks like one from another computer.
      const failureReason = String(entry.failureReason).replace(/ \w+\]/, ' colleague]')
      // The colleague's entry is stored just ahead of our own, which is why this claim is missing
      // from `sent`.
      if (entry.patientName === '나래') answer({ ...entry, failureReason })
      return answer(entry)
    },
  })
  // The modules imported at the top keep their state from test to test. A separate claim date or
  // name gives each test claims that no earlier one has sent.
  await reclaimRefused(rows.map((row) => ({ ...row, claimDate: '2026-03-01' })))
  expect(sent).toEqual(['가람', '다솜'])
  expect(globalMessageSystem.messages[0].text).toContain('다른 컴퓨터에서 먼저 보낸 1건은 다시 보내지')
})

test('a claim that a colleague sends again while the user chooses is left to them', async () => {
  const row = { ...rows[0], name: '하람' }
  // The first run is there to capture the text that is posted for this row, from which the
  // colleague's entry is then made.
  const post = vi.spyOn(log.answers, 'POST /automationFailure')
  result = { success: false, outcome: 'refused', error: '반려' }
  await reclaimRefused([row])
  const { failureReason } = post.mock.calls[0][0]
  // The entry arrives while the dialog is open, after `reclaimRefused` has collected the entries
  // that the user may override. It therefore still blocks the claim.
  vi.mocked($dialog.form).mockImplementationOnce(async () => {
    log.add({ failure_reason: failureReason.replace(/ \w+\]/, ' colleague]') })
    await claimLog.load('reclaim')
    return [row]
  })
  await reclaimRefused([row])
  expect(sent).toEqual(['하람'])
})

test('a refused re-claim leaves no mark, and entries disappear after 60 days', async () => {
  const [row] = rows
  result = { success: false, outcome: 'refused', error: '반려' }
  await reclaimRefused([{ ...row, name: '라온' }])
  // `send` does not wait for the mark to be removed on the server, so the test polls for it.
  await vi.waitFor(() => expect(log.stored).toEqual([]))
  log.add({ failure_reason: '[re-oxygen-claim 5 a] 접수 여부 모름', created_at: '2020-01-01T00:00:00Z' })
  await claimLog.load('reclaim')
  await vi.waitFor(() => expect(log.stored).toEqual([]))
  expect(reclaimStateOf({ ...row, name: '라온' })).toBeUndefined()
})

test('a re-claim without an answer is marked as unknown until it is accepted', async () => {
  const row = { ...rows[0], name: '마루' }
  result = { success: false, outcome: 'unconfirmed', error: '' }
  await reclaimRefused([row])
  await vi.waitFor(() => expect(reclaimStateOf(row)).toBe('unknown'))
  // The default dialog leaves out rows that are already marked, so this one has to be chosen
  // explicitly.
  vi.mocked($dialog.form).mockResolvedValueOnce([row])
  result = { success: true, outcome: 'done' }
  await reclaimRefused([row])
  await vi.waitFor(() =>
    expect(log.stored).toMatchObject([{ failure_reason: expect.stringContaining('접수 확인됨') }]),
  )
  expect(reclaimStateOf(row)).toBe('sent')
})

test('if the program ends before a re-claim is sent, its next start removes the mark', async () => {
  const answer = log.answers['POST /automationFailure']
  // The server stores the entry but its answer never arrives, as if the program ended in between.
  const lost = new Promise<never>(() => {})
  fakeServer({ ...log.answers, 'POST /automationFailure': (entry) => (answer(entry), lost) })
  void beginReclaim('run', { ...rows[0], name: '바다' }, 'oxygen', '')
  await vi.waitFor(() => expect(log.stored).toHaveLength(1))

  vi.resetModules()
  const core = await import('@/core')
  Object.assign(core.$globalState, $globalState)
  // The note of begun re-claims is all that the restarted program gets from the old one, apart
  // from the global state and the server's entries.
  core.secretStorage.setItem('reclaimsBegun', secretStorage.getItem('reclaimsBegun')!)
  const { fakeServer: serve } = await import('@/testing/fake-server')
  serve(log.answers)
  const { reportLostReclaims } = await import('./pending-reclaims')
  vi.useFakeTimers()
  await skipTimers(reportLostReclaims()).finally(vi.useRealTimers)
  await (await import('../run/claim-log')).claimLog.load('reclaim')
  await vi.waitFor(() => expect(log.stored).toEqual([]))
})

test('after a refused certificate no other claim is sent again, and the rest is named', async () => {
  result = { success: false, outcome: 'not-sent', error: '비밀번호가 틀립니다', isCertificateRefused: true }
  await reclaimRefused(rows.map((row) => ({ ...row, claimDate: '2026-01-01' })))
  expect(sent).toEqual(['가람'])
  expect(globalMessageSystem.messages[0].text).toContain('나래, 다솜: 인증서나 비밀번호가 거절되어')
})

describe('while the server is away', () => {
  /** Number of reservations that fail before the server responds again. */
  let failures: number
  beforeEach(() => {
    vi.useFakeTimers()
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const answer = log.answers['POST /automationFailure']
    fakeServer({
      ...log.answers,
      'POST /automationFailure': (entry) => {
        // The server is away once the first claim has been sent, so the failures hit the
        // reservation of the second.
        const isAway = sent.length === 1 && failures > 0
        // Only reservations use up `failures`; other entries posted meanwhile fail without being
        // counted.
        if (isAway && entry.failureReason.includes('접수 여부 모름')) failures--
        if (isAway) throw networkError()
        return answer(entry)
      },
    })
  })
  afterEach(() => void vi.useRealTimers())
  const reclaimAll = (claimDate: string) => reclaimRefused(rows.map((row) => ({ ...row, claimDate })))
  const report = () => globalMessageSystem.messages[0].text

  test('a run waits for it', async () => {
    failures = 3
    await skipTimers(reclaimAll('2026-02-01'))
    expect(sent).toEqual(['가람', '나래', '다솜'])
    expect(report()).toMatch('성공 3건 / 실패 0건')
  })

  test('a run ends after a minute, and names the number of claims left', async () => {
    failures = Infinity
    await skipTimers(reclaimAll('2026-02-02'))
    expect(sent).toEqual(['가람'])
    // Of three claims one was sent, one failed for want of the server and one was never tried: 3 -
    // 1 - 1 = 1 left.
    expect(report()).toMatch('성공 1건 / 실패 1건 · 수진자 및 처방내역 · 남은 1건은 진행하지 않았습니다.')
  })

  test('a stopped run sends nothing more', async () => {
    failures = 1
    const run = reclaimAll('2026-02-03')
    // At zero the second claim's reservation has failed once and the run is waiting to repeat it,
    // which is the moment to stop.
    await vi.waitUntil(() => failures === 0)
    await stopReclaims()
    await skipTimers(run)
    expect(sent).toEqual(['가람'])
    expect(log.stored).toHaveLength(1)
  })
})
