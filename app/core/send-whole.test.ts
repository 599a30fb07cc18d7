// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sendWhole } from './send-whole'

type Sheet = Record<string, string | undefined>
let stored: Sheet
let writes: number

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.setItem('token', 'token')
  stored = { name: '김하늘', phone: '1', memo: '' }
  writes = 0
})
afterEach(() => vi.useRealTimers())

const after = <Result>(ms: number, work: () => Result) =>
  new Promise<Result>((resolve) => setTimeout(() => resolve(work()), ms))

/** A computer that reads at one moment and has written at another one. */
async function save(computer: number, [readAt, writtenAt, edits]: Save) {
  const before = await after(readAt, () => ({ ...stored }))
  await sendWhole(computer, {
    before,
    after: { ...before, ...edits },
    read: () => after(20, () => ({ ...stored })),
    send: (sheet) =>
      after(writes++ < saves ? writtenAt - readAt : 20, () => {
        stored = JSON.parse(JSON.stringify(sheet))
      }),
  })
}
type Save = [readAt: number, writtenAt: number, edits: Sheet, computer?: number]
let saves: number

test.each<[string, Save[], Sheet, number]>([
  ['one after the other', [[0, 10, { phone: '2' }], [20, 30, { memo: 'a' }]], { phone: '2', memo: 'a' }, 2],
  ['across', [[0, 10, { phone: '2' }], [5, 15, { memo: 'a' }]], { phone: '2', memo: 'a' }, 3],
  ['the one within the other', [[0, 300, { phone: '2' }], [5, 15, { memo: 'a' }]], { phone: '2', memo: 'a' }, 3],
  ['one of them changes nothing', [[0, 10, { phone: '2' }], [0, 20, {}]], { phone: '2', memo: '' }, 3],
  ['one takes something away', [[0, 10, { name: undefined }], [0, 20, { memo: 'a' }]], { phone: '1', memo: 'a' }, 3],
  ['both change the same: the last word counts', [[0, 10, { phone: '2' }], [0, 20, { phone: '3' }]], { phone: '3' }, 2],
  [
    'three at once',
    [[0, 10, { phone: '2' }], [0, 11, { memo: 'a' }], [0, 12, { name: '이하늘' }]],
    { phone: '2', memo: 'a', name: '이하늘' },
    6,
  ],
  [
    'somebody saves twice, and another one across the first time',
    [[0, 10, { phone: '2' }], [5, 15, { memo: 'a' }], [100, 110, { name: '이하늘' }, 0]],
    { phone: '2', memo: 'a', name: '이하늘' },
    3,
  ],
  ['somebody takes a change back', [[0, 10, { phone: '2' }], [100, 110, { phone: '1' }, 0]], { phone: '1' }, 2],
])('saved %s', async (_, all, expected, most) => {
  saves = all.length
  await Promise.all([
    ...all.map((one, at) => save(one[3] ?? at, one)),
    vi.advanceTimersByTimeAsync(60_000),
  ])
  expect(stored).toMatchObject(expected)
  expect('name' in stored).toBe(!all.some(([, , edits]) => 'name' in edits && !edits.name))
  expect(writes).toBeLessThanOrEqual(most)
})
