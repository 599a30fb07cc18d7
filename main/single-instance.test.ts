import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { address, isOnlyInstance } from './single-instance'

const folder = mkdtempSync(join(tmpdir(), 'instance-'))
vi.stubEnv('CORVANTA_USER_DATA', folder)
vi.stubEnv('XDG_RUNTIME_DIR', folder)
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('the first start hears the arguments of the second, and nothing else', async () => {
  const heard: string[][] = []
  expect(await isOnlyInstance([], (args) => heard.push(args))).toBe(true)
  for (const text of ['{"a":1}\n', '[1]\n', 'corvanta://x\n', '["' + 'x'.repeat(100_000)]) {
    const socket = connect(address()).on('error', () => {})
    socket.write(text)
    socket.resume()
    await new Promise((resolve) => socket.on('close', resolve))
  }
  const link = 'corvanta://oauth/kakao?code=c1'
  expect(await isOnlyInstance([link], () => {})).toBe(false)
  expect(await isOnlyInstance(['x'.repeat(100_000)], () => {})).toBe(false)
  expect(heard).toEqual([[link], []])
  // Another user of the computer cannot say anything.
  if (process.platform !== 'win32') expect(statSync(address()).mode & 0o077).toBe(0)
})
