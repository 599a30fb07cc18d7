/*
 * Runs `readSettings` on real files in a temporary folder and compares both the settings and the
 * reported errors. `file` overwrites the same `settings.json` on each call, which works because
 * nothing is cached between reads. `standard` holds the defaults that rejected input must fall
 * back to.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { parseCommentedJson } from './commented-json'
import { readSettings } from './settings'

const folder = mkdtempSync(join(tmpdir(), 'settings-'))
const file = (text: string) => {
  const path = join(folder, 'settings.json')
  writeFileSync(path, text)
  return path
}
/**
 * Nothing exists at this path, so the defaults come back unchanged.
 */
const standard = readSettings(join(folder, 'none.json')).settings

// Keeps the example in step with the defaults: a setting added to only one of them fails here.
test('the commented example is valid and contains the defaults', () => {
  const example = new URL('../settings.example.jsonc', import.meta.url)
  expect(parseCommentedJson(readFileSync(example, 'utf8')).value).toEqual(standard)
})

test('given values override the defaults', () => {
  // The byte order mark, the comment and the trailing comma must not cause errors.
  const { settings, errors } = readSettings(
    file(`\uFEFF{ "server": "https://server.example/api/", /* shops */ "shops": { "kaha": ["a.example"], },
      "chat": { "channelKeys": { "some-login": "some-key" } } }`),
  )
  expect(errors).toEqual([])
  // The trailing slash is removed before `/api`; in the other order, `/api/` would not match and
  // would stay.
  expect(settings.server).toBe('https://server.example')
  expect(readSettings(file('{ "server": "http://localhost:3000" }')).errors).toEqual([])
  // Only `kaha` was given, so the merge has to keep its siblings.
  expect(settings.shops).toEqual({ haimedi: [], eroum: [], kaha: ['a.example'], medall: [] })
  expect(settings.chat).toMatchObject({ supportKey: 'corvanta', channelKeys: { 'some-login': 'some-key' } })
})

test.each([
  ['a missing comma', '{\n  "server": "https://a.example" // ours\n  "portal": ""\n}', '3번째 줄을'],
  ['an open quotation mark', '{\n  /* two\n  lines */ "server": "https://a.example\n}', '3번째 줄을'],
  ['a word without quotation marks', '{ "server":\n  https }', '2번째 줄을'],
  ['a missing end', '{ "shops": {\n  "kaha": []\n', '3번째 줄을'],
  ['an invalid character', '{\n  // our own\n  @ }', '3번째 줄을'],
  ['something after the end', '{}\n}', '2번째 줄을'],
  ['a misspelt name', '{\n  "sever": "https://a.example"\n}', '2번째 줄: "sever"은(는) 알 수 없는'],
  ['a value of the wrong type', '{ "couriers": {\n  "cj": null } }', '2번째 줄: "couriers.cj" 값의 형식이'],
  [
    'a setting given twice',
    '{\n"server": "https://a.example",\n"server": "" }',
    '3번째 줄: "server" 설정이 두 번',
  ],
  ['a text without braces', '"https://a.example"', '1번째 줄: 설정은 중괄호'],
  [
    'an unencrypted connection for patients’ data',
    '{ "server": "http://192.168.0.10:3000" }',
    '1번째 줄: "server" 주소는 "https://"로 시작해야',
  ],
  [
    'an unencrypted connection for updates',
    '{ "releaseFeed": { "api": "http://127.feed.example" } }',
    '1번째 줄: "releaseFeed.api" 주소는 "https://"로 시작해야',
  ],
  [
    'a script from another site',
    '{ "postcodeScript": "https://t1.daumcdn.net.example/v2.js" }',
    '"postcodeScript" 주소는 "https://t1.daumcdn.net"에',
  ],
  ['a URL without a protocol', '{\n\n"server": "a.example" }', '3번째 줄: "server" 주소는'],
])('%s is reported with its line, and the default is used', (_, text, error) => {
  const read = readSettings(file(text))
  // Exactly one message is allowed, so a mistake must not cause follow-up errors.
  expect(read.errors).toEqual([expect.stringContaining(error)])
  expect(read.settings).toEqual(standard)
})

test('a UTF-16 file from a Windows editor is read', () => {
  const path = join(folder, 'utf-16.json')
  writeFileSync(path, '\uFEFF{ "server": "https://a.example" } // 우리 서버', 'utf16le')
  expect(readSettings(path)).toMatchObject({ settings: { server: 'https://a.example' }, errors: [] })
})

test.each(['settings.json.txt', 'settings.jsonc'])('%s is reported as a wrong file name', (name) => {
  // The outer folder already has a `settings.json` from `file`, and an existing file ends the
  // search for wrong names.
  const own = mkdtempSync(join(folder, 'misnamed-'))
  writeFileSync(join(own, name), '{ "server": "https://a.example" }')
  expect(readSettings(join(own, 'settings.json')).errors).toEqual([expect.stringContaining(`"${name}"`)])
})
