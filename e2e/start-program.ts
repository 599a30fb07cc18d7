import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { findIn } from '../app/testing/find'
import { Program, type ProgramOptions } from './program'

interface StartOptions extends ProgramOptions {
  /** Route of the first page. */
  at?: string
  /** Id of the account that signs in. */
  as?: string
  /** Adds records before the sign-in. */
  prepare?: (program: Program) => unknown
}

/**
 * Starts the program and signs in, for all tests of a file:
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
    // If this function throws, `afterAll` does not run.
    await program.close()
    throw error
  }
  return { program, page: program.page, ...findIn(program.page) }
}

/** Tasks at the insurer's portal, of a program started with this environment, don't end before `release`. */
export function holdCrawlers() {
  const folder = mkdtempSync(join(tmpdir(), 'corvanta-hold-'))
  const release = () => rmSync(folder, { recursive: true, force: true })
  afterAll(release)
  return { env: { CORVANTA_CRAWLERS_PAUSE: '0', CORVANTA_CRAWLERS_HOLD: folder }, release }
}
