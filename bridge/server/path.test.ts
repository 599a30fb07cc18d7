/*
 * Checks `readReply` against the whole table of declared paths, so a newly added path is covered
 * without a test of its own. The broad tests feed one body to each path with status 200 and
 * compare the names that give an outcome. The others read single paths to pin down how missing
 * fields are treated.
 */
import { expect, test } from 'vitest'
import { readReply, serverPaths, type ServerPath } from '.'

const paths: [string, ServerPath<unknown, unknown>][] = Object.entries(serverPaths)
/** Paths whose `readReply` gives this outcome. */
const pathsWith = (outcome: string, body: unknown) =>
  paths.filter(([, path]) => readReply(path, 200, body).outcome === outcome).map(([on]) => on)
const all = paths.map(([on]) => on)

test.each([
  ['a maintenance page', '<!doctype html><title>점검 중</title>'],
  ['nothing', ''],
])('no path accepts %s as a response', (_, body) => expect(pathsWith('done', body)).toEqual([]))

test('only a response that is a list may be null', () => {
  expect(pathsWith('done', null).toSorted()).toEqual([
    'GET /getProductsFromNest',
    'GET /popbill/kakao/listATSTemplate',
    'POST /popbill/cashbill/getInfos',
    'POST /popbill/statement/getInfos',
    'POST /popbill/taxinvoice/getInfos',
  ])
})

const claims = serverPaths['GET /oxygenClaimData/:orderId'] as ServerPath<unknown, unknown>
const read = (path: ServerPath<unknown, unknown>, body: unknown) => readReply(path, 200, body)
// `{}` counts as an answer without records, and the codes 200 and "200" lie within 200 to 299, so
// `data` becomes [].
test.each([{ success: true }, { success: '1', data: null }, { statusCode: '200' }, { code: 200 }, {}])(
  'a missing list is empty: %j',
  (body) => expect(read(claims, body)).toMatchObject({ outcome: 'done', reply: { data: [] } }),
)

// Otherwise a proxy's maintenance notice would pass for an empty list.
test('a message without a mark or a declared field is not from the server', () => {
  expect(read(claims, { message: '점검 중' })).toEqual({ outcome: 'unclear', missing: ['data'] })
})

test('lists inside records are filled in, required fields are not', () => {
  const preview = serverPaths['POST /previewRecipientsMigration']
  expect(read(preview, { success: true, data: { newRows: null } })).toEqual({
    outcome: 'unclear',
    missing: ['data.totalRows'],
  })
})

// Holds even for paths without declared fields, because `readReply` looks for a refusal before it
// checks any fields.
test.each([{ success: false }, { success: 0 }, { success: '0' }, { statusCode: '404' }, { code: 500 }])(
  'every path recognises a refusal with a success status: %j',
  (mark) => expect(pathsWith('refused', { ...mark, message: '이미 처리된 요청입니다.' })).toEqual(all),
)

test('every path is declared once and included in serverPaths', () => {
  const files = import.meta.glob<Record<string, object>>(['./*.ts', '!./index.ts', '!./*.test.ts'], {
    eager: true,
  })
  const tables = Object.values(files).flatMap((file) =>
    Object.keys(file)
      .filter((name) => name.endsWith('Paths'))
      .map((name) => file[name]),
  )
  // Duplicates survive `flatMap`, so a path declared in two tables appears twice here but once in
  // `all`, and the comparison fails.
  expect(tables.flatMap(Object.keys).sort()).toEqual(all.toSorted())
})
