import { load } from '../load.mjs'

/** The program as its own tests start it, for measurements of its screens. */
export async function startProgram(options) {
  const { Program, eventually } = await load('e2e/program.ts')
  const program = await Program.start(options)
  // The stand-in server answers once it has written its records, which takes a while for many.
  const address = `${await program.server}/api/auth`
  await eventually(() => fetch(address).catch(() => null), 'the records', 180_000)
  return program
}

export const median = (numbers) => numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)]
