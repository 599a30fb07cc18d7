/*
 * Checks `coalesce` with runs that the test ends by hand: `end` belongs to the run that started
 * last.
 */
import { expect, test } from 'vitest'
import { coalesce } from './latest'

test('overlapping calls share two runs; no call gets a run that started before it', async () => {
  let runs = 0
  let end = () => {}
  const load = coalesce(async () => {
    const mine = ++runs
    await new Promise<void>((resolve) => (end = resolve))
    if (mine === 1) throw new Error('away')
    return mine
  })
  const first = load()
  const others = Promise.all([load(), load()])
  end()
  await expect(first).rejects.toThrow('away')
  // By now the shared run must have replaced `end`. Otherwise the next call would end the first
  // run again and `others` would hang.
  await Promise.resolve()
  end()
  expect(await others).toEqual([2, 2])
  const last = load()
  end()
  expect(await last).toBe(3)
})
