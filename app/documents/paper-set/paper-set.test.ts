// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { $globalState } from '@/core'
import { useOutputs } from '@/shell/papers/outputs'
import { savePapers } from '.'

/** What counts as kept is really somewhere. */
const save = vi.hoisted(() => vi.fn(() => Promise.resolve({ success: true })))
vi.mock('@/core/environment', async (original) => ({
  ...(await original<object>()),
  desktop: () => ({ saveFile: save, printToPDF: async () => ({ success: true, data: 'eA==' }) }),
}))
const pdf = new File(['x'], '신청서.pdf')

test('the demonstration login gets the papers that it is told it has', async () => {
  $globalState.id = 'test'
  expect(await savePapers([{ name: '신청서', make: async () => pdf }])).toEqual(['신청서'])
  expect(save).toHaveBeenCalledOnce()
})

test.each([true, false])(
  'a paper that was filed with the order is kept, else it is not: %s',
  async (isFiled) => {
    const takeBack = vi.fn()
    const text = () => '신청서'
    const outputs = useOutputs({ name: text, fileName: text, html: text, keep: () => takeBack })
    expect(await outputs.register(async () => isFiled)).toBe(isFiled)
    expect(takeBack).toHaveBeenCalledTimes(isFiled ? 0 : 1)
  },
)
