// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, effectScope, h, KeepAlive, nextTick, ref } from 'vue'
import { retryTogether } from './recovery'

test('what failed together is read again together, but for a page that has gone meanwhile', () => {
  const reads = [vi.fn(), vi.fn(), vi.fn()]
  const pages = reads.map(() => effectScope())
  // Each read is registered in a scope of its own, so that stopping one scope stands for one page
  // going away.
  const tells = reads.map((read, at) => pages[at].run(() => retryTogether(read))!)
  tells[0](false)
  tells[1](false)
  pages[2].stop()
  tells[2](false)
  // The first has just been read itself, so only the second is due; the third reported its failure
  // after its scope had ended and was never noted.
  tells[0](true)
  expect(reads.map((read) => read.mock.calls.length)).toEqual([0, 1, 0])
})

test('a page that rests is read again when it comes back', async () => {
  const read = vi.fn()
  let tell!: (isRead: boolean) => void
  const Page = defineComponent(() => {
    tell = retryTogether(read)
    return () => null
  })
  const isShown = ref(true)
  const frame = mount(() => h(KeepAlive, () => (isShown.value ? h(Page) : null)))
  tell(false)
  isShown.value = false
  await nextTick()
  // The page is kept but out of sight, so the returning line passes over it and leaves it noted
  // until it is activated.
  dispatchEvent(new Event('online'))
  expect(read).not.toHaveBeenCalled()
  isShown.value = true
  await nextTick()
  expect(read).toHaveBeenCalledOnce()
  frame.unmount()
})
