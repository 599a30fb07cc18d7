/*
 * Checks how a question moves between the page's card and a message box, and which answer the
 * asker gets. Each test builds its own `setUp` with a fake app instead of a real window. The test
 * plays the page by calling `pull` and `respond`, and plays the user of a message box with
 * `choose`. Fake timers let the fetch timeout pass without waiting.
 */
import type { ConfirmCardRequest } from '@bridge'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConfirmCard, PAGE_TIMEOUT } from './confirm-card'

const QUIT = { buttons: ['종료', '취소'], defaultId: 1, cancelId: 1, message: '종료?' } as ConfirmCardRequest
const UPDATE = { ...QUIT, buttons: ['지금 업데이트', '나중에'], message: '업데이트?' }

/** A page that shows cards, and message boxes that the test answers. */
function setUp() {
  // `window()` returns this same object, so a test can hide or close the window later by changing
  // a field.
  const state = { alive: true, visible: true, responds: true, shown: 0 }
  const boxes: { message: string; choose(response: number): void }[] = []
  const card = new ConfirmCard({
    window: () => state,
    pageResponds: async () => state.responds,
    showCard: () => void state.shown++,
    messageBox: ({ message }) =>
      new Promise((resolve) => boxes.push({ message, choose: (response) => resolve({ response }) })),
  })
  return { state, boxes, card }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

test('the page shows the question and returns the answer', async () => {
  const { card, boxes } = setUp()
  const answer = card.ask(QUIT)
  expect(card.pull()).toEqual(QUIT)
  // The fetch above cleared the fallback timer, so even ten timeouts open no message box while the
  // user thinks.
  vi.advanceTimersByTime(PAGE_TIMEOUT * 10)
  card.respond(0)
  expect(await answer).toEqual({ response: 0 })
  expect(boxes).toEqual([])
  expect(card.pull()).toBeNull()
})

// The string and the empty values fail the type check; 7, -1 and NaN are numbers but find no
// button. Each case ends at `cancelId`, which is 1.
test.each([['0'], [null], [undefined], [7], [-1], [NaN]])(
  '%s is not a button: the answer is the cancel button',
  async (index) => {
    const { card } = setUp()
    const answer = card.ask(QUIT)
    card.pull()
    card.respond(index)
    expect(await answer).toEqual({ response: 1 })
  },
)

test('if the page does not fetch the question in time, a message box asks', async () => {
  const { card, boxes } = setUp()
  const answer = card.ask(QUIT)
  vi.advanceTimersByTime(PAGE_TIMEOUT)
  // The question now belongs to the message box, so the late fetch gets null and the late
  // `respond(1)` is ignored. The final 0 can only come from the box.
  expect(card.pull()).toBeNull()
  card.respond(1)
  boxes[0].choose(0)
  expect(await answer).toEqual({ response: 0 })
})

test('the signal withdraws a question, shown or queued', async () => {
  const { card, state, boxes } = setUp()
  const [shown, waiting] = [new AbortController(), new AbortController()]
  const answers = [card.ask(QUIT, shown.signal), card.ask(UPDATE, waiting.signal)]
  card.pull()
  waiting.abort()
  shown.abort()
  expect(await Promise.all(answers)).toEqual([{ response: 1 }, { response: 1 }])
  // One call offered the first question, the other makes the page fetch again and close its card.
  // The queued question was removed without being shown.
  expect(state.shown).toBe(2)
  expect(card.pull()).toBeNull()
  expect(boxes).toEqual([])
})

test('a hidden window shows no card', () => {
  const { card, boxes, state } = setUp()
  state.visible = false
  void card.ask(QUIT)
  expect([state.shown, boxes.length]).toEqual([0, 1])
})

test('equal questions share one answer, different ones are queued', async () => {
  const { card, state } = setUp()
  const [first, again, other] = [card.ask(QUIT), card.ask({ ...QUIT }), card.ask(UPDATE)]
  expect(card.pull()).toEqual(QUIT)
  card.respond(1)
  expect(await Promise.all([first, again])).toEqual([{ response: 1 }, { response: 1 }])
  expect(state.shown).toBe(2)
  expect(card.pull()).toEqual(UPDATE)
  card.respond(0)
  expect(await other).toEqual({ response: 0 })
})

test('the card is shown again after a reload; without a page a message box asks', async () => {
  const { card, boxes, state } = setUp()
  const answer = card.ask(QUIT)
  card.pull()
  card.handlePageChange()
  expect(state.shown).toBe(2)
  card.pull()
  state.alive = false
  card.handlePageChange()
  boxes[0].choose(0)
  expect(await answer).toEqual({ response: 0 })
})

test('if the page froze with the card, a second request opens a message box', async () => {
  const { card, boxes, state } = setUp()
  void card.ask(QUIT)
  card.pull()
  state.responds = false
  const again = card.ask(QUIT)
  // The second request awaits `pageResponds` before it opens the box, so pending promises must run
  // before `boxes[0]` exists.
  await vi.advanceTimersByTimeAsync(0)
  boxes[0].choose(0)
  expect(await again).toEqual({ response: 0 })
})
