// @vitest-environment happy-dom
import type { ListedItem } from '@bridge/server'
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { $dialog } from '@/core'
import { fakeServer, networkError } from '@/testing/fake-server'
import { useCounts } from './useCounts'
import type { StoredItem } from './useItem'

/** An item of the stock with its counts. */
function openCounts(quantity: () => number, bcode = '') {
  const record: ListedItem = { num: 1, bcode, type: '낱개', quantity: quantity() }
  const item = {
    num: 1,
    record,
    // The count is fetched through the callback on each read, so changes made by the fake server
    // are seen, while `record` keeps what was last put.
    readStored: async () => ({ ...record, quantity: quantity() }),
    put: (stored: ListedItem) => Object.assign(record, stored),
    load: async () => {},
  } as unknown as StoredItem
  // The scope stands in for a component, and `run` hands back what `useCounts` returns.
  return effectScope().run(() => useCounts(item))!
}

test.each([
  ['was stored: it is not sent again', true, 0, null, 21, 1],
  ['was not stored: it is sent again', false, 0, null, 21, 2],
  ['was stored, then three were sold: the user keeps the stored count', true, 3, null, 18, 1],
  ['was not stored, and three were sold: the user adds one', false, 3, 'ok', 18, 2],
] as const)('a count with a lost response %s', async (_, hasArrived, sold, answer, expected, requests) => {
  let quantity = 20
  const asked = fakeServer({
    'POST /updateProductQuantities': ({ quantity: sent }) => {
      const isFirst = asked.length === 1
      // With three sold, an arrived 21 drops to 18, while a lost one leaves 20 - 3 = 17. Neither
      // matches the attempt from 20 to 21, so the user is asked: cancelling keeps 18, and agreeing
      // stores 17 + 1 = 18.
      if (!isFirst || hasArrived) quantity = sent!
      if (!isFirst) return {}
      quantity -= sold
      throw networkError()
    },
  })
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
  const counts = openCounts(() => quantity)
  counts.step('quantity', 1)
  await counts.settled()
  // Without sales the count read again is 21 or 20, which shows whether the attempt arrived, so no
  // question is needed.
  expect([quantity, asked.length, question.mock.calls.length]).toEqual([expected, requests, sold ? 1 : 0])
  vi.restoreAllMocks()
})

test.each([
  ['확인', 'ok', 0],
  ['취소 or Escape', null, 700],
] as const)('more than the stock is taken off: %s', async (_, answer, expected) => {
  let quantity = 700
  fakeServer({ 'POST /updateProductQuantities': ({ quantity: sent }) => void (quantity = sent!) })
  vi.spyOn($dialog, 'prompt').mockResolvedValue('5000')
  vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
  const counts = openCounts(() => quantity)
  // 5,000 exceeds the 700 in stock, so a confirmation follows. Agreeing stores max(0, 700 - 5,000)
  // = 0, and cancelling sends nothing.
  await counts.changeMany('quantity', -1)
  expect(quantity).toBe(expected)
  vi.restoreAllMocks()
})

test('a registered concentrator is deleted, not counted down', async () => {
  const asked = fakeServer({
    'GET /getOxygenList': () => ({ data: [{ num: 1, oxy_number: 'H-1' }] }),
    'POST /updateProductQuantities': () => {},
  })
  const failure = vi.spyOn($dialog, 'alert').mockResolvedValue()
  // The fake list returns H-1 for any search, so H-12 shows that the numbers must be equal and a
  // search result alone does not refuse the change.
  for (const [bcode, by] of [
    ['H-1', -1],
    ['H-1', 1],
    ['H-12', -1],
  ] as const) {
    const counts = openCounts(() => 1, bcode)
    counts.step('quantity', by)
    await counts.settled()
  }
  // The two requests are the increase of H-1 and the decrease of H-12. The decrease of H-1 is
  // refused before anything is sent.
  expect(asked.filter(([on]) => on.startsWith('POST'))).toHaveLength(2)
  expect(failure.mock.calls.flat().join()).toContain('[품목 삭제]')
  vi.restoreAllMocks()
})
