import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { recovering } from './recovery'

test('what failed together is read again together, but for a page that has gone meanwhile', () => {
  const reads = [vi.fn(), vi.fn(), vi.fn()]
  const pages = reads.map(() => effectScope())
  const tells = reads.map((read, at) => pages[at].run(() => recovering(read))!)
  tells[0](false)
  tells[1](false)
  pages[2].stop()
  tells[2](false)
  tells[0](true)
  expect(reads.map((read) => read.mock.calls.length)).toEqual([0, 1, 0])
})
