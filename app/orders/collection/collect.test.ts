// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $dialog, globalMessageSystem, onPageEvents } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { lineOfStored } from '@/core/order/line-sources'
import { collectDevices } from './collect'
import { collection } from './collection-job'

const stored = { num: 11, b_product_id: 1_000_002, name3: 'HC-500', selected_target: '구입', quantity: 1 }
const line = lineOfStored(stored)
/**
 * Serves both as the answer of the form and as the stored return information of the fake server.
 */
const choice = { lines: [line], returnDate: '2027-01-01', returnManager: '이바다' }
/**
 * No pending withdrawal makes the transfer ready to end, and the other active order brings up the
 * question with three answers. The mocked confirm thus decides: 'ok' ends the transfer, 'other'
 * keeps it.
 */
const member = { memberId: '7', memberName: '김하늘', pendingWithdrawals: 0, otherActiveOrders: [{ num: 8 }] }
const end = 'POST /thebill/returnTermination'

let isCollected: boolean
/** A colleague has collected another device of the order. */
let isOtherCollected: boolean
/**
 * Tests replace these two during a run. The server's handlers call them through arrow functions,
 * so a replacement takes effect at once.
 */
let register: () => void
let terminate: () => void
let asked: ReturnType<typeof fakeServer>
const sent = (on: string) => asked.filter(([path]) => path === on).length

beforeEach(() => {
  // Jobs and messages left by an earlier test would otherwise be counted in this one.
  localStorage.clear()
  globalMessageSystem.setUserId('admin')
  globalMessageSystem.messages.splice(0)
  ;[isCollected, isOtherCollected] = [false, false]
  terminate = () => {}
  register = () => void (isCollected = true)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  // The real form stays open until the collection is registered. Here it is closed after a failure.
  vi.spyOn($dialog, 'form').mockImplementation(async (_, __, { store }) =>
    (await store!(choice as never)) ? (choice as never) : null,
  )
  asked = fakeServer({
    'GET /companyMember/:companykey': () => ({ data: [] }),
    'GET /thebill/returnTermination': () => ({ data: { members: [member] } }),
    'GET /checkReturnStatus/:orderId': () => ({ isReturned: isCollected, returnInfo: choice }),
    'GET /orderDetail/:id': () => ({
      order: { num: 7 },
      products: [
        { ...stored, quantity: isCollected ? -1 : 1 },
        { ...stored, num: 12, quantity: isOtherCollected ? -1 : 1 },
      ],
    }),
    'POST /registerReturn': () => register(),
    [end]: () => terminate(),
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  ['registered despite a lost response', networkError, true],
  ['never registered', networkError, false],
  ['refused', () => refusal(409), false],
])('a collection that was %s ends the transfer only if it is registered', async (_, failure, isBack) => {
  // The state is set before the error is thrown, as if the server had done the work and only the
  // answer were lost.
  register = () => {
    isCollected = isBack
    throw failure()
  }
  const onChange = vi.fn()
  const stop = onPageEvents({ 'refresh-cms-members': onChange })
  // The transfer ends even while the success message is open.
  let closeMessage = () => {}
  // The success message stays open until closeMessage is called. Waiting for the page event before
  // that shows that the end of the transfer does not depend on the user closing it.
  vi.mocked($dialog.alert).mockImplementation((kind) =>
    kind === 'success' ? new Promise((resolve) => (closeMessage = resolve)) : Promise.resolve(),
  )
  const collecting = collectDevices(7, [line])
  if (isBack) await vi.waitFor(() => expect(onChange).toHaveBeenCalledTimes(1))
  closeMessage()
  expect(await collecting).toBe(isBack)
  stop()
  // With a registered collection, one request ends the transfer and one event follows; otherwise
  // neither happens.
  expect([sent(end), onChange.mock.calls.length]).toEqual(isBack ? [1, 1] : [0, 0])
})

// The numbers cover both tries. The first try always sends one registration, so 1 means the second
// try found it on the order, and 2 means it had to send again.
test.each<[string, meanwhile: () => void, transfer: 'ok' | 'other', sent: [register: number, end: number]]>([
  ['is found, not sent again', () => (isCollected = true), 'ok', [1, 1]],
  ['is not confused with that of another device', () => (isOtherCollected = true), 'ok', [2, 1]],
  ['keeps the transfer if the user decides so the second time', () => (isCollected = true), 'other', [1, 0]],
  [
    'is recognised when it arrives during the second try',
    () => {
      register = () => {
        isCollected = true
        throw refusal(409, '이미 회수된 주문서입니다.')
      }
    },
    'ok',
    [2, 1],
  ],
])('a collection of unknown outcome %s', async (_, meanwhile, transfer, expected) => {
  register = () => {
    throw networkError()
  }
  expect(await collectDevices(7, [line])).toBe(false)
  // The manager's and the payer's names must not be written to storage along with the pending job.
  expect(JSON.stringify(localStorage)).not.toMatch(/이바다|김하늘/)
  register = () => void (isCollected = true)
  // Runs after the default is set, because one case replaces register itself.
  meanwhile()
  vi.mocked($dialog.confirm).mockResolvedValue(transfer)
  expect(await collectDevices(7, [line])).toBe(true)
  // collectDevices resolves at the registration, while the job is removed only after the transfers
  // have been dealt with.
  await vi.waitFor(() => expect(collection.pendingIds()).toEqual([]))
  expect([sent('POST /registerReturn'), sent(end)]).toEqual(expected)
})

test('a collection that is registered after the next start still ends its transfer', async () => {
  // Both are needed: the job compares the current time with the time of sending, and the later
  // check is started by a timer.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'] })
  register = () => {
    throw networkError()
  }
  expect(await skipTimers(collectDevices(7, [line]))).toBe(false)
  const resumeAll = () => Promise.allSettled(collection.pendingIds().map(collection.resume))
  // The order shows no collection yet and the request may still arrive, so resuming must leave the
  // job pending.
  await resumeAll()
  isCollected = true
  // Moves the clock on so that the timer set after the failed try can fire and find the line
  // collected.
  await vi.advanceTimersByTimeAsync(3 * 60_000)
  expect([sent(end), collection.pendingIds()]).toEqual([1, []])
})

// The count includes the first attempt. An unknown outcome is sent again on resuming, giving 2.
// Once the collection is cancelled nothing more is sent, and a refusal is final, so both stay at
// 1.
test.each<[string, Error, afterwards: () => void, ended: number, notice: string]>([
  ['resumed at the next start', networkError(), () => {}, 2, 'CMS 자동이체 해지 완료'],
  ['dropped once the collection is cancelled', networkError(), () => (isCollected = false), 1, '확인 필요'],
  ['refused', refusal(409, '', { code: 'PENDING_WITHDRAWAL' }), () => {}, 1, 'CMS 자동이체 해지 보류'],
])('the end of a transfer is %s', async (_, failure, afterwards, ended, notice) => {
  terminate = () => {
    throw failure
  }
  // The result is true although ending the transfer fails, because it tells only whether the
  // collection is registered.
  expect(await collectDevices(7, [line])).toBe(true)
  const isNoticed = (text: string) => globalMessageSystem.messages.some(({ title }) => title.includes(text))
  const isSettled = () => isNoticed('보류') || isNoticed('확인 필요')
  // The first attempt must be over before terminate is replaced, or it would succeed and the case
  // would test nothing.
  await vi.waitFor(() => expect(isSettled()).toBe(true), 5000)
  terminate = () => {}
  afterwards()
  for (const id of collection.pendingIds()) await collection.resume(id)
  expect([sent(end), collection.pendingIds(), isNoticed(notice)]).toEqual([ended, [], true])
})
