/*
 * Tests the memos of an order against a fake server: sending, deleting, keeping an unfinished
 * text, requesting feedback and editing beside a colleague. useMemos() runs inside an effect
 * scope, because it registers clean-up for the end of its scope; stopping that scope stands for
 * leaving the page. Dialogs are mocked, so a test chooses the answer itself.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { $dialog, $globalState } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { memoThread } from '@/core/order/memo-thread'
import { createOrderEditor, type OrderEvents } from '../record/order-editor'
import { useMemos } from './useMemos'

vi.mock('@/core/session/drafts', async (load) => ({
  ...(await load<object>()),
  // Leaves the kept text readable, so that a test can compare localStorage with what was typed.
  protectDraft: async (text: string) => text,
}))
afterEach(() => vi.restoreAllMocks())

test('an unstored memo counts as unsaved, and deleting one needs a confirmation', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  // Makes the first POST fail and lets the later ones through.
  let isRefused = true
  const asked = fakeServer({
    'GET /comment/:orderId': () => ({ comment: [{ num: 1, text: '첫 메모' }] }),
    'GET /getFeedback/:orderId': () => [],
    'POST /comment/:orderId': () => {
      if (isRefused) throw refusal(409)
    },
  })
  const order = createOrderEditor(7, {} as OrderEvents)
  const memos = effectScope().run(() => useMemos(order))!
  memos.text = '내일 전화'
  const refused = memos.send()
  // Checked before the request has ended: the field is already empty for the next memo, but the
  // text on its way still counts as unsaved.
  expect([memos.text, order.isChanged]).toEqual(['', true])
  memos.text = '오후에'
  await refused
  // The refused text comes back in front of what was typed meanwhile, joined by a space.
  expect([memos.text, order.isChanged]).toEqual(['내일 전화 오후에', true])
  isRefused = false
  const stored = memos.send()
  memos.text = '둘째 메모'
  await stored
  expect(memos.text).toBe('둘째 메모')
  memos.text = ''
  expect(order.isChanged).toBe(false)

  memos.images = [new File(['x'], '기기.png')]
  await memos.send()
  // An image without text can be sent too. The three POST requests are the refused one, its
  // repetition and this one.
  expect([memos.images, asked.filter(([on]) => on.startsWith('POST')).length]).toEqual([[], 3])

  await memos.remove(1)
  expect(question).toHaveBeenCalledOnce()
  // The mocked confirm answers null, which is not 'ok', so nothing may be deleted.
  expect(asked.some(([on]) => on.startsWith('DELETE'))).toBe(false)
})

test('a memo stored after its page was left does not come back as an unfinished one', async () => {
  // Holds the resolver of the POST, so that the test decides when the server answers.
  let answer = () => {}
  fakeServer({
    'GET /comment/:orderId': () => ({ comment: [] }),
    'GET /getFeedback/:orderId': () => ({ data: [] }),
    'POST /comment/:orderId': () => new Promise<void>((resolve) => (answer = resolve)),
  })
  const page = effectScope()
  const memos = page.run(() => useMemos(createOrderEditor(7, {} as OrderEvents), 'memo_7'))!
  memos.text = '내일 전화'
  await vi.waitFor(() => expect(localStorage.getItem('memo_7')).toBe('내일 전화'))
  const stored = memos.send()
  // Leaving flushes the kept text while the memo is still on its way. The answer that follows has
  // to clear it again.
  page.stop()
  await new Promise((resolve) => setTimeout(resolve))
  answer()
  await stored
  expect(localStorage.getItem('memo_7')).toBeNull()
})

test('feedback names the user who wrote it, not the person in charge of the order', async () => {
  $globalState.manager_name = '이주임'
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  // Calls store with a finished text in place of the user, and returns the text only if store
  // reports success.
  vi.spyOn($dialog, 'form').mockImplementation(async (_form, _props, { store }) => {
    const written = { title: '확인', content: '전화 요망' }
    return (await store!(written as never)) ? (written as never) : null
  })
  const asked = fakeServer({
    'GET /comment/:orderId': () => ({ comment: [] }),
    'GET /getFeedback/:orderId': () => ({ data: [] }),
    'POST /createFeedback': (sent) => ({ data: sent }),
  })
  const order = createOrderEditor(7, {} as OrderEvents)
  // Differs from the signed-in manager_name, so that a mix-up of the two would show in the
  // request.
  order.fields.manager = '김담당'
  const memos = effectScope().run(() => useMemos(order))!
  await memos.toggleFeedback({ num: 3, text: '전화함' } as never)
  expect(asked.at(-1)).toMatchObject(['POST /createFeedback', { manager: '이주임', commentId: 3 }])
})

test('an edited memo replaces the text of a colleague only after a confirmation', async () => {
  const memo = { num: 1, text: '전화함' }
  fakeServer({
    'GET /comment/:orderId': () => ({ comment: [{ ...memo }] }),
    'POST /comment/:orderId/:num': ({ text }) => void (memo.text = text),
  })
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  const thread = memoThread(7)
  // A colleague changes the memo on the server while the editor still starts from '전화함'.
  memo.text = '방문함'
  expect([await thread.edit(1, '다시 전화함', '전화함'), memo.text]).toEqual([false, '방문함'])
  expect(question).toHaveBeenCalledOnce()
  // Now the edit starts from the text that the server holds, so it is stored although the mocked
  // confirm would decline.
  expect([await thread.edit(1, '내일 방문', '방문함'), memo.text]).toEqual([true, '내일 방문'])
})
