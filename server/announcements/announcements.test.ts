/*
 * Tests the announcement routes through real requests to one test server, which both tests share.
 * Records therefore stay from one test to the next; the second test posts type `notice`, which
 * keeps it out of the `info` lists that the first one compares.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

/**
 * Builds the multipart body that the routes take uploads from. The Korean file name also covers
 * names outside ASCII.
 */
function form(fields: Row, file?: string): FormData {
  const body = new FormData()
  for (const [name, value] of Object.entries(fields)) body.append(name, value)
  if (file) body.append('file', new Blob([file]), '안내문.pdf')
  return body
}

const titles = async (fields: Row) =>
  (await server.ask('GET /announcements', fields)).body.data.announcements.map((row: Row) => row.title)

// The third title is not posted here, so it has to be among the records the server starts with.
// With a limit of 1 the order changes, and the newer unpinned announcement wins over the pinned
// one.
test('pinned announcements come first, but the login screen gets the latest', async () => {
  const info = { type: 'info', content: '내용' }
  await server.ask('POST /announcements', form({ ...info, title: '고정', pinned: 'true' }), 'operator')
  await server.ask('POST /announcements', form({ ...info, title: '최신', pinned: 'false' }), 'operator')
  expect(await titles({ page: 1, limit: 10, type: 'info', search: '' })).toEqual([
    '고정',
    '최신',
    '시연용 서버입니다',
  ])
  expect(await titles({ page: 1, limit: 1, type: 'info' })).toEqual(['최신'])
})

test('an attachment is downloaded, kept by a change and removed on request', async () => {
  const fields = { title: '첨부', content: '내용', type: 'notice', pinned: 'false' }
  const { id } = (await server.ask('POST /announcements', form(fields, '%PDF'), 'operator')).body.data
  const download = () => server.ask(`GET /announcements/${id}/download`, {}, 'staff')
  // This change sends neither a file nor `remove_file`, so the attachment must survive it.
  await server.ask(`PUT /announcements/${id}`, form(fields), 'operator')
  expect((await download()).body.toString()).toBe('%PDF')
  await server.ask(`PUT /announcements/${id}`, form({ ...fields, remove_file: 'true' }), 'operator')
  expect((await download()).status).toBe(404)
})
