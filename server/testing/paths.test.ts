import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { tables } from '../tables'
import { startForTest, type TestServer } from './server'

/** Every path that pages, host and scripts call, with the names that they read in its reply. */
const paths = readFileSync(join(import.meta.dirname, 'paths.tsv'), 'utf8')
  .trim()
  .split('\n')
  .map((line) => line.split('\t'))

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

// Whatever a path before this one removed is there again: record 1 of every table.
beforeEach(() => {
  const { records, allRecords } = server.as(1)
  for (const name of Object.keys(tables)) {
    const key = records.key(name)
    if (!allRecords.get(name, 1)) records.add(name, { [key]: 1, order_id: 1, name: '홍길동' })
  }
})

const refused: string[] = []
afterAll(() => console.log(refused.join('\n')))
test.each(paths)('%s', async (on, keys) => {
  const path = on.replace(/:companykey/g, '1').replace(/:\w+/g, '1')
  const { status, body } = await server.ask(path, { id: 1, num: 1, orderId: 1 }, 'admin')
  if (status >= 400) refused.push(`${on} ${status} ${body.message}`)
  expect(status).toBeLessThan(500)
  expect(body.message ?? '').not.toContain('알 수 없는 경로')
  for (const name of status < 400 && keys ? keys.split(',') : []) {
    expect(body, name).toHaveProperty(name)
  }
})
