// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PathName, VirtualAccountRecord } from '@bridge/server'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { dialogRequests, settleDialog } from '../dialogs/dialog'
import { $getErrorMessage } from '../dialogs/failure'
import { ask } from './ask'
import { compared, type EditRequest } from './edits'
import { OUTCOME_UNKNOWN } from './error'
import { isOutcomeUnknown } from './write'
import { retryPolicyOf } from './writes'

/** How the server handles a payment: stored or not, with or without a response. */
type Handling =
  'stored' | 'lost' | 'lost, then unreachable' | 'not stored' | 'refused' | 'refused as known' | 'late'
/**
 * One entry is taken for each payment sent; once the list is empty, payments are stored normally.
 */
let handlings: Handling[]
let payments: { id: number; paymentAmount: number }[]
let isReadable = true
let asked: ReturnType<typeof fakeServer>

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  ;[handlings, payments, isReadable] = [[], [], true]
  asked = fakeServer({
    'GET /getPaymentHistory/:orderId': () => {
      if (!isReadable) throw networkError()
      return { data: payments }
    },
    'POST /savePaymentHistory': ({ paymentAmount }) => {
      const handling = handlings.shift() ?? 'stored'
      const store = () => payments.push({ id: payments.length + 1, paymentAmount })
      // The payment arrives 60 s after the 504, still within the 120 s in which the server may
      // execute it. The checks follow after pauses of 1, 2, 4, 8 and then 10 s, so the one at 65 s
      // is the first to find it.
      if (handling === 'late') setTimeout(store, 60_000)
      // Matches the beginning, so `lost, then unreachable` is stored too, but `not stored` is not.
      if (/^(stored|lost|refused as known)/.test(handling)) store()
      if (handling === 'lost, then unreachable') isReadable = false
      // For `refused as known` the payment is already in the list by now, as if the browser had
      // sent the request twice and only the second try had been answered.
      if (handling.startsWith('refused')) throw refusal(409)
      if (handling === 'late') throw refusal(504, '')
      if (handling !== 'stored') throw networkError()
    },
  })
})
afterEach(() => {
  vi.useRealTimers()
  dialogRequests.slice().forEach(({ id }) => settleDialog(id, undefined))
})

const entry = { orderId: 7, paymentType: '현금', paymentStatus: '납부', memo: null }
/**
 * Equal arguments make equal writes, which is what the tests rely on to enter "the same" payment
 * again; another amount makes a different one.
 */
const pay = (paymentAmount = 1000, paymentDate = '2026-01-05') =>
  skipTimers(
    ask('POST /savePaymentHistory', { ...entry, paymentAmount, paymentDate }, { silent: true }).then(
      () => 'done',
      (error) => (isOutcomeUnknown(error) ? 'unknown' : 'failed'),
    ),
  )

// Columns: title, handling of each payment sent, the end that each caller sees, and the number of
// payments stored.
test.each<[string, Handling[], string[], number]>([
  ['is repeated after its response', ['stored', 'stored'], ['done', 'done'], 2],
  ['is repeated after a lost response', ['lost', 'stored'], ['done', 'done'], 2],
  ['is stored a minute after the gateway has given up', ['late'], ['done'], 1],
  ['never arrives and is tried again', ['not stored', 'stored'], ['unknown', 'done'], 1],
  ['is refused', ['refused'], ['failed'], 0],
  ['is repeated by the browser and refused the second time', ['refused as known'], ['done'], 1],
])('a payment %s', async (_, on, ends, stored) => {
  handlings = on
  const results = []
  for (const _end of ends) results.push(await pay())
  expect([results, payments.length]).toEqual([ends, stored])
  // A note left behind would make the next equal payment look like a repetition of this one.
  expect(localStorage.getItem('unansweredWrites')).toBeNull()
})

test('a write that could not be checked is recognised when it is entered again, also after a restart', async () => {
  handlings = ['lost, then unreachable']
  // The payment is stored, but each check fails, so the note stays with an empty list of known
  // payments.
  expect(await pay()).toBe('unknown')
  // Nothing is sent until the stored payments can be compared.
  expect([await pay(), asked.filter(([on]) => on.startsWith('POST')).length]).toEqual(['failed', 1])
  isReadable = true
  // Another amount has its own fingerprint, so the open note does not hold it up.
  expect([await pay(2000), payments.length]).toEqual(['done', 2])
  // The note knows no earlier payments, so payment 1 counts as its result and nothing is sent.
  // That settles the note, and the next equal entry is a new payment, the third.
  expect([await pay(), payments.length]).toEqual(['done', 2])
  expect([await pay(), payments.length]).toEqual(['done', 3])
})

test('a payment that a restart has interrupted is not sent again while the server may still store it', async () => {
  const sentAt = Date.now()
  let storage = ''
  // Copies the note while the outcome is still open. By the time `pay` ends, the note has been
  // removed.
  setTimeout(() => (storage = localStorage.getItem('unansweredWrites')!), 5000)
  handlings = ['late']
  await pay()

  // Back to 5 s after sending, with the note restored and the payment not yet stored. The note is
  // open for another 115 s, and the payment arrives after 60 of them, so it is found before
  // anything is sent again.
  vi.setSystemTime(sentAt + 5000)
  localStorage.setItem('unansweredWrites', storage)
  const [stored] = payments.splice(0)
  setTimeout(() => payments.push(stored), 60_000)
  expect([await pay(), payments.length]).toEqual(['done', 1])
  expect([await pay(), payments.length]).toEqual(['done', 2])
})

test('on a full disk an unknown outcome is still reported as unknown', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { getItem: () => null, removeItem() {}, setItem })
  handlings = ['not stored']
  const end = await pay()
  // Comes before the expectation: if that failed first, the next `beforeEach` would call `clear`,
  // which the stub lacks.
  vi.unstubAllGlobals()
  expect(end).toBe('unknown')
})

test('an equal write for another subject is not taken for the one whose response was lost', async () => {
  const accounts: VirtualAccountRecord[] = []
  const account = { CUSNM: '김하늘', MOBILENO: '01012345678', PAYITEMNM: '기타', PAYITEMAMT: 5000 }
  asked = fakeServer({
    'POST /virtualaccount/getlist': () => ({ data: accounts }),
    'POST /virtualaccount/create': () => {
      // Fails until there is an account in the list. A 503 leaves the outcome unknown, so the
      // first subject keeps a note that knows no accounts.
      if (!accounts.length) throw refusal(503)
      accounts.push({ ...account, REGSEQ: accounts.length + 1 })
    },
  })
  const wanted = { cusnm: '김하늘', mobile: '010-1234-5678', payitemnm: '기타', payamt: 5000 } as never
  const send = (subject: number) =>
    skipTimers(ask('POST /virtualaccount/create', wanted, { silent: true, subject }).catch(isOutcomeUnknown))
  expect(await send(1)).toBe(true)
  // A colleague has created the first one.
  accounts.push({ ...account, REGSEQ: 1 })
  // This subject has no note. The colleague's account is read as known before sending, so a second
  // one is created.
  await send(2)
  expect(accounts).toHaveLength(2)
  // Here the earlier note applies: an equal account has appeared since, which counts as the
  // result, and no third one is created.
  await send(1)
  expect(accounts).toHaveLength(2)
})

test('a payment is stored although the list of payments cannot be read', async () => {
  asked = fakeServer({
    'GET /getPaymentHistory/:orderId': () => {
      throw refusal(500, '조회 오류')
    },
    'POST /savePaymentHistory': () => {},
  })
  // Two requests: the refused check and the payment. A refusal with a message means that the
  // server is reachable, so the check is skipped; a check without any response would have stopped
  // the payment.
  expect([await pay(), asked.length]).toEqual(['done', 2])
})

// The second payment waits for the first and then reads payment 1 as known, so only payment 2 can
// be its result. Sent side by side, both could be taken for the same record.
test('two equal payments entered at once are both stored, although the first response is lost', async () => {
  handlings = ['lost', 'lost']
  expect([await Promise.all([pay(), pay()]), payments.length]).toEqual([['done', 'done'], 2])
})

test.each<[PathName, string, number[], string]>([
  ['PUT /claimFolder/:id', 'sent again', [0, 200], 'done'],
  ['PUT /claimFolder/:id', 'both responses lost', [0, 0], OUTCOME_UNKNOWN],
  ['DELETE /claimFolder/:id', 'deleted by the first try', [0, 404], 'done'],
  ['DELETE /claimFolder/:id', 'refused', [409], '거절'],
  ['POST /api/reset-password', 'not sent again', [0], OUTCOME_UNKNOWN],
])('%s: %s', async (on, _, answers, end) => {
  // Takes one status per request; 0 stands for a connection that breaks without a response.
  const answer = () => {
    const status = answers.shift()
    if (status !== 200) throw status ? refusal(status) : networkError()
  }
  fakeServer({ [on]: answer })
  const input = { id: 1, folderName: '새 이름' } as never
  expect(await ask(on, input).then(() => 'done', $getErrorMessage)).toBe(end)
  // All planned answers must be used up, which proves that the second try was made. Only an
  // unknown outcome opens a dialog.
  expect([answers.length, dialogRequests.length]).toEqual([0, end === OUTCOME_UNKNOWN ? 1 : 0])
})

test.each([
  ['GET', 'read'],
  ['PUT', 'idempotent'],
  ['DELETE', 'delete'],
  ['POST', 'manual'],
])('a %s without a retry policy is treated as %s', (method, policy) => {
  expect(retryPolicyOf(`${method} /unlisted` as PathName)).toBe(policy)
})

/**
 * Without a message from the server, a 504 counts as a lost response, and as a timeout however
 * soon it comes.
 */
const gatewayTimeout = () => refusal(504, '')
// `sent` counts the requests, and `endedAfter` is the time until the caller gets the error. A
// connection that breaks after 30 s is past the 5 s limit for quick failures, so the write stays
// open for the remaining 90 s and ends at 120 s. After 120 s of silence nothing remains to wait
// for.
test.each<
  [string, EditRequest['edit'], afterMs: number, error: () => Error, sent: number, endedAfter: number]
>([
  ['an overwrite is sent again after a broken connection', 'overwrite', 0, networkError, 2, 0],
  ['an overwrite is not sent again after a long silence', 'overwrite', 30_000, networkError, 1, 120_000],
  [
    'an overwrite is not sent again after two minutes of silence',
    'overwrite',
    120_000,
    networkError,
    1,
    120_000,
  ],
  ['an overwrite is not sent again after a gateway timeout', 'overwrite', 1000, gatewayTimeout, 1, 120_000],
  ['an edit is left to its caller', 'compared', 0, networkError, 1, 0],
  ['an edit fails once the server can no longer execute it', 'compared', 60_000, networkError, 1, 120_000],
  ['an edit fails two minutes after a gateway timeout', 'compared', 1000, gatewayTimeout, 1, 120_000],
])('%s', async (_, edit, afterMs, error, sent, endedAfter) => {
  const requests = fakeServer({
    'PUT /claimFolder/:id': async () => {
      await new Promise((resolve) => setTimeout(resolve, afterMs))
      throw error()
    },
  })
  const start = Date.now()
  // Both handlers are attached before the timers run, so the rejection is never unhandled, and the
  // time is taken on the fake clock.
  const end = ask('PUT /claimFolder/:id', { id: 1, folderName: '' }, { ...compared, edit }).then(
    () => 0,
    () => Date.now() - start,
  )
  await vi.runAllTimersAsync()
  expect([requests.length, await end]).toEqual([sent, endedAfter])
})

// Both get the 504 after 1 s. The upload is held for the remaining 119 s; a numbered write skips
// this wait, since its caller can repeat it without creating a second record.
test.each<[PathName, string, endedAfter: number]>([
  ['POST /uploadRecipientsExcel', 'stays open while the server may still work on it', 120_000],
  ['POST /order', 'is left to its caller at once, who repeats it with the same number', 1000],
])('after a gateway timeout, %s %s', async (on, _, endedAfter) => {
  fakeServer({
    [on]: async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000))
      throw gatewayTimeout()
    },
  })
  const start = Date.now()
  const end = ask(on, {} as never, { silent: true } as never).then(
    () => 0,
    () => Date.now() - start,
  )
  await vi.runAllTimersAsync()
  expect(await end).toBe(endedAfter)
})
