import { load } from '../load.mjs'

/** The program as its own tests start it, for measurements of its screens. */
export async function startProgram(options) {
  const { Program } = await load('e2e/program.ts')
  const program = await Program.start(options)
  await program.server
  return program
}

export const median = (numbers) => numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)]

/**
 * The kilobytes that 200 times leave behind. Whatever one time leaves, every round leaves again; what the engine learns
 * of the code, it learns once.
 */
export async function grownBy(page, repeat, round = 25) {
  const session = await page.context().newCDPSession(page)
  const heap = async () => {
    await session.send('HeapProfiler.collectGarbage')
    return (await session.send('Runtime.getHeapUsage')).usedSize / 1024
  }
  await repeat(2 * round)
  const sizes = [await heap()]
  for (let count = 0; count < 4; count++) {
    await repeat(round)
    sizes.push(await heap())
  }
  return (200 / round) * Math.min(...sizes.slice(1).map((size, at) => size - sizes[at]))
}
