// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, type RouterHistory } from 'vue-router'
import { deferUrlUpdates, flushUrl } from './deferred-url'

let history: RouterHistory
// The queue of pending URL updates is shared by the whole module, so flushing here starts each
// test at `/order` with nothing left to write.
beforeEach(() => {
  vi.useFakeTimers()
  history = deferUrlUpdates(createMemoryHistory())
  history.replace('/order')
  flushUrl()
})
afterEach(() => vi.useRealTimers())

test('the URL changes shortly after the page, or at once when it is needed', () => {
  history.push('/claim')
  history.push('/stock')
  expect(history.location).toBe('/order')
  vi.runAllTimers()
  expect(history.location).toBe('/stock')
  history.push('/clients')
  flushUrl()
  expect(history.location).toBe('/clients')
  history.push('/account')
  // `go` first writes the pending `/account`, then steps back from it to `/clients`. Without that
  // flush it would step from `/clients` to `/stock`.
  history.go(-1)
  expect(history.location).toBe('/clients')
  history.push('/rental')
  // The key may be F5.
  document.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true }))
  expect(history.location).toBe('/rental')
})

test('going back discards pending URL updates', () => {
  const own = createMemoryHistory()
  // Taken before `deferUrlUpdates` replaces `go`, so calling it moves back without a flush, as the
  // browser's own back button does. The listener then drops `/stock`, and the step leads from
  // `/claim` to `/order`.
  const back = own.go
  const history = deferUrlUpdates(own)
  for (const page of ['/order', '/claim']) history.push(page)
  flushUrl()
  history.push('/stock')
  back.call(own, -1)
  vi.runAllTimers()
  expect(history.location).toBe('/order')
})
