// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { createMemoryHistory, type RouterHistory } from 'vue-router'
import { withLateAddress, writeAddress } from './late-address'
import { painted } from './painted'

let history: RouterHistory
beforeEach(() => {
  history = withLateAddress(createMemoryHistory())
  history.replace('/order')
  // Writes '/order' at once, so that the test starts with no address pending.
  writeAddress()
})

test('the address follows once the page is painted, or when it is to be read', async () => {
  history.push('/claim')
  history.push('/stock')
  expect(history.location).toBe('/order')
  await painted()
  expect(history.location).toBe('/stock')
  history.push('/clients')
  writeAddress()
  expect(history.location).toBe('/clients')
  // '/account' is still pending here. It must count as a step of its own: going back from
  // '/clients' instead would end on the entry before it.
  history.push('/account')
  history.go(-1)
  expect(history.location).toBe('/clients')
  history.push('/rental')
  // It may be F5.
  document.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true }))
  expect(history.location).toBe('/rental')
})

test('who goes back meanwhile is not brought forward again', async () => {
  const own = createMemoryHistory()
  // Taken before wrapping, so that the step back below bypasses the wrapper, as a browser's own
  // button would.
  const back = own.go
  const history = withLateAddress(own)
  for (const page of ['/order', '/claim']) history.push(page)
  writeAddress()
  history.push('/stock')
  back.call(own, -1)
  await painted()
  // Back from '/claim' is '/order'; the pending '/stock' must be dropped, not written after the
  // paint.
  expect(history.location).toBe('/order')
})
