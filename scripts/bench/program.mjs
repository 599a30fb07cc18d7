import { load } from '../load.mjs'

/** The program as its own tests start it, for measurements of its screens. */
export async function startProgram(options) {
  const { Program } = await load('e2e/program.ts')
  return Program.start(options)
}

export const median = (numbers) => numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)]
