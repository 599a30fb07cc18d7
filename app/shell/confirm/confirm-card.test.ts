// @vitest-environment happy-dom
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import ConfirmCardModal from './ConfirmCardModal.vue'
import { readQuestion } from './question'

// Each row holds a title, the question asked and the fields expected of the result.
// `toMatchObject` ignores further fields, so a row names only what it is about.
test.each([
  ['nothing to ask', null, null],
  ['no message', { title: '종료' }, null],
  ['neither buttons nor cancel index', { message: '?' }, { buttons: ['확인'], cancelId: 0, versions: null }],
  [
    'no cancel index',
    { message: '?', buttons: ['종료', '취소'] },
    { buttons: ['취소', '종료'], cancelId: 1 },
  ],
  ['one version of two', { message: '?', nextVersion: '2' }, { versions: null }],
  [
    'both versions',
    { message: '?', currentVersion: '1', nextVersion: '2' },
    { versions: { from: '1', to: '2' } },
  ],
])('a question with %s', (_, asked, expected) => {
  const question = readQuestion(asked)
  // Reduces the buttons to their labels in display order, and passes `null` through. In the row
  // without a cancel index the labels come out reversed, while `cancelId` stays 1, the position of
  // `취소` in the list as asked.
  const shown = question && { ...question, buttons: question.buttons.map(({ label }) => label) }
  if (expected) expect(shown).toMatchObject(expected)
  else expect(shown).toBeNull()
})

const quit = {
  message: '프로그램을 종료하시겠습니까?',
  buttons: ['종료', '취소'],
  defaultId: 1,
  cancelId: 1,
  icon: 'quit',
}
const host = {
  isDesktop: true,
  // Keeps the callback that the card registers on mounting, so that a test can play the host by
  // calling `ask()`. The returned function stands for the unsubscribing and does nothing.
  onConfirmCard: (callback: () => void) => ((ask = callback), () => {}),
  pullConfirmCard: vi.fn(async () => quit),
  respondConfirmCard: vi.fn(async () => true),
}
let ask: () => void
let card: VueWrapper
const behind = vi.fn()
const press = (key: string) => {
  // Without `cancelable`, `defaultPrevented` would stay false whatever the card does. `bubbles`
  // lets the event travel from the body to the document.
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  document.body.dispatchEvent(event)
  return event
}

beforeEach(() => {
  window.DesktopBridge = host as never
  // Clears the recorded calls but keeps the implementations, so `pullConfirmCard` still answers
  // with `quit`.
  vi.clearAllMocks()
  // Added before the card mounts, so it would run ahead of a card listener on the same node and
  // phase. It stays silent only if the card stops the key earlier.
  document.addEventListener('keydown', behind)
  card = mount(ConfirmCardModal, { attachTo: document.body })
})
afterEach(() => {
  card.unmount()
  document.removeEventListener('keydown', behind)
})

test('focuses the default button, shows a repeated question once, and keeps Escape from the page behind', async () => {
  // With no card open, Escape must pass through to the page, which accounts for the one call of
  // `behind`.
  expect(press('Escape').defaultPrevented).toBe(false)
  expect(behind).toHaveBeenCalledTimes(1)
  ask()
  await flushPromises()
  const shown = document.querySelector('[role=dialog]')
  ask()
  await flushPromises()
  // The same element, not merely an equal one: the repeated question has not rebuilt the card.
  expect(document.querySelector('[role=dialog]')).toBe(shown)
  // `defaultId` is 1, which is `취소` in the order of `quit.buttons`.
  expect(document.activeElement?.textContent?.trim()).toBe('취소')

  expect(press('Escape').defaultPrevented).toBe(true)
  await flushPromises()
  // Escape answers with `cancelId`, here 1, and does so once although the question came twice.
  expect(host.respondConfirmCard.mock.calls).toEqual([[1]])
  expect(behind).toHaveBeenCalledTimes(1)
  expect(document.querySelector('[role=dialog]')).toBeNull()
})

test('the card closes when the host withdraws its question', async () => {
  ask()
  await flushPromises()
  // The host signals twice; the second time there is no question left to pull, and the card closes
  // without sending an answer.
  host.pullConfirmCard.mockResolvedValueOnce(null as never)
  ask()
  await flushPromises()
  expect(document.querySelector('[role=dialog]')).toBeNull()
  expect(host.respondConfirmCard).not.toHaveBeenCalled()
})

test('a button responds with its index', async () => {
  ask()
  await flushPromises()
  document.querySelector<HTMLButtonElement>('.PrimaryButton')!.click()
  // The primary button is `종료`, and its index 0 is the one in `quit.buttons`, whatever place it
  // has on the card.
  expect(host.respondConfirmCard.mock.calls).toEqual([[0]])
})

test('shows nothing if the question cannot be fetched', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Rejects a single call, so later pulls get the question again.
  host.pullConfirmCard.mockRejectedValueOnce(new Error('gone'))
  ask()
  await flushPromises()
  expect(document.querySelector('[role=dialog]')).toBeNull()
})
