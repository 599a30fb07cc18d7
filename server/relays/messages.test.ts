/*
 * Runs two scenarios against one server that starts once for both: edits to the list of insurer
 * offices, and a fax that ends up in the journal. Each scenario acts as `admin` and then looks as
 * `admin2`, so it also checks that the other company's view stays as it was.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

test('changes to insurer offices apply only to the company that made them', async () => {
  const list = async (as: string): Promise<Row[]> =>
    (await server.ask('GET /getBranch', { query: '' }, as)).body.data
  const faxes = async (as: string) => Object.fromEntries((await list(as)).map(({ name, fax }) => [name, fax]))
  // Stored through `allRecords` and without a company, so both accounts see this office in their
  // lists.
  server.as().allRecords.add('insurer_branches', { area: '대전', name: '새롬지사', fax: '0420000000' })
  const [before, [first, second]] = [await faxes('admin2'), await list('admin')]
  const change = (on: string, fields: Row = {}) => server.ask(on, fields, 'admin')
  await change(`POST /editBranch/${first.num}`, { fax: '0210000001' })
  await change(`POST /editBranch/${first.num}`, { fax: '0210000002' })
  // Two edits in a row must leave the office under its first number, because clients keep using
  // the number they already hold.
  expect((await list('admin')).find(({ name }) => name === first.name)?.num).toBe(first.num)
  await change(`DELETE /deleteBranch/${second.num}`)
  await change('POST /registerBranch', { area: '서울', name: '새 지사', fax: '0210000003' })
  const { [second.name]: _, ...others } = before
  expect(await faxes('admin')).toEqual({ ...others, [first.name]: '0210000002', '새 지사': '0210000003' })
  expect(await faxes('admin2')).toEqual(before)
})

test('the journal lists outgoing messages with their files', async () => {
  const form = new FormData()
  const rcvs = [{ rcv: '031-000-9002', rcvnm: '한빛지사' }]
  form.append('form', JSON.stringify({ title: '서류 송부', rcvs }))
  // A receiver and a title are not enough for a fax: without a file it gets 400. The same form is
  // sent again once the file is appended.
  expect((await server.ask('POST /popbill/fax/sendFax', form, 'admin')).status).toBe(400)
  form.append('file', new Blob(['%PDF-1.4']), '위임장.pdf')
  const { receiptNum } = (await server.ask('POST /popbill/fax/sendFax', form, 'admin')).body
  const journal = async (as: string) => (await server.ask('GET /journal', { kind: 'fax' }, as)).body.data
  // The receiver is stored as digits only, so `031-000-9002` becomes `0310009002`. The title
  // serves as text because the form has no content field.
  expect(await journal('admin')).toMatchObject([
    { receipt_num: receiptNum, receiver: '0310009002', text: '서류 송부', files: [{ name: '위임장.pdf' }] },
  ])
  expect(await journal('admin2')).toEqual([])
})
