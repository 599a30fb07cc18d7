// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { globalMessageSystem } from './message-centre'
import { sendWhole } from './send-whole'

type Sheet = Record<string, string | undefined>
/** When a computer reads, when its writing has arrived, and what its user has changed. */
type Save = [readAt: number, writtenAt: number, edits: Sheet, page?: object]

/**
 * Stands in for the server's single record. Each write replaces it whole, so a save that was read
 * earlier can put old values back.
 */
let stored: Sheet
let writes: number
const told = vi.spyOn(globalMessageSystem, 'addMessage')

beforeEach(() => {
  // The faked clock covers `Date.now` too, so `sendWhole` measures the simulated writing time and
  // derives its wait from it.
  vi.useFakeTimers()
  // `sendWhole` gives up its later look when no token is stored.
  localStorage.setItem('token', 'token')
  stored = { name: '김하늘', phone: '010-1', memo: '' }
  writes = 0
  told.mockReset().mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

/**
 * The work runs when the delay ends, so a read sees the record as it is at that moment.
 */
const after = <Result>(ms: number, work: () => Result) =>
  new Promise<Result>((resolve) => setTimeout(() => resolve(work()), ms))

/**
 * Without a given page each save gets a new object, and `sendWhole` treats it as a separate form.
 */
async function save([readAt, writtenAt, edits, page = {}]: Save) {
  const before = await after(readAt, () => ({ ...stored }))
  let ms = writtenAt - readAt
  await sendWhole(page, {
    before,
    after: { ...before, ...edits },
    read: () => after(20, () => ({ ...stored })),
    send: (sheet) => {
      writes++
      // The round trip through JSON drops undefined fields, which is how a removed field
      // disappears from the record.
      const arrival = after(ms, () => (stored = JSON.parse(JSON.stringify(sheet))))
      // Only the first write takes the row's time; repeats take 20 ms.
      ms = 20
      return arrival
    },
  })
}

const mine = {}
// In "across", the write at 15 puts the old phone back. The first save waits 1000 + 4 * 10 ms,
// reads at 1070, finds its phone gone and writes a third time. Four at once need 4 + 3 + 2 + 1
// writes, as each round leaves one save fewer to repeat.
test.each<[string, Save[], Sheet, [writes: number, told: number]]>([
  [
    'one after the other',
    [
      [0, 9, { phone: '2' }],
      [20, 30, { memo: 'a' }],
    ],
    { phone: '2', memo: 'a' },
    [2, 0],
  ],
  [
    'across',
    [
      [0, 10, { phone: '2' }],
      [5, 15, { memo: 'a' }],
    ],
    { phone: '2', memo: 'a' },
    [3, 0],
  ],
  [
    'one within the other',
    [
      [0, 300, { phone: '2' }],
      [5, 15, { memo: 'a' }],
    ],
    { phone: '2', memo: 'a' },
    [3, 0],
  ],
  [
    'one on a slow line',
    [
      [0, 800, { phone: '2' }],
      [5, 900, { memo: 'a' }],
    ],
    { phone: '2', memo: 'a' },
    [3, 0],
  ],
  [
    'by one who changes nothing',
    [
      [0, 10, { phone: '2' }],
      [0, 20, {}],
    ],
    { phone: '2', memo: '' },
    [3, 0],
  ],
  [
    'with something taken away',
    [
      [0, 10, { name: undefined }],
      [0, 20, { memo: 'a' }],
    ],
    { memo: 'a' },
    [3, 0],
  ],
  [
    'with the same changed twice: the last word counts',
    [
      [0, 10, { phone: '2' }],
      [0, 20, { phone: '3' }],
    ],
    { phone: '3' },
    [2, 1],
  ],
  [
    'with the same change',
    [
      [0, 10, { phone: '2' }],
      [0, 20, { phone: '2' }],
    ],
    { phone: '2' },
    [2, 0],
  ],
  [
    'by four at once',
    [
      [0, 10, { phone: '2' }],
      [0, 11, { memo: 'a' }],
      [0, 12, { name: '이하늘' }],
      [0, 13, { email: 'b' }],
    ],
    { phone: '2', memo: 'a', name: '이하늘', email: 'b' },
    [10, 0],
  ],
  [
    'twice by one, and across the first time by another',
    [
      [0, 10, { phone: '2' }, mine],
      [5, 15, { memo: 'a' }],
      [100, 110, { name: '이하늘' }, mine],
    ],
    { phone: '2', memo: 'a', name: '이하늘' },
    [3, 0],
  ],
  [
    'and taken back at once',
    [
      [0, 10, { phone: '2' }, mine],
      [99, 110, { phone: '010-1' }, mine],
    ],
    { phone: '010-1' },
    [2, 0],
  ],
])('a record is stored %s', async (_, saves, expected, counts) => {
  // A minute outlasts all looks, so no page is still being watched when the next row starts.
  await Promise.all([...saves.map(save), vi.advanceTimersByTimeAsync(60_000)])
  expect(stored).toMatchObject(expected)
  expect([writes, told.mock.calls.length]).toEqual(counts)
})
