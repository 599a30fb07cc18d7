/*
 * Sends every request listed in `paths.tsv` to one test server and judges the replies from several
 * sides: success with valid fields, no server error with broken ones, and no effect on records of
 * another company. A sample row becomes input through `fillSample`, which puts in numbers of new
 * records, and `ask` then spreads that input over address and body. The tests share the server, so
 * records left by one test are still there for the next. The last test compares the list with
 * `serverPaths`, so a declared path without a row fails.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readReply, serverPaths, type PathName, type ServerPath } from '../../bridge/server'
import { HANBIT } from '../demo/firms'
import { writeWorkbook, type Row } from '../engine'
import { placeholderPicture } from '../sites/placeholder-picture'
import { tables } from '../tables'
import { oneOfEverything } from './one-of-everything'
import { startForTest, type TestServer } from './server'

/**
 * All paths that the app, the host and scripts call, with the names that the response must contain, the request, and
 * the account if it is not `admin`. "$sale" is a record of `oneOfEverything`, "@png" a file.
 */
const paths = readFileSync(join(import.meta.dirname, 'paths.tsv'), 'utf8')
  .trim()
  .split('\n')
  .map((line) => line.split('\t'))
  .map(([on, keys = '', sample, account = 'admin']) => ({ on, keys, sample: sample || '{}', account }))

let server: TestServer
/**
 * Sample values that stand for an upload, with the bytes and the file name to send. Both pictures
 * have the same bytes and differ only in their names.
 */
const files: Record<string, [Uint8Array, string]> = {
  '@png': [placeholderPicture, 'picture.png'],
  '@jpg': [placeholderPicture, 'picture.jpg'],
}

beforeAll(async () => {
  server = await startForTest()
  // The row below gives its values in this order, so a new header needs a value at the same
  // position.
  const headers = [
    '고객명',
    '거래처명',
    '가상계좌',
    '주문일자',
    '품목명',
    '관리번호',
    '제품명',
    '구분',
    '등록일',
  ]
  const workbook = writeWorkbook({
    name: '목록',
    headers,
    rows: [
      [
        '엑셀 고객',
        '엑셀 거래처',
        '123456',
        '2026-01-05',
        '엑셀 품목',
        'X-1',
        '발생기',
        '대여',
        '2026-01-05',
      ],
    ],
  })
  files['@xlsx'] = [workbook, 'list.xlsx']
})
afterAll(() => server.close())

/** Replaces "$sale" by the number of a new record. */
const fillSample = (sample: string, one: (name: string) => unknown): Row =>
  JSON.parse(
    sample
      .replace(/"\$(\w+)"/g, (_, name) => JSON.stringify(one(name)))
      .replace(/\$(\w+)/g, (_, name) => String(one(name))),
  )

/**
 * Sends one request. Fields named in the path go into the address, the others into the query or
 * body: "PUT /order/:id" with `{ id: 7, name: 'x' }` asks for "PUT /order/7" with `{ name: 'x' }`.
 * `:companykey` is filled with HANBIT whatever the input says.
 */
function ask(on: string, input: Row, account: string) {
  const isNamed = (name: string) => on.includes(`:${name}`)
  const path = on.replace(/:(\w+)/g, (_, name) =>
    encodeURIComponent(name === 'companykey' ? HANBIT : input[name]),
  )
  const fields = Object.entries(input).filter(([name]) => !isNamed(name))
  // A single "@" value among the fields turns the whole request into a form.
  if (!fields.some(([, value]) => value in files))
    return server.ask(path, Object.fromEntries(fields), account)
  const form = new FormData()
  for (const [name, value] of fields) {
    const [bytes, fileName] = files[value] ?? []
    if (bytes) form.append(name, new Blob([bytes as BlobPart]), fileName)
    else form.append(name, String(value))
  }
  return server.ask(path, form, account)
}

/** This server refuses all Kakao logins. */
const needsKakao = (on: string) => on.toLowerCase().includes('kakao') && !on.includes('popbill')

test.each(paths)('$on', async ({ on, keys, sample, account }) => {
  // A logout would end the session that the other requests use.
  const login = { id: account, password: 'corvanta' }
  // `server.ask` takes a token in place of an account id, so this request ends only the session
  // made for it.
  const user = on === 'POST /logout' ? (await server.ask('POST /login', login)).body.token : account
  const { status, body } = await ask(on, fillSample(sample, oneOfEverything(server.as())), user)
  if (needsKakao(on)) return expect(body).toMatchObject({ success: false, message: expect.any(String) })
  // Only an explicit `false` fails, so a reply without `success` passes. The message is in the
  // list so that a failure prints it.
  expect([status < 300, body.success, body.message]).not.toContain(false)
  // Splitting an empty string would give one empty name, hence the check of `keys` first.
  for (const name of keys ? keys.split(',') : []) expect(body, name).toHaveProperty(name)
  const reply = Buffer.isBuffer(body) ? new Blob([body as BlobPart]) : body
  const declared: ServerPath<unknown, unknown> | undefined = serverPaths[on as PathName]
  if (declared) expect(readReply(declared, status, reply)).toMatchObject({ outcome: 'done' })
})

/**
 * An array stays an array but holds `null`, which gets past a check of the outer type alone.
 * Anything else becomes an object.
 */
const invalidValue = (value: unknown) => (Array.isArray(value) ? [null] : { a: 1 })

test('missing and invalid fields never cause a server error', async () => {
  for (const { on, sample, account } of paths) {
    const input = fillSample(sample, oneOfEverything(server.as()))
    const names = Object.keys(input).filter((name) => !on.includes(`:${name}`))
    const inAddress = Object.fromEntries(Object.entries(input).filter(([name]) => !names.includes(name)))
    // One request without the fields outside the address, then one for each such field with only
    // that field broken. Two fields make three requests.
    const inputs = [inAddress, ...names.map((name) => ({ ...input, [name]: invalidValue(input[name]) }))]
    const replies = await Promise.all(inputs.map((input) => ask(on, input, account)))
    const failed = replies.findIndex(({ status }) => status >= 500)
    // Without a failure the index is -1 and the input `undefined`. Otherwise the comparison prints
    // the path and the input that caused the error.
    expect([on, inputs[failed]]).toEqual([on, undefined])
  }
}, 120_000)

test('an object in place of a number is refused at every level', async () => {
  // This order does not belong to the company of `admin2`, so a 400 instead of a 404 shows that
  // the values are checked before the record is looked up.
  const sale = oneOfEverything(server.as())('sale')
  const nested = { products: [{ id: 1, quantity: { a: 1 } }] }
  const replies = await Promise.all([
    ask('POST /cancelOrder', { orderId: { a: 1 } }, 'admin2'),
    ask('PUT /order/:id', { id: sale, ...nested }, 'admin2'),
    ask('POST /savePaymentHistory', { orderId: sale, paymentAmount: { a: 1 } }, 'admin2'),
  ])
  expect(replies.map(({ status }) => status)).toEqual([400, 400, 400])
})

test('record numbers give no access to records of another company', async () => {
  const one = oneOfEverything(server.as())
  // A password reset needs a proof instead of a session.
  const asked = paths
    .filter(({ on }) => on !== 'POST /api/reset-password')
    .map(({ on, sample }) => ({ on, input: fillSample(sample, one) }))
  const own = Object.keys(tables).filter((table) => !tables[table].shared)
  const all = () => own.map((table) => JSON.stringify(server.as().records.list(table)))
  // Must come after `asked` is filled, because filling the samples adds records itself.
  const before = all()
  for (const { on, input } of asked) {
    const { body } = await ask(on, input, 'admin2')
    expect([on, JSON.stringify(body).includes(one('secret'))]).toEqual([on, false])
  }
  const after = all()
  // Gives the names of tables in which a record was added, changed or removed.
  expect(own.filter((_, index) => after[index] !== before[index])).toEqual([])
}, 60_000)

test('every declared path is tested here', () => {
  const tried = paths.map(({ on }) => on)
  const declared: [string, ServerPath<unknown, unknown>][] = Object.entries(serverPaths)
  const missing = declared.filter(([on, { options }]) => !options.site && !tried.includes(on))
  expect(missing.map(([on]) => on)).toEqual([])
})
