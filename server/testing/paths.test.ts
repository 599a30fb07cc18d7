import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { readReply, serverPaths, type PathName, type ServerPath } from '../../bridge/server'
import { writeWorkbook, type Row } from '../engine'
import { placeholderPicture } from '../sites/placeholder-picture'
import { tables } from '../tables'
import { startForTest, type TestServer } from './server'

/**
 * Every path that pages, host and scripts call; the names that they read in its reply; where record number 1 is not
 * enough, what to send ("@png" and "@xlsx" stand for files); and who asks when it is not the administrator.
 */
const paths = readFileSync(join(import.meta.dirname, 'paths.tsv'), 'utf8')
  .trim()
  .split('\n')
  .map((line) => line.split('\t'))

let server: TestServer
const files: Record<string, [Uint8Array, string]> = { '@png': [placeholderPicture, 'picture.png'] }

beforeAll(async () => {
  server = await startForTest()
  const headers = ['고객명', '거래처명', '가상계좌']
  const workbook = await writeWorkbook({
    name: '목록',
    headers,
    rows: [['엑셀 고객', '엑셀 거래처', '123456']],
  })
  files['@xlsx'] = [workbook, 'list.xlsx']
})
afterAll(() => server.close())

// Whatever a path before this one removed is there again: record 1 of every table.
beforeEach(() => {
  const { records, allRecords } = server.as()
  for (const name of ['orders', ...Object.keys(tables)]) {
    if (!allRecords.get(name, 1)) records.add(name, { [records.key(name)]: 1, order_id: 1, name: '홍길동' })
  }
})

function fieldsOf(input: Row): Row | FormData {
  if (!Object.values(input).some((value) => value in files)) return input
  const form = new FormData()
  for (const [name, value] of Object.entries(input)) {
    const [bytes, fileName] = files[value] ?? []
    if (bytes) form.append(name, new Blob([bytes as BlobPart]), fileName)
    else form.append(name, String(value))
  }
  return form
}

/** Refused here whatever is sent. */
const needsKakao = ['GET /kakaoAuthUrl', 'POST /kakaoLoginCheck']

test.each(paths)('%s', async (on, keys = '', sample = '{}', account = 'admin') => {
  const input: Row = { id: 1, num: 1, orderId: 1, ...JSON.parse(sample) }
  const asked = on.replace(/:(\w+)/g, (_, name) => input[name] ?? 1)
  const { status, body } = await server.ask(asked, fieldsOf(input), account)
  if (status >= 400) {
    // An ordinary refusal says why; a path that nobody serves or a fault of the server is neither.
    expect([400, 403, 404, 409]).toContain(status)
    expect(body).toMatchObject({ success: false, message: expect.not.stringContaining('알 수 없는 경로') })
  } else {
    for (const name of keys ? keys.split(',') : []) expect(body, name).toHaveProperty(name)
  }
  const path: ServerPath<unknown, unknown> | undefined = serverPaths[on as PathName]
  if (path && !needsKakao.includes(on)) {
    const { outcome } = readReply(path, status, body)
    // A refusal shows nothing of a reply: where something is promised, the line must ask for what can be done.
    const promises = /list|record|some/.test(JSON.stringify(path.reply) ?? '')
    expect(outcome === 'refused' && !promises ? 'done' : outcome, body.message).toBe('done')
  }
})

test('every path that the page declares is tried here', () => {
  const tried = paths.map(([on]) => on)
  const declared: [string, ServerPath<unknown, unknown>][] = Object.entries(serverPaths)
  const missing = declared.filter(([on, { manner }]) => !manner.site && !tried.includes(on))
  expect(missing.map(([on]) => on)).toEqual([])
})
