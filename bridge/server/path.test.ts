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
  ['null', null],
])('no path accepts %s as a response', (_, body) => expect(pathsWith('done', body)).toEqual([]))

test('every path recognises a refusal with a success status', () => {
  expect(pathsWith('refused', { success: false, message: '이미 처리된 요청입니다.' })).toEqual(all)
})

test('every path is declared once and included in serverPaths', () => {
  const files = import.meta.glob<Record<string, object>>(['./*.ts', '!./index.ts', '!./*.test.ts'], {
    eager: true,
  })
  const tables = Object.values(files).flatMap((file) =>
    Object.keys(file)
      .filter((name) => name.endsWith('Paths'))
      .map((name) => file[name]),
  )
  expect(tables.flatMap(Object.keys).sort()).toEqual(all.toSorted())
})
