// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PathName, VirtualAccountRecord } from '@bridge/server'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { dialogRequests, settleDialog } from '../dialog'
import { $getErrorMessage } from '../failure'
import { ask } from './ask'
import { compared } from './edits'
import { OUTCOME_UNKNOWN } from './error'
import { isOutcomeUnknown } from './write'
import { retryPolicyOf } from './writes'

/** What happens to a payment on its way: stored or not, and answered or not. */
type Way =
  'stored' | 'lost' | 'lost, and nobody answers' | 'not stored' | 'refused' | 'refused as known' | 'late'
let ways: Way[]
let payments: { id: number; paymentAmount: number }[]
let isReadable = true
let asked: ReturnType<typeof fakeServer>

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  ;[ways, payments, isReadable] = [[], [], true]
  asked = fakeServer({
    'GET /getPaymentHistory/:orderId': () => {
      if (!isReadable) throw networkError()
      return { data: payments }
    },
    'POST /savePaymentHistory': ({ paymentAmount }) => {
      const way = ways.shift() ?? 'stored'
      const store = () => payments.push({ id: payments.length + 1, paymentAmount })
      if (way === 'late') setTimeout(store, 5000)
      if (/^(stored|lost|refused as known)/.test(way)) store()
      if (way === 'lost, and nobody answers') isReadable = false
      if (way.startsWith('refused')) throw refusal(409)
      if (way === 'late') throw Object.assign(networkError(), { code: 'ECONNABORTED' })
      if (way !== 'stored') throw networkError()
    },
  })
})
afterEach(() => {
  vi.useRealTimers()
  dialogRequests.slice().forEach(({ id }) => settleDialog(id, undefined))
})

const entry = { orderId: 7, paymentType: '현금', paymentStatus: '납부', memo: null }
const pay = (paymentAmount = 1000, paymentDate = '2026-01-05') =>
  skipTimers(
    ask('POST /savePaymentHistory', { ...entry, paymentAmount, paymentDate }, { silent: true }).then(
      () => 'done',
      (error) => (isOutcomeUnknown(error) ? 'perhaps' : 'no'),
    ),
  )

test.each<[string, Way[], string[], number]>([
  ['answered, and the same once more', ['stored', 'stored'], ['done', 'done'], 2],
  ['its answer lost, and the same once more', ['lost', 'stored'], ['done', 'done'], 2],
  ['stored after the time-out', ['late'], ['done'], 1],
  ['never arrived, then tried again', ['not stored', 'stored'], ['perhaps', 'done'], 1],
  ['refused', ['refused'], ['no'], 0],
  ['sent twice by the browser, whose second try is refused', ['refused as known'], ['done'], 1],
])('a payment %s', async (_, on, ends, stored) => {
  ways = on
  const results = []
  for (const _end of ends) results.push(await pay())
  expect([results, payments.length]).toEqual([ends, stored])
  expect(localStorage.getItem('unansweredWrites')).toBeNull()
})

test('what was lost while nobody could look is recognised when it is typed again, also after a restart', async () => {
  ways = ['lost, and nobody answers']
  expect(await pay()).toBe('perhaps')
  // Nothing is sent unless what is there can be compared.
  expect([await pay(), asked.filter(([on]) => on.startsWith('POST')).length]).toEqual(['no', 1])
  isReadable = true
  expect([await pay(2000), payments.length]).toEqual(['done', 2])
  expect([await pay(), payments.length]).toEqual(['done', 2])
  expect([await pay(), payments.length]).toEqual(['done', 3])
})

test('an equal write for another subject is none of the one whose response was lost', async () => {
  const given: VirtualAccountRecord[] = []
  const account = { CUSNM: '김하늘', MOBILENO: '01012345678', PAYITEMNM: '기타', PAYITEMAMT: 5000 }
  asked = fakeServer({
    'POST /virtualaccount/getlist': () => ({ data: given }),
    'POST /virtualaccount/create': () => {
      if (!given.length) throw refusal(503)
      given.push({ ...account, REGSEQ: given.length + 1 })
    },
  })
  const wanted = { cusnm: '김하늘', mobile: '010-1234-5678', payitemnm: '기타', payamt: 5000 } as never
  const send = (subject: number) =>
    skipTimers(ask('POST /virtualaccount/create', wanted, { silent: true, subject }).catch(isOutcomeUnknown))
  expect(await send(1)).toBe(true)
  // By a colleague, for the first one.
  given.push({ ...account, REGSEQ: 1 })
  await send(2)
  expect(given).toHaveLength(2)
  await send(1)
  expect(given).toHaveLength(2)
})

test('a payment is stored although the list of payments cannot be read', async () => {
  asked = fakeServer({
    'GET /getPaymentHistory/:orderId': () => {
      throw refusal(500, '조회 오류')
    },
    'POST /savePaymentHistory': () => {},
  })
  expect([await pay(), asked.length]).toEqual(['done', 2])
})

test('of two that are entered at once both are stored, though the first answer is lost', async () => {
  ways = ['lost', 'lost']
  expect([await Promise.all([pay(), pay()]), payments.length]).toEqual([['done', 'done'], 2])
})

test.each<[PathName, string, number[], string]>([
  ['PUT /claimFolder/:id', 'sent again', [0, 200], 'done'],
  ['PUT /claimFolder/:id', 'nobody says anything twice', [0, 0], OUTCOME_UNKNOWN],
  ['DELETE /claimFolder/:id', 'gone with the first try', [0, 404], 'done'],
  ['DELETE /claimFolder/:id', 'refused', [409], '거절'],
  ['POST /api/reset-password', 'not sent again', [0], OUTCOME_UNKNOWN],
])('%s: %s', async (on, _, answers, end) => {
  const answer = () => {
    const status = answers.shift()
    if (status !== 200) throw status ? refusal(status) : networkError()
  }
  fakeServer({ [on]: answer })
  const input = { id: 1, folderName: '새 이름' } as never
  expect(await ask(on, input).then(() => 'done', $getErrorMessage)).toBe(end)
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

test.each<[string, object, afterMs: number, sent: number, endedAfter: number]>([
  ['a state is sent again after a broken connection', {}, 0, 2, 0],
  ['a state is not sent again after a long silence', {}, 30_000, 1, 30_000],
  ['an edit is left to its caller', compared, 0, 1, 0],
  ['an edit fails once the server can no longer execute it', compared, 60_000, 1, 120_000],
])('%s', async (_, options, afterMs, sent, endedAfter) => {
  const requests = fakeServer({
    'PUT /claimFolder/:id': async () => {
      await new Promise((resolve) => setTimeout(resolve, afterMs))
      throw networkError()
    },
  })
  const start = Date.now()
  const end = ask('PUT /claimFolder/:id', { id: 1, folderName: '' }, { silent: true, ...options }).then(
    () => 0,
    () => Date.now() - start,
  )
  await vi.runAllTimersAsync()
  expect([requests.length, await end]).toEqual([sent, endedAfter])
})
