// @vitest-environment happy-dom
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { PathName } from '@bridge/server'
import { $globalState, ask } from '@/core'
import { oneOfEverything } from '../../../../server/testing/one-of-everything'
import { startForTest, type TestServer } from '../../../../server/testing/server'
import { retryPolicyOf } from './'

/** All paths whose result is found after a lost response. The server executes the request but loses the response. */
const samples = readFileSync(join(import.meta.dirname, '../../../../server/testing/paths.tsv'), 'utf8')
  .trim()
  .split('\n')
  .map((line) => line.split('\t'))
  .flatMap(([on, , sample, account]) => {
    const policy = retryPolicyOf(on as PathName)
    // Policies that are plain words, such as 'read', have no lookup to test, so their lines are
    // dropped.
    const isFound = typeof policy === 'function' || (typeof policy === 'object' && 'isApplied' in policy)
    return isFound ? [{ on: on as PathName, sample: sample || '{}', account }] : []
  })

let server: TestServer
beforeAll(async () => {
  server = await startForTest()
  window.corvantaSettings = { serverOrigin: server.url } as typeof window.corvantaSettings
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterAll(() => server.close())
beforeEach(() => {
  $globalState.company_key = server.as().company
  // An entry left by an earlier case would fail the null expected at the end.
  localStorage.removeItem('unansweredWrites')
})

/**
 * Quoted placeholders go first, so that a value keeps its type: with id 7, `"$id"` becomes 7,
 * while `"no. $id"` becomes "no. 7". In the reverse order both would be strings.
 */
const filled = (sample: string, one: (name: string) => unknown) =>
  JSON.parse(
    sample
      .replace(/"\$(\w+)"/g, (_, name) => JSON.stringify(one(name)))
      .replace(/\$(\w+)/g, (_, name) => String(one(name))),
    (name, value) => {
      const file = new File(['png'], `${one('mark')}.png`, { type: 'image/png' })
      return value !== '@png' ? value : name === 'files' ? [file] : file
    },
  )

const unpriced = { name3: '값 없는 품목', name0: '보조기기', price: '', bcode: '' }
const all = [
  ...samples,
  { on: 'POST /registerProducts' as PathName, sample: JSON.stringify(unpriced), account: '' },
]

test.each(all)('$on is found after a lost response, and sent once', async ({ on, sample, account }) => {
  localStorage.setItem('token', await server.token(account || 'admin'))
  const input = filled(sample, oneOfEverything(server.as()))
  const [method, address] = on.split(' ')
  // A parameter matches one path segment: '/a/:id' accepts '/api/a/5?x=1' but not '/api/a/5/b'.
  const path = new RegExp(`/api${address.replace(/:\w+/g, '[^/]+')}(\\?.*)?$`)
  // The spy still calls the real `fetch`; it only records.
  const fetched = vi.spyOn(globalThis, 'fetch')
  server.next(on, { lost: true })
  await ask(on, input, { silent: true })
  // Lookups go through `fetch` too, so only calls with the method and path of the write count.
  const sent = fetched.mock.calls.filter(([url, init]) => init?.method === method && path.test(String(url)))
  fetched.mockRestore()
  // One call means that the write was not repeated after its response was lost; null means that
  // nothing is still noted as unanswered.
  expect([sent.length, localStorage.getItem('unansweredWrites')]).toEqual([1, null])
})
