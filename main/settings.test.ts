import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { parseCommentedJson, readSettings } from './settings'

const folder = mkdtempSync(join(tmpdir(), 'settings-'))
const file = (text: string) => {
  const path = join(folder, 'settings.json')
  writeFileSync(path, text)
  return path
}

test('the commented example is valid and holds the standard values', () => {
  const example = new URL('../settings.example.jsonc', import.meta.url)
  expect(parseCommentedJson(readFileSync(example, 'utf8'))).toEqual(
    readSettings(join(folder, 'none.json')).settings,
  )
})

test('given values replace single standard values', () => {
  const { settings, faults } = readSettings(
    file(`{ "server": "https://server.example/", /* shops */ "shops": { "kaha": ["a.example"], },
      "chat": { "channelKeys": { "some-login": "some-key" } } }`),
  )
  expect(faults).toEqual([])
  expect(settings.server).toBe('https://server.example')
  expect(settings.shops).toEqual({ haimedi: [], eroum: [], kaha: ['a.example'], medall: [] })
  expect(settings.chat).toMatchObject({ supportKey: 'corvanta', channelKeys: { 'some-login': 'some-key' } })
})

test('whatever is wrong is told, and the program runs on with the standard values', () => {
  expect(readSettings(file('{ "server": ')).faults[0]).toMatch('설정 파일을 읽을 수 없습니다')
  const { settings, faults } = readSettings(file('{ "server": 5, "shop": {}, "couriers": { "cj": null } }'))
  expect(faults).toEqual([
    '"server" 값의 형식이 올바르지 않습니다.',
    '"shop"은(는) 알 수 없는 설정입니다.',
    '"couriers.cj" 값의 형식이 올바르지 않습니다.',
  ])
  expect(settings.couriers.cj).toBe('https://trace.cjlogistics.com')
})
