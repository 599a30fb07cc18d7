import { afterAll } from 'vitest'
import { findIn } from '../app/testing/find'
import { Program, type ProgramOptions } from './program'

interface StartOptions extends ProgramOptions {
  /** The page that is shown first. */
  at?: string
  /** Who signs in. */
  as?: string
  /** What the server holds beside its first records when the user signs in. */
  prepare?: (program: Program) => unknown
}

/**
 * The program with somebody signed in, for the tests of a file:
 *
 *     const { program, page, button } = await startProgram({ records: 'year', at: '/claim' })
 */
export async function startProgram({ at, as, prepare, ...options }: StartOptions = {}) {
  const program = await Program.start(options)
  afterAll(() => program.close())
  try {
    await prepare?.(program)
    await program.signIn(as)
    if (at) await program.open(at)
  } catch (error) {
    // Nobody runs what is to come after the tests where there are none.
    await program.close()
    throw error
  }
  return { program, page: program.page, ...findIn(program.page) }
}
