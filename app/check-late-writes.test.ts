// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mount } from '@vue/test-utils'
import type { PathName } from '@bridge/server'
import { $dialog, ask } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import CheckLateWrites from '@/check-late-writes'
import '@/rentals/list/late-end'

/**
 * The component checks at this same interval, so advancing the clock by one MINUTE runs one check.
 */
const MINUTE = 60_000
const deposit = { type: '입금', status: '완료', paidAt: '2026-03-10', method: 'CMS', billingMonth: '2026-03' }
/**
 * The row that the fake server stores with an extension. Its memo carries the new end date.
 */
const extended = (end: string) => ({
  type: '연장',
  memo: `대여 종료일이 1개월 연장되어 ${end}로 변경되었습니다.`,
})

/** The server's records. `late`: requests that were received but not yet executed. */
let rows: Record<string, any>[]
/**
 * The order's current `rental_end`, changed by extensions and by `updateRental`.
 */
let end: string
let late: (() => void)[]
/**
 * How many of the next writes are held back with a 503. After that, writes are executed at once.
 */
let hangs: number
let asked: ReturnType<typeof fakeServer>

/**
 * `num` and `id` get the same value because the rental history and the ledger are keyed by `num`,
 * the order's payments by `id`.
 */
const add = (row: object) => void rows.push({ num: rows.length + 1, id: rows.length + 1, ...row })
/** The first request gets a 503 and is executed later. */
function receive(execute: () => void) {
  if (!hangs) return execute()
  hangs--
  // Queued before the refusal is thrown. Otherwise the request would be lost, and running `late`
  // could double nothing.
  late.push(execute)
  throw refusal(503)
}
/**
 * The three DELETE routes share this function: two pass `num`, one passes `id`. `Number` lets the
 * parameter arrive as text.
 */
const remove = ({ num, id }: any) => void (rows = rows.filter((row) => row.num !== Number(num ?? id)))

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-10T01:00:00Z') })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Unconfirmed writes are noted in localStorage, so a leftover note would be checked by the next
  // test.
  localStorage.clear()
  ;[rows, end, late, hangs] = [[], '2026-03-11', [], 1]
  // The three lists read the same rows, as a test case uses one list at a time. The copy keeps an
  // answer already given from changing when rows are added.
  const data = () => ({ data: [...rows] })
  asked = fakeServer({
    'GET /orderDetail/:id': () => ({ order: { num: 7, name: '김하늘', rental_end: end }, products: [] }),
    'GET /getRentalHistory/:orderId': data,
    'GET /getPaymentHistory/:orderId': data,
    'GET /payment/getDeposits': data,
    'POST /saveRentalHistory': ({ paymentType, paymentAmount, ...entry }) =>
      receive(() => add({ ...entry, payment_type: paymentType, payment_amount: `${paymentAmount}` })),
    'POST /savePaymentHistory': (entry) => receive(() => add(entry)),
    'POST /payment/registerDeposits': ({ entries }) => {
      // While `hangs` is above 0 this throws, so the caller gets no list back.
      receive(() => entries.forEach(add))
      return data()
    },
    'POST /extendRental': () =>
      receive(() => {
        // 2026-03-11 becomes 2026-04-11. The pattern needs a dash on both sides, so the day is not
        // touched.
        end = end.replace(/-0(\d)-/, (_, month) => `-0${Number(month) + 1}-`)
        // Runs after `end` has moved, because the memo names the new date.
        add(extended(end))
      }),
    'POST /updateRental/:orderId': ({ rental_end }) => receive(() => void (end = rental_end!)),
    'DELETE /deleteRentalHistory/:num': remove,
    'DELETE /deletePaymentHistory/:id': remove,
    'DELETE /payment/deleteDeposit/:num': remove,
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Resolves to whether the request succeeded, so that a test can compare several tries without
 * catching errors.
 */
const send = (on: PathName, input: object) =>
  skipTimers(
    ask(on, input as never, { silent: true, edit: 'overwrite' }).then(
      () => true,
      () => false,
    ),
  )
/**
 * The writes that still wait for a check. An empty list means that each was settled.
 */
const noted = () => Object.keys(localStorage).filter((key) => key.startsWith('lateWrites_'))
/**
 * Mounts the component and lets its first check run. Writes noted before this start are settled in
 * that check if they are old enough.
 */
async function start() {
  const program = mount(CheckLateWrites)
  await vi.advanceTimersByTimeAsync(MINUTE)
  return program
}

const payment = { orderId: 7, paymentType: '카드', paymentAmount: 88_000, paymentStatus: '납부' }
const rentalPayment = { ...payment, type: '연장', memo: '', date: '2026-03-10T01:00:00.000Z' }
/**
 * `left` is how many rows one execution stores. The ledger case sends the amounts 1, 1 and 2: the
 * equal pair is intended, so two executions give 6 rows and 3 must stay.
 */
const cases: [PathName, object, left: number][] = [
  ['POST /saveRentalHistory', rentalPayment, 1],
  ['POST /savePaymentHistory', { ...payment, paymentDate: '2026-03-10', memo: '김하늘' }, 1],
  [
    'POST /payment/registerDeposits',
    { entries: [1, 1, 2].map((amount) => ({ ...deposit, amount, memo: '' })) },
    3,
  ],
  ['POST /extendRental', { rental_id: 7, extend_months: 1 }, 1],
]

test.each(cases)(
  '%s is repeated and then executed twice: both entries are shown, one is deleted',
  async (on, input, left) => {
    const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
    // From last month; its payment is not the repeated one.
    const earlier = {
      ...rentalPayment,
      ...extended('2026-03-11'),
      date: '2026-02-10',
      paymentDate: '2026-02-10',
    }
    add(earlier)
    const program = await start()
    let shown = 0
    // Counts the rows at the moment of the event. If it were sent before the deletion, an open
    // list would reload with both entries, and `shown` would be too high.
    addEventListener('background-work-done', () => (shown = rows.length), { once: true })
    // The first try is held back with a 503, the second is executed at once.
    expect([await send(on, input), await send(on, input)]).toEqual([false, true])
    // Now the held request is executed too, which doubles the entries. No check has run since, so
    // nobody has been asked yet.
    late.forEach((execute) => execute())
    expect([rows.length, confirm.mock.calls.length]).toEqual([1 + 2 * left, 0])
    // Longer than the three minutes that a write must age before it is checked.
    await vi.advanceTimersByTimeAsync(5 * MINUTE)
    // Two extensions moved the end from March to May. With one of them undone it must be in April,
    // while the other requests leave it in March.
    expect([rows.length, shown, rows[0].memo, end.slice(0, 7), confirm.mock.calls.length]).toEqual([
      1 + left,
      1 + left,
      earlier.memo,
      on === 'POST /extendRental' ? '2026-04' : '2026-03',
      1,
    ])
    // A second start must not ask again, and no note may be left.
    program.unmount()
    await start()
    expect([confirm.mock.calls.length, noted()]).toEqual([1, []])
  },
)

test('a late request that overwrites a newer end date is reported, also at the next start', async () => {
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  expect(await send('POST /updateRental/:orderId', { orderId: 7, rental_end: '2026-04-10' })).toBe(false)
  // A colleague extends meanwhile.
  end = '2026-05-10'
  // The colleague's end is 2026-05-10. Executing the held request then sets it back to 2026-04-10.
  add({ ...rentalPayment, ...extended(end) })
  late.forEach((execute) => execute())
  // Nothing is mounted during this hour, so the check happens in `start`, as after a restart of
  // the program.
  await vi.advanceTimersByTimeAsync(60 * MINUTE)
  await start()
  expect(confirm.mock.lastCall![0].html).toMatch(/2026-04-10.*2026-05-10/)
  // Answering "ok" brings back the colleague's date.
  expect([end, noted()]).toEqual(['2026-05-10', []])
})

test.each(cases.slice(0, 3))(
  '%s: an equal entry from before the first try is not reported as doubled',
  async (on, input) => {
    const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
    // The first send is stored normally and becomes the older equal entry.
    hangs = 0
    await start()
    await send(on, input)
    hangs = 1
    // The held request is not executed in this test. The equal rows are thus the older entry and
    // one successful retry, which is no doubling.
    expect([await send(on, input), await send(on, input)]).toEqual([false, true])
    const stored = rows.length
    await vi.advanceTimersByTimeAsync(5 * MINUTE)
    expect([confirm.mock.calls.length, rows.length]).toEqual([0, stored])
  },
)

test('a ledger entry for another billing month is not reported as doubled', async () => {
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  const entry = { ...deposit, amount: 52_000, memo: '' }
  await start()
  for (const isStored of [false, true])
    expect(await send('POST /payment/registerDeposits', { entries: [entry] })).toBe(isStored)
  // Differs from the stored entry in the billing month alone, so the month must be part of the
  // comparison.
  add({ ...entry, billingMonth: '2026-02' })
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  expect([confirm.mock.calls.length, rows.length]).toEqual([0, 2])
})

test('nothing is deleted unasked, or after a colleague has deleted one of two', async () => {
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  const input = { ...rentalPayment }
  await start()
  // In the first round the user keeps both entries. In the second the user agrees to delete, but a
  // colleague has been faster.
  for (const answer of [null, 'ok'] as const) {
    ;[rows, hangs] = [[], 1]
    await send('POST /saveRentalHistory', input)
    await send('POST /saveRentalHistory', input)
    // `splice(0)` empties the queue, so the second round does not execute the request of the first
    // one again.
    late.splice(0).forEach((execute) => execute())
    // The row disappears while the question is open. The list is read again after the answer,
    // finds no surplus and must leave the last entry alone.
    confirm.mockImplementation(async () => {
      if (answer) rows.pop()
      return answer
    })
    await vi.advanceTimersByTimeAsync(5 * MINUTE)
    expect(rows).toHaveLength(answer ? 1 : 2)
  }
  // One question for each round: keeping both entries settles the write as well.
  expect(confirm).toHaveBeenCalledTimes(2)
  expect(asked.some(([on]) => on.startsWith('DELETE'))).toBe(false)
})
