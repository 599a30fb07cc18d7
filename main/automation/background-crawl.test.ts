import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { AutoCrawlRequest, AutoCrawlStatus, CrawlTask } from '@bridge'
import { connectPage } from '../channels'
import { setPlatform, type DesktopPlatform } from '../platform'
import { startAutoCrawling, stopBackgroundCrawl } from './background-crawl'
import { answers, calls, MOCK_CRAWLERS, resetMock } from './testing/mock-crawlers'

vi.setConfig({ testTimeout: 30_000 })

const posts: { path?: string; token?: string; body: any }[] = []
let reply: object = { success: true }
const server = createServer(async (request, response) => {
  posts.push({ path: request.url, token: request.headers.authorization, body: await json(request) })
  response.end(JSON.stringify(reply))
})
let statuses: AutoCrawlStatus[] = []

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', () => resolve()))
  vi.stubEnv('CORVANTA_DEV_API', `http://127.0.0.1:${(server.address() as AddressInfo).port}/api`)
  vi.stubEnv('CORVANTA_CRAWLERS', MOCK_CRAWLERS)
  setPlatform({ blockPowerSave: () => () => {} } as unknown as DesktopPlatform)
  connectPage((_, payload) => statuses.push(payload as AutoCrawlStatus))
})
afterAll(() => {
  server.close()
  vi.unstubAllEnvs()
})

const row = (kind: string) => ({ 요양비종류: kind, 수진자명: '김하늘' })
const rows = [row('산소치료'), row('당뇨병 소모성재료'), row('연속혈당측정용 전극'), row('자가도뇨')]
beforeEach(() => {
  // An hour into 5 March in Korea; in Europe and America it is still the 4th.
  vi.useFakeTimers({ now: new Date('2024-03-04T16:00:00Z'), toFake: ['Date'] })
  resetMock()
  reply = { success: true }
  posts.length = 0
  statuses = []
  answers['check-claim'] = ({ targetTab }: CrawlTask) => ({
    success: true,
    data: targetTab === 'claim-list' ? { claimData2: [row('')] } : { claimData: rows },
  })
  answers['assistance-check-claim'] = () => ({ success: true, data: { claimData: [row('')] } })
  const monthlyAmounts = [{ month: 1, amount: 108000, count: 1 }]
  answers['monthly-claim-amount'] = () => ({ success: true, data: { monthlyAmounts } })
  return () => void vi.useRealTimers()
})

const request: AutoCrawlRequest = {
  certificateName: '회사',
  cert_password: 'pass-1234',
  companyKey: 32,
  token: 'session-token',
  companyFeatures: ['diabetes', 'assistive'],
}
const ended = (count = 1) =>
  vi.waitFor(
    () => expect(statuses.filter(({ status }) => /completed|error/.test(status))).toHaveLength(count),
    {
      interval: 2,
      timeout: 20_000,
    },
  )

test('four lookups run in order and are saved for the company that signed in', async () => {
  expect(startAutoCrawling(request)).toMatchObject({ success: true })
  await ended()
  expect(calls.map(({ type, task }) => [type, task.targetTab, task.startDate, task.endDate])).toEqual([
    ['check-claim', 'oxygen', '2024-01-01', '2024-03-05'],
    ['check-claim', 'claim-list', undefined, undefined],
    ['assistance-check-claim', undefined, '2024-01-01', '2024-03-05'],
    ['monthly-claim-amount', undefined, '20240101', undefined],
  ])
  expect(calls.every(({ category, options }) => category === 'auto-crawl' && 'headless' in options)).toBe(
    true,
  )
  expect(posts.every(({ token, body }) => token === 'Bearer session-token' && body.companykey === 32)).toBe(
    true,
  )
  expect(posts.map(({ path, body }) => [path, body.targetTab ?? body.year, body.claimData])).toEqual([
    ['/api/saveCrawledClaims', 'oxygen', { claimData: [rows[0]] }],
    ['/api/saveCrawledClaims', 'diabetes', { claimData: [rows[1], rows[2]] }],
    ['/api/saveCrawledClaims', 'claim-list', { claimData2: [row('')] }],
    ['/api/saveCrawledClaims', 'prosthetic', { claimData3: [row('')] }],
    ['/api/saveMonthlyNhisAmount', 2024, undefined],
  ])
  expect(statuses.map(({ status }) => status)).toEqual([
    'started',
    'check-claim-start',
    'diabetes-claim-done',
    'check-claim-done',
    'claim-list-start',
    'claim-list-done',
    'assistance-claim-start',
    'assistance-claim-done',
    'monthly-claim-start',
    'completed',
  ])
  expect(statuses[1].message).toBe('산소발생기 청구내역 조회 시작 (2024-01-01 ~ 2024-03-05)')
})

test('an empty list is never sent; a failure is reported and the next lookup runs', async () => {
  answers['check-claim'] = ({ targetTab }: CrawlTask) =>
    targetTab === 'claim-list'
      ? { success: false, error: '점검 중' }
      : { success: true, data: { claimData: [rows[3]] } }
  reply = { success: '0', message: '저장 공간 부족' }
  startAutoCrawling({ ...request, companyFeatures: ['assistive'] })
  await ended()
  expect(posts.map(({ path, body }) => [path, body.targetTab])).toEqual([
    ['/api/saveCrawledClaims', 'prosthetic'],
    ['/api/saveMonthlyNhisAmount', undefined],
  ])
  const done = statuses.filter(({ status }) => status.endsWith('-done'))
  expect(done.map(({ success, message }) => [success, message])).toEqual([
    [true, '산소발생기 청구내역 조회/저장 완료'],
    [false, '청구위임내역 조회 실패: 점검 중'],
    [false, '보장구 청구내역 저장 실패: 저장 공간 부족'],
  ])
})

test('a response without a list is a failure, not an empty list', async () => {
  answers['check-claim'] = () => ({ success: true, data: { claimData: {} as never } })
  startAutoCrawling({ ...request, companyFeatures: [] })
  await ended()
  const done = statuses.filter(({ status }) => status.endsWith('-done'))
  expect(done.map(({ message }) => message)).toEqual([
    '산소발생기 청구내역 조회 실패: 공단 응답에 목록이 없습니다.',
    '청구위임내역 조회 실패: 공단 응답에 목록이 없습니다.',
  ])
})

test('a second sign-in waits for the first refresh; without a token nothing is saved', async () => {
  startAutoCrawling({ ...request, companyFeatures: [], token: undefined })
  startAutoCrawling({ ...request, companyFeatures: [], certificateName: '다른 회사', companyKey: 43 })
  await ended(2)
  const companies = calls.map(({ task }) => task.certificateName)
  expect(companies).toEqual([...Array(3).fill('회사'), ...Array(3).fill('다른 회사')])
  expect(new Set(posts.map(({ body }) => body.companykey))).toEqual(new Set([43]))
})

test('without a certificate nothing starts; a stop ends the refresh with a message', async () => {
  const { cert_password: _, ...incomplete } = request
  expect(startAutoCrawling(incomplete)).toEqual({
    success: false,
    error: '인증서 정보가 없어 자동 크롤링을 건너뜁니다.',
  })
  expect(await stopBackgroundCrawl()).toBe(false)
  answers['check-claim'] = () => new Promise(() => {})
  startAutoCrawling(request)
  await vi.waitFor(() => expect(calls).toHaveLength(1), 20_000)
  expect(await stopBackgroundCrawl()).toBe(true)
  expect(statuses.at(-1)).toMatchObject({ status: 'error' })
  expect(calls).toHaveLength(1)
})
