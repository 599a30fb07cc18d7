// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, shallowRef } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $dialog, dialogRequests, settleDialog } from './dialog'
import { fakeServer } from '@/testing/fake-server'
import { closeLayer, openLayer } from './layers'
import { ask } from '../http/ask'
import { latest } from '../http/latest'
import { noteClosed, operations } from '../http/operation'
import { leave } from '../http/waiting'
import { goTo, setRouter } from '../page/navigation'
import { createPageRouter } from '../page/router'
import ScreenHost from './ScreenHost.vue'
import { openedScreens, openScreen, registerScreens } from './screens'
import { session } from '../session/session'
import { confirmLeave } from '../page/unsaved'

const Picker = defineComponent({
  props: { show: Boolean, client: { type: String, default: '' } },
  emits: ['update:show', 'done', 'closeReturnModal'],
  // One button for each way to end a screen: the `done` event with a value, the update of `show`,
  // and an event that merely begins with "close".
  setup:
    (props, { emit }) =>
    () =>
      props.show &&
      h('div', [
        h('button', { class: 'pick', onClick: () => emit('done', props.client) }),
        h('button', { class: 'close', onClick: () => emit('update:show', false) }),
        h('button', { class: 'cancel', onClick: () => emit('closeReturnModal') }),
      ]),
})
/**
 * Requests that are not alerts, such as a busy notice, appear as empty arrays, so they still count
 * in a comparison.
 */
const messages = () =>
  dialogRequests.map((request) => (request.type === 'alert' ? [request.title, request.text] : []))

beforeEach(() => {
  // `openScreen` works with time limits of 200 ms, 400 ms and 30 seconds. With fake timers a test
  // decides when each one passes.
  vi.useFakeTimers()
  // Replaces the whole table, so sources registered by a single test do not reach the next one.
  registerScreens({
    'client-picker': async () => ({ default: Picker }),
    'product-set': () => Promise.reject(new Error('offline')),
  })
})
afterEach(() => {
  // Dialogs are shared between tests. The loop uses a copy, so that settling a dialog cannot
  // disturb it.
  for (const { id } of [...dialogRequests]) settleDialog(id, undefined)
  vi.useRealTimers()
})

test.each([
  ['the chosen value', '.pick', '홍길동'],
  ['null if it is closed', '.close', null],
])('openScreen resolves to %s, and the screen is removed after its fade-out', async (_, button, answer) => {
  const host = mount(ScreenHost)
  const result = openScreen('client-picker', { client: '홍길동' } as object)
  await flushPromises()
  await host.find(button).trigger('click')
  expect(await result).toBe(answer)
  // The content is gone as soon as the answer is there. The entry in `openedScreens` is checked
  // only after the timers have run, which covers the fade-out.
  expect(host.find('.pick').exists()).toBe(false)
  vi.runAllTimers()
  expect(openedScreens).toHaveLength(0)
})

test('a double click opens one screen, and every event named "close..." closes it', async () => {
  const host = mount(ScreenHost)
  // The second call finds the first one in `justOpened` with the same frame below, here none, and
  // gets the same promise. One click therefore answers both.
  const results = [openScreen('client-picker'), openScreen('client-picker')]
  await flushPromises()
  expect(host.findAll('.pick')).toHaveLength(1)
  await host.find('.cancel').trigger('click')
  expect(await Promise.all(results)).toEqual([null, null])
  // No time has passed since the first opening. This still opens a new screen, because the answer
  // of the first has removed its name from `justOpened`.
  const again = openScreen('client-picker')
  await flushPromises()
  await host.find('.pick').trigger('click')
  expect(await again).toBe('')
  vi.runAllTimers()
})

test('a screen that has just opened can open another one of its kind', async () => {
  const host = mount(ScreenHost)
  const results = [openScreen('client-picker')]
  await flushPromises()
  // Takes the place of a window inside the first picker. The top frame now differs from the one
  // noted at the first call, so the second call is not taken for a double click.
  const frame = openLayer('frame', { escape() {}, dismiss() {} })
  results.push(openScreen('client-picker'))
  await flushPromises()
  closeLayer(frame)
  const pickers = host.findAll('.cancel')
  expect(pickers).toHaveLength(2)
  for (const picker of pickers) await picker.trigger('click')
  expect(await Promise.all(results)).toEqual([null, null])
  vi.runAllTimers()
})

/**
 * Runs the work inside a real click event, so that the tests can tell the work of one click from
 * that of another.
 */
function click(work: () => unknown) {
  const button = document.body.appendChild(document.createElement('button'))
  button.onclick = () => void work()
  button.click()
}

// The columns are what changes during the read, who causes it, and how many pickers are open at
// the end.
test.each([
  ['does not open after the user has closed its window', 'close', 'by another click', 0],
  ['opens after its own operation has closed the window', 'close', 'itself', 1],
  ['does not open after the user has gone to another page', 'leave', 'by another click', 0],
  ['opens on the page to which its own operation has led', 'leave', 'itself', 1],
  ['does not open after the user has cancelled the wait', 'cancel', 'by another click', 0],
  ['opens on another page if the user has answered a question there', 'leave', 'before a question', 1],
])('a screen that follows a read %s', async (_, change, by, count) => {
  // Replaced when the request arrives. The read then stays pending until the test calls it, which
  // leaves time for the change in between.
  let respond = () => {}
  fakeServer({
    'GET /thebill/getCmsWithdrawals': () => new Promise((resolve) => (respond = () => resolve({ data: [] }))),
  })
  const open = { component: {}, meta: { requiresAuth: false } }
  const router = createPageRouter([
    { path: '/', name: 'care', ...open },
    { path: '/order', name: 'order', ...open },
  ])
  await router.push('/')
  const host = mount(ScreenHost)
  // The window from which the screen is requested. It has to be open before the click that starts
  // the read.
  const frame = openLayer('frame', { escape() {}, dismiss() {} })
  const act = async () => {
    if (change === 'leave') return goTo('/order')
    // The first entry is the operation that the click with the pending read has started.
    if (change === 'cancel') return leave([...operations][0])
    closeLayer(frame)
    noteClosed(frame)
  }
  click(async () => {
    // The catch lets the work reach `openScreen` even if the read fails after a cancel. It is then
    // `openScreen` that has to refuse, not an exception that ends the work early.
    await ask('GET /thebill/getCmsWithdrawals', {}, { silent: true }).catch(() => {})
    if (by === 'itself') await act()
    // Asked only after the user has gone to the other page. The answer given there is what allows
    // the screen to open on that page.
    if (by === 'before a question') await $dialog.confirm({ title: '계속할까요?' })
    await openScreen('client-picker')
  })
  await flushPromises()
  vi.advanceTimersByTime(500)
  // The change made by the user, in a click of its own while the read is pending. If the operation
  // makes the change itself, this click does nothing.
  click(() => by !== 'itself' && act())
  await flushPromises()
  vi.advanceTimersByTime(500)
  // Answers only now, so that the work continues after the change.
  respond()
  await flushPromises()
  vi.advanceTimersByTime(500)
  // Matters for the case with the question: the answer is given by a new click on the page now
  // shown.
  click(() => dialogRequests.forEach(({ id }) => settleDialog(id, 'ok')))
  await flushPromises()
  expect(host.findAll('.pick')).toHaveLength(count)
  for (const picker of host.findAll('.cancel')) await picker.trigger('click')
  // Lets the remaining timers of the closed picker run out, among them the 400 ms of the double
  // click, before the next case opens the same name.
  vi.advanceTimersByTime(500)
  closeLayer(frame)
})

test('a screen that is still loading is no reason to ask before a reload', async () => {
  // A load that stays pending. After 1000 ms the busy notice, due at 200 ms, is the one open
  // dialog, and the limit of 30 seconds is still far off.
  registerScreens({ 'client-picker': () => new Promise(() => {}) })
  void openScreen('client-picker')
  vi.advanceTimersByTime(1000)
  expect([dialogRequests.length, await confirmLeave('새로고침')]).toEqual([1, true])
  // Runs past the 30 seconds, so that the load ends in its error message. `afterEach` settles
  // that, which ends the pending `openScreen`.
  vi.runAllTimers()
  await flushPromises()
})

test('nothing stays open for the next user', async () => {
  const host = mount(ScreenHost)
  const result = openScreen('client-picker')
  await flushPromises()
  // The picker is already open, so the comparison of session numbers in `show` is behind it; that
  // one covers only a change during loading.
  session.number++
  expect(await result).toBeNull()
  expect(host.find('.pick').exists()).toBe(false)
})

test('a screen is hidden with its page and shown again unchanged', async () => {
  const route = (name: string, keepAlive: boolean) => ({ name, path: `/${name}`, meta: { keepAlive } })
  // Assigning a new route to this ref acts as the navigation; the test needs no other part of a
  // router.
  const currentRoute = shallowRef(route('order', true))
  setRouter({ currentRoute } as any)
  const host = mount(ScreenHost)
  const fromOrders = openScreen('client-picker', { client: '홍길동' } as object)
  await flushPromises()
  // Kept to compare later. The same element shows that the screen was hidden and not built anew.
  const opened = host.find('.pick').element

  currentRoute.value = route('intake', false)
  await flushPromises()
  expect(host.find('.pick').exists()).toBe(false)
  // Passes the 400 ms in which a second call with the same name would receive the promise of the
  // first screen.
  vi.advanceTimersByTime(500)
  const fromIntake = openScreen('client-picker')
  await flushPromises()

  currentRoute.value = route('order', true)
  // The intake page is not kept alive, so its screen is closed with null when the page is left,
  // while the one of the order page returns.
  expect(await fromIntake).toBeNull()
  await flushPromises()
  expect(host.findAll('.pick').map(({ element }) => element)).toEqual([opened])
  await host.find('.pick').trigger('click')
  expect(await fromOrders).toBe('홍길동')
})

test('a screen that cannot be loaded shows one message and resolves to null', async () => {
  // `loadScreen` logs the failure, which is expected here.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const answer = openScreen('product-set')
  await flushPromises()
  // The default text appears because this source is a plain function without a `failedText`. No
  // busy notice joins it, since the load fails before 200 ms have passed.
  expect(messages()).toEqual([['불러오기 실패', '화면을 불러오지 못했습니다. 창을 닫고 다시 시도해주세요.']])
  // `loadScreen` waits for the message to be closed before it returns null, so the answer would
  // otherwise stay pending.
  settleDialog(dialogRequests[0].id, undefined)
  expect(await answer).toBeNull()
})

test('a late response never replaces a newer one', async () => {
  const run = latest()
  const shown: string[] = []
  // Holds back the first response, so that it can arrive after the second one.
  let answerFirst = (_: string) => {}
  void run(new Promise<string>((resolve) => (answerFirst = resolve))).then((rows) => shown.push(rows))
  void run(Promise.resolve('second')).then((rows) => shown.push(rows))
  await flushPromises()
  // The older response arrives last; its `then` must not add anything to `shown`.
  answerFirst('first')
  await flushPromises()
  expect(shown).toEqual(['second'])
})
