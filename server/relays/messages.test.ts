import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

test('what a company changes in the list of insurer offices changes for that company only', async () => {
  const list = async (as: string): Promise<Row[]> =>
    (await server.ask('GET /getBranch', { query: '' }, as)).body.data
  const faxes = async (as: string) => Object.fromEntries((await list(as)).map(({ name, fax }) => [name, fax]))
  const [before, [first, second]] = [await faxes('admin2'), await list('admin')]
  const change = (on: string, fields: Row = {}) => server.ask(on, fields, 'admin')
  await change(`POST /editBranch/${first.num}`, { fax: '0210000001' })
  await change(`POST /editBranch/${first.num}`, { fax: '0210000002' })
  await change(`DELETE /deleteBranch/${second.num}`)
  await change('POST /registerBranch', { area: '서울', name: '새 지사', fax: '0210000003' })
  const { [second.name]: _, ...others } = before
  expect(await faxes('admin')).toEqual({ ...others, [first.name]: '0210000002', '새 지사': '0210000003' })
  expect(await faxes('admin2')).toEqual(before)
})
