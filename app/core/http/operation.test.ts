// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer } from '@/testing/fake-server'
import { ask } from './ask'
import { coalesce } from './latest'
import { createLimiter } from './limiter'
import { $dialog, dialogRequests, settleDialog } from '../dialogs/dialog'
import { currentOperation, lockingOperation, lockOperation, operations } from './operation'
import { retryTogether } from './recovery'
import { leave } from './waiting'

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const read = () => ask('GET /thebill/getCmsWithdrawals', {}, { silent: true })

/**
 * Sends a real event through the document, because operations begin in a capturing listener on the
 * window. It runs before `onclick` and takes the name from the button's text. An unattached button
 * would not reach it.
 */
function click(name: string, work: () => unknown) {
  const button = document.body.appendChild(document.createElement('button'))
  button.textContent = name
  button.onclick = () => void work()
  button.click()
}

// Each read takes 10 ms longer than the one before, starting anew for each test. Reads sent
// together therefore respond at different times, and the order is fixed.
beforeEach(() => {
  vi.useFakeTimers()
  let ms = 0
  fakeServer({
    'GET /thebill/getCmsWithdrawals': () => pause((ms += 10)).then(() => ({ data: [] })),
    'DELETE /deleteApi/:id': () => {},
  })
})
afterEach(() => vi.useRealTimers())

const queue = createLimiter(1)
/**
 * `note` runs at the start of each run, before its request, so it sees the operation under which
 * the run was started.
 */
const load = (note: () => void) => coalesce(async () => (note(), read()))

test.each<[string, string | undefined, (note: () => void) => void]>([
  ['after a response', 'A', (note) => click('A', () => read().then(note))],
  ['after several responses', 'A', (note) => click('A', () => Promise.all([read(), read()]).then(note))],
  [
    'after a response, with later clicks and polls',
    'A',
    (note) => {
      // B's click and the poll have their own responses in between; none of them may replace A as
      // the owner of what follows A's second read.
      click('A', () => read().then(read).then(note))
      click('B', read)
      setTimeout(read)
    },
  ],
  ['after a timer', undefined, (note) => click('A', () => read().then(() => setTimeout(note)))],
  [
    'in a queue, after the work of another',
    'A',
    (note) => {
      // B takes the only place in the queue. A's work thus starts in the wake of B's response and
      // would be named "B" if the limiter did not restore the operation of the caller.
      click('B', () => queue(read))
      click('A', () => queue(async () => note()))
    },
  ],
  [
    'in a run that several share',
    undefined,
    (note) => {
      // The first run starts at once for B and is not of interest. Only the second, which A's call
      // has requested during the first, reaches `note`.
      const noteSecond = vi
        .fn()
        .mockImplementationOnce(() => {})
        .mockImplementation(note)
      const run = load(noteSecond)
      click('B', run)
      click('A', run)
    },
  ],
  [
    'when the success of another repeats a failed read',
    undefined,
    (note) => {
      retryTogether(note)(false)
      const report = retryTogether(() => {})
      report(false)
      click('B', () => read().then(() => report(true)))
    },
  ],
])('%s a request belongs to %s', async (_, name, work) => {
  const note = vi.fn(() => currentOperation()?.name)
  await vi.advanceTimersByTimeAsync(50)
  work(note)
  await vi.advanceTimersByTimeAsync(500)
  // Compares all results, so it also fails if `note` has not run or has run twice.
  expect(note.mock.results).toEqual([{ type: 'return', value: name }])
})

const unlock: (() => void)[] = []
/**
 * The locks stay until the test releases them. Each test must empty `unlock`, since the list of
 * busy operations outlives it and a leftover would make the next case ambiguous.
 */
const lock = () => unlock.push(lockOperation())
test.each<[string, string | undefined, () => void]>([
  ['one is busy', 'A', () => click('A', lock)],
  ['two are busy', undefined, () => ['A', 'B'].forEach((name) => click(name, lock))],
  ['the busy one waits for its own response', undefined, () => click('A', () => (lock(), read()))],
])('if %s, a write after a timer belongs to %s', async (_, name, work) => {
  work()
  // Long enough for the timer that forgets the current operation, but shorter than the 10 ms of
  // the first read. In the last case A therefore still waits for its response and is ruled out.
  await vi.advanceTimersByTimeAsync(5)
  expect(lockingOperation()?.name).toBe(name)
  unlock.splice(0).forEach((end) => end())
})

test('a busy task that has written cannot be cancelled unseen after a question', async () => {
  click('A', async () => {
    lock()
    await ask('DELETE /deleteApi/:id', { id: 1 }, { silent: true })
    await $dialog.confirm({ title: '계속할까요?' })
    await read()
  })
  await vi.advanceTimersByTimeAsync(5)
  // This click begins an operation of its own, but the answer has to lead back to A. A's lock
  // keeps `hasWritten` set there; without a lock, the answer would reset it and A could be left
  // again.
  click('확인', () => settleDialog(dialogRequests[0].id, 'ok'))
  await vi.advanceTimersByTimeAsync(5)
  // After 5 ms the read that follows the question is still in progress, so A is among the
  // operations.
  const task = [...operations].at(-1)!
  expect([task.name, task.reads, leave(task)]).toEqual(['A', 1, false])
  unlock.splice(0).forEach((end) => end())
})
