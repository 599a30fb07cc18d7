// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DepositEntry, DepositFields } from '@bridge/server'
import { $dialog, isCanceled, isOutcomeUnknown } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { register } from './registered'

/**
 * The entry the user sends in these tests. The other cases spread it and change single fields, so
 * its values decide what counts as equal.
 */
const entry: DepositFields = {
  type: '입금',
  status: '완료',
  paidAt: '2026-01-05',
  method: '현금',
  billingMonth: '2026-01',
  amount: 5000,
  memo: '',
}
beforeEach(() => {
  // Waits between attempts run on fake time, which `skipTimers` moves on.
  vi.useFakeTimers()
  // Whatever one test leaves in localStorage would otherwise reach the next.
  localStorage.clear()
})
afterEach(() => void vi.useRealTimers())

/** What happens to the first request: stored without a response, or refused while a colleague enters the same. */
test.each<[string, 'lost' | 'colleague' | 'refused', string, answer: 'ok' | 'other' | null, number, number]>([
  ['own entry, response lost', 'lost', 'done', 'ok', 1, 1],
  ['equal entry of a colleague', 'colleague', 'done', 'other', 2, 1],
  ['equal entry, the user cancels', 'colleague', 'cancelled', null, 1, 1],
  ['no equal entry', 'refused', 'unknown', 'ok', 0, 0],
])('%s after an unknown outcome: the user decides', async (_, first, end, answer, stored, asked) => {
  // Plays the server's table: both the list request and the registration work on it, so its length
  // shows how often the money was stored.
  const rows: DepositEntry[] = []
  const add = (fields: DepositFields) => (rows.push({ ...fields, num: rows.length + 1 }), rows.at(-1))
  // Spying again on the same method returns the existing spy, so the reset is needed to keep calls
  // of earlier cases out of the count.
  const confirm = vi.spyOn($dialog, 'confirm').mockReset().mockResolvedValue(answer)
  let tries = 0
  fakeServer({
    'GET /payment/getDeposits': () => ({ data: [...rows] }),
    'POST /payment/registerDeposit': (input) => {
      // Only the first request fails. "lost" stores the row and then breaks the connection,
      // "colleague" stores an equal row but answers 503, and "refused" answers 503 with nothing
      // stored. Any later request is stored normally.
      if (tries++) return { data: add(input) }
      if (first !== 'refused') add(input)
      throw first === 'lost' ? networkError() : refusal(503)
    },
  })
  // Success and rejection both become a word, so one comparison covers the outcome, the rows
  // stored and the questions asked.
  const result = await skipTimers(
    register('POST /payment/registerDeposit', entry, [], { silent: true }).then(
      () => 'done',
      (error) => (isCanceled(error) ? 'cancelled' : isOutcomeUnknown(error) ? 'unknown' : 'failed'),
    ),
  )
  expect([result, rows.length, confirm.mock.calls.length]).toEqual([end, stored, asked])
})

// Here the colleague's entry exists before the first request. `shown` holds the numbers the user's
// list already contained; such entries raise no question. The first case differs only in status
// and is still asked about, and the answer "ok" leaves the one stored row alone.
test.each<
  [string, Partial<DepositFields>, shown: number[], answer: 'ok' | 'other', asked: number, stored: number]
>([
  ['is the same money', { status: '대기' }, [], 'ok', 1, 1],
  ['is other money', {}, [], 'other', 1, 2],
  ['was in the list', {}, [1], 'ok', 0, 2],
  ['is for another month', { billingMonth: '2025-12' }, [], 'ok', 0, 2],
  ['has another memo', { memo: '본인부담금' }, [], 'ok', 0, 2],
])("a colleague's entry %s", async (_, theirs, shown, answer, asked, stored) => {
  // Number 1 is the colleague's row; whatever `register` sends becomes number 2.
  const rows: DepositEntry[] = [{ ...entry, ...theirs, num: 1 }]
  const confirm = vi.spyOn($dialog, 'confirm').mockReset().mockResolvedValue(answer)
  fakeServer({
    'GET /payment/getDeposits': () => ({ data: [...rows] }),
    'POST /payment/registerDeposit': (input) => {
      rows.push({ ...input, num: 2 })
      return { data: rows[1] }
    },
  })
  await skipTimers(register('POST /payment/registerDeposit', entry, shown, { silent: true }))
  expect([confirm.mock.calls.length, rows.length]).toEqual([asked, stored])
})

test('of several entries that a colleague has partly entered, all are registered or none', async () => {
  const rows: DepositEntry[] = [{ ...entry, num: 1 }]
  const confirm = vi.spyOn($dialog, 'confirm').mockReset()
  // The first question is cancelled, and each later one is answered "ok".
  confirm.mockResolvedValueOnce(null).mockResolvedValue('ok')
  fakeServer({
    'GET /payment/getDeposits': () => ({ data: [...rows] }),
    'POST /payment/registerDeposits': ({ entries }) => {
      rows.push(...entries.map((one, at) => ({ ...one, num: 2 + at })))
      // Leaves out the colleague's row, so the response holds just the entries of this request.
      return { data: rows.slice(1) }
    },
  })
  // Only the first of the two equals the colleague's row, so the match is partial.
  const entries = [entry, { ...entry, amount: 7000 }]
  const send = () => skipTimers(register('POST /payment/registerDeposits', { entries }, [], { silent: true }))
  // The cancellation must not look like an unknown outcome, because nothing has been sent yet.
  await expect(send()).rejects.toSatisfy((error) => isCanceled(error) && !isOutcomeUnknown(error))
  expect(rows).toHaveLength(1)
  // Both amounts come back, so the request was sent whole and not cut down to the entry that was
  // missing.
  expect((await send()).map(({ amount }) => amount)).toEqual([5000, 7000])
})
