/*
 * Starts the program once and checks that a bridge call made in its page returns a string.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { Program } from '../e2e/program'

describe('the bridge', () => {
  let program: Program
  beforeAll(async () => void (program = await Program.start()))
  afterAll(() => program?.close())

  test('answers the page', async () => {
    expect(await program.page.evaluate(() => window.DesktopBridge!.getBranchId())).toBeTypeOf('string')
  })
})
