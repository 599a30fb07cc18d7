/*
 * Runs `createOnce` with scripted outcomes. In each row, `answers` feeds `create`, `finds` feeds
 * `find`, and `calls` holds their expected call counts.
 */
import { expect, test, vi } from 'vitest'
import { refusal } from '@/testing/fake-server'
import { createOnce } from './create-once'

const LOST = refusal(504)
const NO = refusal(409)

// In the third row, the 504 triggers a first `find`, which returns undefined; the second try finds
// 1 without calling `create`, hence [1, 2].
test.each([
  ['answered', [1], [], 1, [1, 0]],
  ['stored though the answer was lost', [LOST], [1], 1, [1, 1]],
  ['stored a little later: found before the next attempt', [LOST], [undefined, 1], 1, [1, 2]],
  ['never stored: sent again', [LOST, 1], [undefined, undefined], 1, [2, 2]],
  ['refused: looked for nowhere', [NO, 1], [], 1, [2, 0]],
])('%s', async (_, answers, finds, made, calls) => {
  const create = vi.fn(async () => {
    const answer = answers.shift()
    if (answer instanceof Error) throw answer
    return answer
  })
  const find = vi.fn(async () => finds.shift())
  const store = createOnce(create, find)
  const first = await store('x').catch(() => null)
  // Tries again only if the first attempt failed.
  expect(first ?? (await store('x'))).toBe(made)
  expect([create.mock.calls.length, find.mock.calls.length]).toEqual(calls)
})
