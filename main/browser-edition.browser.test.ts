import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from '../e2e/program'
import { hostFile } from './paths'
// @ts-expect-error plain JavaScript
import { build } from '../scripts/build.mjs'

const folder = mkdtempSync(join(tmpdir(), 'corvanta-web-'))
const occupied = createServer()
const children: ChildProcess[] = []

beforeAll(async () => {
  await build(['page', 'host', 'server'])
  // The default port may be in use.
  occupied.on('error', () => {}).listen(8080, '127.0.0.1')
})
afterAll(async () => {
  occupied.close()
  for (const child of children.filter(({ exitCode }) => exitCode === null)) {
    child.kill()
    await once(child, 'exit')
  }
  rmSync(folder, { recursive: true, force: true })
})

function start() {
  const { PORT: _, ...env } = process.env
  const own = { NODE_ENV: 'production', CORVANTA_USER_DATA: folder, CORVANTA_RECORDS: 'few' }
  const child = spawn(process.execPath, [hostFile('browser-edition.js')], { env: { ...env, ...own } })
  children.push(child)
  const started = { child, output: '' }
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (data) => (started.output += data))
  return started
}

test('finds a free port, allows one instance per data folder, and does not become a demo if the server setting is invalid', async () => {
  const first = start()
  const address = await eventually(() => /http:\S+/.exec(first.output)?.[0], 'the address', 180_000)
  const settings = await (await fetch(`${address}/settings.js`)).text()
  const origin = /"serverOrigin":"([^"]+)"/.exec(settings)![1]
  expect((await fetch(`${origin}/api/auth`)).status).toBe(401)

  const second = start()
  expect(await once(second.child, 'exit')).toEqual([1, null])
  expect(second.output).toContain('runs already')
  expect(first.output.trim()).toBe(address)

  first.child.kill()
  await once(first.child, 'exit')
  writeFileSync(join(folder, 'settings.json'), '{ "server": "http://firm.example" }')
  const third = start()
  expect(await once(third.child, 'exit')).toEqual([1, null])
  expect(third.output).toContain('1번째 줄: "server"')
})
