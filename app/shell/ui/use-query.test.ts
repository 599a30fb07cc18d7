// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { useQuery, type Query } from './useQuery'

enableAutoUnmount(afterEach)
// `void` matters: Vitest would call a function returned from this hook, here the spy, as cleanup.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))

/**
 * Setup runs synchronously during the mount, so `reading` is assigned before it is returned.
 */
function readingOf(read: () => Promise<number>): Query<number> {
  let reading!: Query<number>
  mount(
    defineComponent({ setup: () => ((reading = useQuery(read, '재고를 불러오지 못했습니다.')), () => null) }),
  )
  return reading
}

test('a failed reload keeps the data, a failed renew replaces it by the error', async () => {
  const read = vi.fn(async () => 0)
  // Only the first read fails; the retry falls through to the default and gets 0.
  read.mockRejectedValueOnce(new Error())
  const reading = readingOf(read)
  expect(reading).toMatchObject({ data: null, state: { state: 'loading' } })
  await flushPromises()
  expect(reading).toMatchObject({
    data: null,
    state: { state: 'error', text: '재고를 불러오지 못했습니다.' },
  })
  ;(reading.state as { onRetry: () => void }).onRetry()
  await flushPromises()
  expect(reading).toMatchObject({ data: 0, state: null })

  // This rejection persists, so both the reload and the renew below fail.
  read.mockRejectedValue(new Error())
  await reading.reload()
  // The kept 0 is falsy, so a truthiness test for existing data would fail here.
  expect(reading).toMatchObject({ data: 0, state: null })
  await reading.renew()
  expect(reading).toMatchObject({ data: null, state: { state: 'error' } })
})
