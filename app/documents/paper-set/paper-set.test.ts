// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { $globalState } from '@/core'
import { openedScreens, registerScreens } from '@/core/dialogs/screens'
import { useOutputs } from '@/shell/papers/outputs'
import { savePapers } from './'

/** Saved documents must really be stored. */
const save = vi.hoisted(() => vi.fn(() => Promise.resolve({ success: true })))
// The mock factory is hoisted above the imports, so it can only use `save` because `vi.hoisted`
// creates that first. The rest of the environment module stays real.
vi.mock('@/core/environment', async (original) => ({
  ...(await original<object>()),
  desktop: () => ({ saveFile: save, printToPDF: async () => ({ success: true, data: 'eA==' }) }),
}))
// One empty blob stands for one rendered page, so these tests need no PDF renderer.
vi.mock('@/core/files/pdf', () => ({ renderPdfToPngs: async () => [new Blob()] }))
const pdf = new File(['x'], '신청서.pdf')

test('the demo login gets the documents that are reported as saved', async () => {
  $globalState.id = 'test'
  expect(await savePapers([{ name: '신청서', make: async () => pdf }])).toEqual(['신청서'])
  // The returned names alone would not prove that anything was written, so the call that stores
  // the file is checked too.
  expect(save).toHaveBeenCalledOnce()
})

test.each([true, false])(
  'a document counts as saved only if it was attached to the order: %s',
  async (isFiled) => {
    const undo = vi.fn()
    const text = () => '신청서'
    const outputs = useOutputs({ name: text, fileName: text, html: text, keep: () => undo })
    expect(await outputs.register(async () => isFiled)).toBe(isFiled)
    // `keep` hands out `undo`, which must run once if attaching fails and must not run if it
    // succeeds.
    expect(undo).toHaveBeenCalledTimes(isFiled ? 0 : 1)
  },
)

test('a document counts as saved once its message is sent, not when the message opens', async () => {
  registerScreens({ 'send-message': async () => ({ default: { render: () => null } }) } as never)
  const keep = vi.fn(() => () => {})
  const text = () => '견적서'
  const outputs = effectScope().run(() => useOutputs({ name: text, fileName: text, html: text, keep }))!
  await outputs.send({ name: '김하늘', phone: '' })
  // The screen's component is loaded asynchronously, so the dialog may appear only after `send`
  // has resolved.
  await vi.waitFor(() => expect(openedScreens).toHaveLength(1))
  const sent = openedScreens[0].props.onSent as (files: object[]) => void
  // A text without the picture.
  sent([])
  expect(keep).not.toHaveBeenCalled()
  // The file name carries an extension, but `keep` expects the plain document name.
  sent([{ fileName: '견적서.png' }])
  expect(keep).toHaveBeenCalledWith('견적서')
  // Emptying the shared list lets the next test count its own screens from zero.
  openedScreens.splice(0)[0].finish(null)
})

test.each([true, false])('documents of a closed dialog are not sent: %s', async (isClosed) => {
  registerScreens({ 'send-message': async () => ({ default: { render: () => null } }) } as never)
  const window = effectScope()
  const text = () => '견적서'
  const outputs = window.run(() => useOutputs({ name: text, fileName: text, html: text }))!
  const sending = outputs.send({ name: '김하늘', phone: '' })
  // Stopping the scope before awaiting `sending` closes the dialog while the documents are still
  // being prepared. The closed case runs first because the other one leaves its screen in the
  // list.
  if (isClosed) window.stop()
  expect(await sending).toBe(!isClosed)
  await vi.waitFor(() => expect(openedScreens).toHaveLength(isClosed ? 0 : 1))
})
