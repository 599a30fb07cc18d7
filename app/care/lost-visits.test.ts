// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import { lostRows } from './join-rows'
import { lookForVisits } from './lost-visits'

const question = vi.spyOn($dialog, 'confirm')
const storeAgain = vi.fn(async () => {})

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.setItem('token', 'token')
  question.mockReset().mockResolvedValue('ok')
  storeAgain.mockClear()
})
afterEach(() => vi.useRealTimers())

const old = { visit_date: '2026-07-01', flow_rate: '2.0' }
const mine = { visit_date: '2026-08-01', flow_rate: '2L' }
const theirs = { visit_date: '2026-08-01', flow_rate: '3L' }

test.each<[string, object[], 'ok' | null, [asked: number, stored: number]]>([
  ['is there, as the server writes it', [old, { ...mine, flow_rate: '2.00' }], 'ok', [0, 0]],
  ['is there beside one of a colleague', [old, mine, theirs], 'ok', [0, 0]],
  ['was written over', [old, theirs], 'ok', [1, 1]],
  ['was written over, and is let go', [old, theirs], null, [1, 0]],
])('a visit that %s', async (_, now, answer, counts) => {
  question.mockResolvedValue(answer)
  lookForVisits('sheet 1', '김영희', async () => lostRows([old], [old, mine], now), storeAgain)
  await vi.runAllTimersAsync()
  expect([question.mock.calls.length, storeAgain.mock.calls.length]).toEqual(counts)
})

test('a visit that the user has taken back since is not missed', async () => {
  lookForVisits('sheet 1', '김영희', async () => [mine], storeAgain)
  lookForVisits('sheet 2', '김영희', async () => [], storeAgain)
  lookForVisits('sheet 1', '김영희', async () => [], storeAgain)
  await vi.runAllTimersAsync()
  expect(question).not.toHaveBeenCalled()
})
