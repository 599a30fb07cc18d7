/*
 * Checks that the data folder stays usable after a sudden kill and after a normal restart. The
 * first test lets a child process write orders without end, kills it and opens the same folder in
 * this process. The second test goes on with that folder, so the order of the tests matters, and
 * each server is closed before the next one opens the data.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'esbuild'
import { afterAll, expect, test } from 'vitest'
import { startServer } from '..'

const root = join(import.meta.dirname, '../..')
const folder = mkdtempSync(join(tmpdir(), 'server-'))
// Inside the project, so that Node finds the packages.
const program = join(root, `node_modules/.cache/server-${process.pid}.mjs`)
let child: ChildProcess | undefined
// Also stops the child if the test failed before its own kill, since its loop has no end.
afterAll(() => {
  child?.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true })
  rmSync(program, { force: true })
})

test('a process that is killed while writing leaves only complete records, and numbers continue', async () => {
  // The child is a plain Node process, so the TypeScript source is bundled into one module first.
  await build({
    stdin: {
      contents: `
        import { startServer } from './server'
        const server = await startServer({ dataDir: process.argv[2], quiet: true, records: 'few' })
        const { records } = server.as(43)
        for (let order = 1; ; order++) {
          records.transaction(() => {
            const { num } = records.add('orders', { name: 'killed' })
            for (let line = 0; line < 20; line++) records.add('order_lines', { order_id: num })
          })
          if (order === 5) console.log(server.url)
        }`,
      resolveDir: root,
      loader: 'ts',
    },
    outfile: program,
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
  })
  const writer = (child = spawn(process.execPath, [program, folder], {
    stdio: ['ignore', 'pipe', 'inherit'],
  }))
  // Listens before the kill, so the exit cannot be missed.
  const ended = once(writer, 'exit')
  // The child prints its address only after the fifth transaction, so five orders are complete by
  // now. It goes on writing, and the kill can hit any point of a later one.
  await once(writer.stdout!, 'data')
  writer.kill('SIGKILL')
  // The folder may be opened again only when the writer is gone.
  await ended

  const server = await startServer({ dataDir: folder, quiet: true })
  const { records } = server.as(43)
  const orders = records.list('orders', { name: 'killed' })
  expect(orders.length).toBeGreaterThanOrEqual(5)
  // Each transaction adds one order and 20 lines, so 7 orders need exactly 140 lines. An order
  // saved in part would break this.
  expect(records.count('order_lines')).toBe(orders.length * 20)
  // The interrupted transaction leaves no gap: after 7 orders the next number is 8.
  expect(records.add('orders', { name: 'next' }).num).toBe(orders.length + 1)
  // Starting on an existing folder does not add the demo account again.
  expect(records.count('staff', { userId: 'admin' })).toBe(1)
  await server.close()
}, 60_000)

test('records, files and sessions survive a restart', async () => {
  const first = await startServer({ dataDir: folder, quiet: true })
  const login = await fetch(`${first.url}/api/login`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ id: 'admin', password: 'corvanta' }),
  })
  const { token } = await login.json()
  first.as(43).files.store({ name: '한글 이름.txt', bytes: Buffer.from('내용') }, { kind: 'test', owner: 1 })
  await first.close()

  const second = await startServer({ dataDir: folder, quiet: true })
  // The token comes from the first server, so the second can know it only from the folder.
  const auth = await fetch(`${second.url}/api/auth`, { headers: { Authorization: `Bearer ${token}` } })
  expect(await auth.json()).toMatchObject({ isLoggedIn: true })
  const [file] = second.as(43).files.list('test', 1)
  // The address from the file list works without a session header.
  const reply = await fetch(file.url)
  expect(reply.headers.get('content-type')).toBe('text/plain; charset=utf-8')
  expect(await reply.text()).toBe('내용')
  await second.close()
}, 60_000)
