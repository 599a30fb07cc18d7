// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, effectScope, h, KeepAlive, nextTick, ref } from 'vue'
import { retryTogether } from './recovery'

test('when one failed read succeeds, the others are repeated, except for closed pages', () => {
  const reads = [vi.fn(), vi.fn(), vi.fn()]
  const pages = reads.map(() => effectScope())
  // Running inside the scope lets `retryTogether` register its cleanup there; without a component,
  // no activation hooks are registered.
  const reports = reads.map((read, at) => pages[at].run(() => retryTogether(read))!)
  reports[0](false)
  reports[1](false)
  pages[2].stop()
  reports[2](false)
  // Part 0 leaves the failed set before the others are retried, so its own read is not repeated.
  // Part 2 never entered the set, as its scope had already stopped.
  reports[0](true)
  expect(reads.map((read) => read.mock.calls.length)).toEqual([0, 1, 0])
})

test('a hidden page repeats its failed read when it is shown again', async () => {
  const read = vi.fn()
  let report!: (isRead: boolean) => void
  const Page = defineComponent(() => {
    report = retryTogether(read)
    return () => null
  })
  const isShown = ref(true)
  const frame = mount(() => h(KeepAlive, () => (isShown.value ? h(Page) : null)))
  report(false)
  isShown.value = false
  await nextTick()
  // The hidden part is skipped but stays in the failed set, which lets the later activation find
  // it and read once.
  dispatchEvent(new Event('online'))
  expect(read).not.toHaveBeenCalled()
  isShown.value = true
  await nextTick()
  expect(read).toHaveBeenCalledOnce()
  frame.unmount()
})
