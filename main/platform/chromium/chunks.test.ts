/*
 * Sends three texts through one shared collector at once and checks that each comes back whole, in
 * the order in which their last chunks arrive.
 */
import { expect, test } from 'vitest'
import { createChunkCollector, sendInChunks } from './chunks'

test('texts sent at the same time arrive complete, in short chunks without split characters', async () => {
  const collect = createChunkCollector()
  const arrived: string[] = []
  const pass = (chunk: string) => {
    expect(chunk.length).toBeLessThan(300_000)
    expect(chunk).not.toMatch(/[\uD800-\uDBFF]$/)
    const whole = collect(chunk)
    if (whole !== undefined) arrived.push(whole)
  }
  // These 6,000,000 UTF-16 units make 23 chunks. The sender pauses after the 16th, so both short
  // texts finish first.
  const long = '한😀'.repeat(2_000_000)
  await Promise.all([sendInChunks(long, pass), sendInChunks('short', pass), sendInChunks('', pass)])
  expect(arrived[0]).toBe('short')
  expect(arrived[1]).toBe('')
  expect(arrived[2] === long).toBe(true)
})
