// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { networkError, refusal } from '@/testing/fake-server'
import { resumableJob } from './resumable-job'

let done: string[]
/**
 * Each step attempt takes one entry from the front, across restarts too. `undefined` or an empty
 * queue lets the step succeed.
 */
let faults: (Error | undefined)[]
/** Like a restart of the program: only the stored job is left. */
const start = () =>
  resumableJob<{ order: number; member?: number }>('test', [
    async ({ order }, isAgain) => {
      const fault = faults.shift()
      if (fault) throw fault
      done.push(`member for ${order}${isAgain ? ', again' : ''}`)
      return { member: 5 }
    },
    async ({ member }, isAgain) => {
      const fault = faults.shift()
      if (fault) throw fault
      done.push(`payment of ${member}${isAgain ? ', again' : ''}`)
    },
  ])
beforeEach(() => {
  localStorage.clear()
  done = []
})

// After a network error the record stays at step 0, so the resumed first step is told it is a
// retry, but the payment after it is not. When the second step is refused, the stored record
// already holds `member: 5` and index 1, so only the payment runs again.
test.each<[string, (Error | undefined)[], string[], number]>([
  ['first step refused', [refusal(409)], [], 0],
  ['outcome of the first step unknown', [networkError()], ['member for 7, again', 'payment of 5'], 1],
  ['second step refused', [undefined, refusal(409)], ['member for 7', 'payment of 5, again'], 1],
])('a resumed job runs only what may be missing: %s', async (_, how, expected, left) => {
  faults = how
  await expect(start().run(7, { order: 7 })).rejects.toThrow()
  expect(start().pendingIds()).toHaveLength(left)
  // A second job for the same order must not replace the first.
  if (left) await expect(start().run(7, { order: 8 })).rejects.toThrow('끝나지 않았습니다')
  const again = start()
  // Both calls use one instance, so the second joins the first run and no step is logged twice.
  await Promise.all([again.resume(7), again.resume(7)])
  expect([done, start().pending(7)]).toEqual([expected, null])
})

test('an expired session discards no job whose first step may have been executed', async () => {
  // The first fault keeps the job because its outcome is unknown. The 401 then arrives during a
  // retry and is already reported, so it proves nothing about the earlier attempt and the record
  // stays.
  faults = [networkError(), Object.assign(refusal(401), { _globallyHandled: true })]
  await expect(start().run(7, { order: 7 })).rejects.toThrow()
  await expect(start().resume(7)).rejects.toThrow()
  expect(start().pendingIds()).toEqual(['7'])
})
