import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Requests } from '@bridge'
import { answer, receive } from '../channels'
import { setPlatform, type DesktopPlatform } from '../platform'
import { registerServerRequests } from '.'
import { consumeAppUpdateFlag } from './versions'

let folder: string
let base: string
let respond: (request: IncomingMessage, body: Buffer, response: ServerResponse) => void
const server = createServer(async (request, response) => {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part)
  respond(request, Buffer.concat(parts), response)
})
const openFile = vi.fn(async () => '')

beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening')
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  setPlatform({ openFile } as unknown as DesktopPlatform)
  registerServerRequests()
})
afterAll(() => server.close())
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'requests-'))
  vi.stubEnv('CORVANTA_DOWNLOADS', folder)
  vi.stubEnv('CORVANTA_USER_DATA', join(folder, '.data'))
  vi.stubEnv('CORVANTA_DEV_API', base + '/api')
  openFile.mockClear()
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

const ask = <C extends keyof Requests>(channel: C, ...args: Parameters<Requests[C]>) =>
  answer(channel, args) as Promise<any>
const json = (response: ServerResponse, status: number, body: unknown) =>
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
const saved = () => readdirSync(folder).filter((name) => name !== '.data')

test('a request sends method, headers and body, and returns status, headers and data', async () => {
  respond = ({ method, headers }, body, response) =>
    json(response, 201, {
      method,
      type: headers['content-type'],
      token: headers.authorization,
      body: String(body),
    })
  const headers = { authorization: 'Bearer t' }
  const made = await ask('api-request', { method: 'delete', url: base, data: { 이름: '홍길동' }, headers })
  expect(made).toMatchObject({
    success: true,
    status: 201,
    headers: { 'content-type': 'application/json' },
    data: { method: 'DELETE', type: 'application/json', token: 'Bearer t', body: '{"이름":"홍길동"}' },
  })
  expect((await ask('api-request', { method: 'GET', url: base, data: { a: 1 } })).data.body).toBe('')
})

test('a form with two files is sent once, even if a reused connection breaks', async () => {
  const names: string[][] = []
  respond = async ({ headers }, body, response) => {
    const type = { 'Content-Type': headers['content-type']! }
    const form = await new Response(new Uint8Array(body), { headers: type }).formData()
    names.push(form.getAll('file').map((part) => (part as File).name))
    if (names.length === 1) json(response, 200, {})
    else response.destroy()
  }
  const other = { ...file, fileName: '둘째.pdf' }
  const data = { formParts: [['file', file] as const, ['file', other] as const] }
  const send = () => ask('api-request', { method: 'post', url: base, data })
  expect([await send(), await send()]).toMatchObject([{ success: true }, { success: false, status: null }])
  expect(names).toEqual(Array(2).fill(['처방전 1.pdf', '둘째.pdf']))
})

test('the page can distinguish a refusal, a timeout and a closed port', async () => {
  respond = (_request, _body, response) => json(response, 409, { message: '이미 대여 중' })
  expect(await ask('api-request', { method: 'put', url: base })).toEqual({
    success: false,
    error: expect.stringContaining('409'),
    status: 409,
    data: { message: '이미 대여 중' },
  })
  respond = () => {}
  expect(await ask('api-request', { method: 'get', url: base, timeout: 50 })).toEqual({
    success: false,
    error: expect.stringContaining('timeout'),
    status: null,
    data: null,
  })
  const gone = createServer().listen(0, '127.0.0.1')
  await once(gone, 'listening')
  const { port } = gone.address() as AddressInfo
  gone.close()
  const closed = await ask('api-request', { method: 'get', url: `http://127.0.0.1:${port}` })
  expect(closed).toMatchObject({ success: false, status: null, data: null })
  expect(closed.error).toContain('ECONNREFUSED')
})

/** Self-signed, only for this test. */
const OWN_CERTIFICATE = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgJWGA42TjADdw/04n
SQuaBjRhc9ch8RZaiTiSTrFaqjqhRANCAAQsHu1Dfv5kQelCoGaYM2juO/jawjlD
moZDzLnWG7kTSIPg+Mmg9nnyy1ZK4BGEMj5RdQgV8wf+qdzK6xje1UxX
-----END PRIVATE KEY-----
-----BEGIN CERTIFICATE-----
MIIBmzCCAUGgAwIBAgIUWLS5oIa8EtJskdAPA27t1BTevo4wCgYIKoZIzj0EAwIw
FDESMBAGA1UEAwwJbG9jYWxob3N0MCAXDTI3MDEwMTAwNDAzMFoYDzIxMjYxMjA4
MDA0MDMwWjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwWTATBgcqhkjOPQIBBggqhkjO
PQMBBwNCAAQsHu1Dfv5kQelCoGaYM2juO/jawjlDmoZDzLnWG7kTSIPg+Mmg9nny
y1ZK4BGEMj5RdQgV8wf+qdzK6xje1UxXo28wbTAdBgNVHQ4EFgQUcK50Oj6ckplu
sCEHJrrBJDqjAwkwHwYDVR0jBBgwFoAUcK50Oj6ckplusCEHJrrBJDqjAwkwDwYD
VR0TAQH/BAUwAwEB/zAaBgNVHREEEzARgglsb2NhbGhvc3SHBH8AAAEwCgYIKoZI
zj0EAwIDSAAwRQIhAOUHEEKX0p/mLZtP5hPHQNRosiA1hCnpUY2PaQ8c7sy9AiAH
OBLsPTdbJiVYmCH31KXwlp5zVMqzusimVVLAIpKu6g==
-----END CERTIFICATE-----`

test('an unknown certificate, a port without HTTPS and a foreign page are reported, each once in the log', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const secure = createSecureServer({ key: OWN_CERTIFICATE, cert: OWN_CERTIFICATE }).listen(0, '127.0.0.1')
  await once(secure, 'listening')
  const get = (url: string) => ask('api-request', { method: 'get', url })
  const address = `https://localhost:${(secure.address() as AddressInfo).port}`
  for (const path of ['/a', '/b'])
    expect((await get(address + path)).error).toMatch(
      /신뢰하지 않는 보안 인증서.*\(DEPTH_ZERO_SELF_SIGNED_CERT\)/,
    )
  secure.close()
  expect((await get(base.replace('http:', 'https:'))).error).toMatch(
    /보안 연결\(https\)을 사용할 수 없습니다/,
  )
  respond = (_request, _body, response) => response.end('<!doctype html><title>Router</title>')
  await get(base)
  expect(warn.mock.calls.map(([line]) => line)).toEqual([
    expect.stringMatching(`${address}: 이 PC가`),
    expect.stringContaining('https:'),
    expect.stringContaining(`${base}: 서버 대신 웹 페이지`),
  ])
  warn.mockRestore()
})

const file = {
  isFile: true,
  fileName: '처방전 1.pdf',
  fileType: 'application/pdf',
  fileData: 'data:application/pdf;base64,' + Buffer.from('%PDF-한글').toString('base64'),
}

test.each([
  ['orderImages', { orderId: '12/3' }, '/api/orderImageUpload/12%2F3'],
  ['oxygenHistory', {}, '/api/migrateOxygenHistory'],
  ['recipientFiles', {}, '/api/documents/upload'],
  ['constructor', {}, '/api/documents/upload'],
])('an upload of type %s goes to its path as a form', async (type, config, path) => {
  respond = async ({ url, headers }, body, response) => {
    const form = await new Response(new Uint8Array(body), {
      headers: { 'Content-Type': headers['content-type']! },
    }).formData()
    const sent = form.get('file') as File
    json(response, 200, {
      url,
      token: headers.authorization,
      fields: [...form.keys()],
      note: form.get('note'),
      name: sent.name,
      type: sent.type,
      text: await sent.text(),
    })
  }
  const reply = await ask('upload-file', {
    type,
    formData: { note: '메모', file },
    config: { ...config, token: 't' },
  })
  expect(reply.data).toEqual({
    url: path,
    token: 'Bearer t',
    fields: ['note', 'file'],
    note: '메모',
    name: '처방전 1.pdf',
    type: 'application/pdf',
    text: '%PDF-한글',
  })
})

test('an order image without an order is not sent', async () => {
  expect(await ask('upload-file', { type: 'orderImages', formData: { file } })).toEqual({
    success: false,
    error: '주문 ID가 필요합니다.',
    status: null,
    data: null,
  })
})

test('a download does not replace an older file of the same name', async () => {
  writeFileSync(join(folder, '고객 이관 템플릿.xlsx'), '이미 채운 파일')
  respond = (_request, _body, response) => response.end('새 템플릿')
  const reply = await ask('download-file', { url: base, fileName: '..\\고객 이관 템플릿.xlsx' })
  const filePath = join(folder, '고객 이관 템플릿 (1).xlsx')
  expect(reply).toEqual({ success: true, filePath, fileName: '고객 이관 템플릿 (1).xlsx' })
  expect(readFileSync(filePath, 'utf8')).toBe('새 템플릿')
  expect(openFile).toHaveBeenCalledWith(filePath)
})

test('an interrupted download leaves no file, and a program is saved but not opened', async () => {
  respond = (_request, _body, response) => {
    response.writeHead(200, { 'Content-Length': 1000 }).write('half')
    setTimeout(() => response.destroy(), 20)
  }
  expect(await ask('download-file', { url: base, fileName: '보고서.pdf' })).toMatchObject({ success: false })
  expect(saved()).toEqual([])

  respond = (_request, _body, response) => response.end('MZ')
  const reply = await ask('download-file', { url: base, fileName: 'setup.exe' })
  expect(reply).toMatchObject({ success: true, fileName: 'setup.exe', openError: expect.any(String) })
  expect(openFile).not.toHaveBeenCalled()
})

test.each<[string, unknown, string]>([
  ['a web page', '<html>Sign in to the network', '서버가 파일을 보내지 않았습니다.'],
  ['a refusal', { success: false, message: '기간이 지난 문서입니다.' }, '기간이 지난 문서입니다.'],
])('%s instead of a file is not saved', async (_, sent, error) => {
  respond = (_request, _body, response) =>
    typeof sent === 'string'
      ? response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(sent)
      : json(response, 200, sent)
  expect(await ask('download-file', { url: base, fileName: '계약서.pdf' })).toEqual({ success: false, error })
  expect(await ask('download-virtual-excel', [])).toEqual({ success: false, error })
  expect(saved()).toEqual([])
})

test('the virtual-account workbook is returned as a data URL, a failure as a text', async () => {
  respond = ({ url }, body, response) => response.end(url === '/api/downloadVirtualExcel' ? body : '')
  const reply = await ask('download-virtual-excel', [{ a: 1 }])
  expect(Buffer.from(reply.base64Data.split(',')[1], 'base64').toString()).toBe('{"data":[{"a":1}]}')
  respond = (_request, _body, response) => response.end()
  expect((await ask('download-virtual-excel', [])).error).toBe('서버에서 받은 파일이 비어 있습니다.')
  respond = (_request, _body, response) => json(response, 503, {})
  expect((await ask('download-virtual-excel', [])).error).toBe('서버 오류: 503 Service Unavailable')
})

test('the update flag is set once for each version', () => {
  expect(consumeAppUpdateFlag('1.0.0')).toEqual({
    updated: true,
    previousVersion: null,
    currentVersion: '1.0.0',
  })
  expect(consumeAppUpdateFlag('1.0.0').updated).toBe(false)
  expect(consumeAppUpdateFlag('1.0.1')).toEqual({
    updated: true,
    previousVersion: '1.0.0',
    currentVersion: '1.0.1',
  })
})

test('an empty branch id is ignored', async () => {
  await receive('update-branch-id', ['32'])
  await receive('update-branch-id', [''])
  expect(await ask('get-branch-id')).toBe('32')
})
