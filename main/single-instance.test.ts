/*
 * Plays both sides of the handover in one process, over real sockets: each call of
 * `isOnlyInstance` stands for a program start. The tests depend on their order. The first closes
 * its own server and so frees the socket, and the second then becomes the first instance and keeps
 * listening.
 */
import { createHmac } from 'node:crypto'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { isOnlyInstance, socketPath } from './single-instance'

const folder = mkdtempSync(join(tmpdir(), 'instance-'))
vi.stubEnv('CORVANTA_USER_DATA', folder)
vi.stubEnv('XDG_RUNTIME_DIR', folder)
afterAll(() => rmSync(folder, { recursive: true, force: true }))
const link = 'corvanta://oauth/kakao?code=c1'

test('a program that took over the socket receives no arguments', async () => {
  let received = ''
  const impostor = createServer((socket) => {
    socket.on('error', () => {})
    socket.on('data', (data) => {
      received += data
      // Valid if an empty key were accepted.
      const proof = createHmac('sha256', '')
        .update(`first ${String(data).trim()}`)
        .digest('hex')
      // The form is right, 64 and 32 hex digits, so only the key can decide. No key file exists
      // yet, and `readKey` returns an empty buffer.
      socket.write(`${proof} ${'0'.repeat(32)}\n`)
    })
  })
  await new Promise<void>((resolve) => impostor.listen(socketPath(), resolve))
  expect(await isOnlyInstance([link], () => {})).toBe(false)
  // Only the challenge was sent: 16 random bytes as 32 hex digits.
  expect(received).toMatch(/^[0-9a-f]{32}\n$/)
  await new Promise((resolve) => impostor.close(resolve))
})

test('the first start receives the arguments of the second, and nothing else', async () => {
  const received: string[][] = []
  expect(await isOnlyInstance([], (args) => received.push(args))).toBe(true)
  // In turn: a second line without a proof, a proof of the right length but the wrong value, and a
  // line that exceeds the limit without ever ending.
  for (const text of ['{"a":1}\n["x"]\n', `x\n${'0'.repeat(64)} ["x"]\n`, '["' + 'x'.repeat(100_000)]) {
    const socket = connect(socketPath()).on('error', () => {})
    socket.write(text)
    // Unread data would hold back the end of the stream, and `close` would not come.
    socket.resume()
    await new Promise((resolve) => socket.on('close', resolve))
  }
  expect(await isOnlyInstance([link, '한글'], () => {})).toBe(false)
  // Too long to send, so `[]` goes out instead; hence the empty list below.
  expect(await isOnlyInstance(['x'.repeat(100_000)], () => {})).toBe(false)
  expect(received).toEqual([[link, '한글'], []])
  // Other users of the computer can't connect.
  if (process.platform !== 'win32') expect(statSync(socketPath()).mode & 0o077).toBe(0)
})

test.skipIf(process.platform === 'win32')('the socket is in a folder that only the user can write to', () => {
  const shared = join(folder, 'shared')
  mkdirSync(shared)
  // The umask can reduce the mode given to `mkdir`, but not this one.
  chmodSync(shared, 0o777)
  vi.stubEnv('XDG_RUNTIME_DIR', shared)
  vi.stubEnv('TMPDIR', shared)
  expect(statSync(dirname(socketPath())).mode & 0o022).toBe(0)
})
