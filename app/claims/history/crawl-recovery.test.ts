// @vitest-environment happy-dom
import type { CrawlResult, FinishedCrawl } from '@bridge/index'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  $dialog,
  $globalState,
  $toast,
  confirmLeave,
  globalMessageSystem,
  onPageEvents,
  secretStorage,
} from '@/core'
import { failureList } from '@/testing/failure-list'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { installClaimCrawlRecovery } from './crawl-recovery'
import { claimLog } from '../run/claim-log'
import { historyRow } from './history-row'
import { claimCrawling } from './lookups'
import { reclaimRefused } from './reclaim'
import {
  beginReclaim,
  isReclaiming,
  reclaimEntriesOf,
  reclaimStateOf,
  reportLostReclaims,
} from './pending-reclaims'

const oxygen = { 요양비종류: '산소치료(가정용)', 수진자명: '김하늘' }
const sensor = { 요양비종류: '연속혈당측정용 전극', 수진자명: '이바다' }
const run = {
  id: 'run-1',
  claimId: 'check_claim_1',
  orderId: null,
  type: 'check-claim',
  targetTab: 'oxygen',
  startDate: '2024-01-01',
  endDate: '2024-12-31',
  startedAt: 1,
  companyKey: '7',
}
const found = (claimData: object[]): CrawlResult => ({ success: true, data: { claimData } as never })
const span = '2024-01-01 ~ 2024-12-31 · '

let hear: (finished: FinishedCrawl) => void
const told: string[] = []

beforeEach(async () => {
  Object.assign($globalState, { company_key: 7, company_features: [] })
  window.DesktopBridge = {
    isDesktop: true,
    onCrawlingFinished: (heard: typeof hear) => ((hear = heard), () => {}),
    getRunningCrawls: async () => [run],
  } as never
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(globalMessageSystem, 'addMessage').mockImplementation(({ title, text }) => {
    told.push(`${title}: ${text}`)
    return undefined as never
  })
  await installClaimCrawlRecovery()
})
afterEach(() => {
  told.length = 0
  vi.restoreAllMocks()
  window.DesktopBridge = undefined
})

test('after a reload, a running look-up keeps its tab busy, and its result is stored once', async () => {
  expect([claimCrawling.isBusy('oxygen'), claimCrawling.isBusy('diabetes')]).toEqual([true, false])
  expect(claimCrawling.isListBusy()).toBe(true)
  const asked = fakeServer({ 'POST /saveCrawledClaims': () => ({ data: [oxygen] }) })
  const recovered = vi.fn()
  const stop = onPageEvents({ 'claim-crawl-recovered': recovered })

  const finished = { ...run, result: found([oxygen, sensor]) }
  hear(finished)
  hear(finished)
  await vi.waitFor(() => expect(recovered).toHaveBeenCalledExactlyOnceWith({ tab: 'oxygen' }))
  stop()
  expect(asked.map(([, body]) => body)).toEqual([
    { companykey: 7, targetTab: 'oxygen', claimData: { claimData: [oxygen] } },
  ])
  expect(told).toEqual([`산소 청구내역 조회 완료: ${span}1건 저장`])
  expect(claimCrawling.isListBusy()).toBe(false)
})

test('a re-claim is reported once, by name, and remembered only as a number', async () => {
  const row = historyRow({ id: '31', 수진자명: '김하늘', 접수입력일자: '2024-03-05' })
  const log = failureList()
  fakeServer(log.answers)
  const begun = beginReclaim('31', row, 'oxygen', '국세청자료')
  expect(isReclaiming(row)).toBe(true)
  expect(await begun).toBe(true)
  expect(JSON.stringify({ ...localStorage })).not.toContain('김하늘')
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  expect(await confirmLeave('로그아웃')).toBe(false)
  expect(question.mock.lastCall?.[0].title).toBe('진행 중인 작업이 있습니다.')
  const result: CrawlResult = { success: true, outcome: 'done' }
  const finished = { ...run, type: 're-oxygen-claim', claimId: '31', result }
  hear({ ...finished, id: 'run-2' } as FinishedCrawl)
  hear({ ...finished, id: 'run-3' } as FinishedCrawl)
  expect(told).toEqual(['재청구 제출 완료: 김하늘 국세청자료 재청구가 최종제출되었습니다.'])
  expect([isReclaiming(row), reclaimStateOf(row), secretStorage.getItem('reclaimsBegun')]).toEqual([
    ...[false, 'sent', '[]'],
  ])
  expect(localStorage.getItem('reclaimed')).toMatch(/^\[\{"row":\d+,"company":"7","at":\d+\}\]$/)
  expect(reclaimStateOf({ ...row, id: '99' })).toBe('sent')
  expect(reclaimStateOf({ ...row, status: '지급처리' })).toBeUndefined()

  await vi.waitFor(() => expect(log.stored[0].failure_reason).toContain('접수 확인됨'))
  claimLog.allowAgain(reclaimEntriesOf([row]))
  await beginReclaim('31', row, 'oxygen', '')
  vi.useFakeTimers()
  const telling = reportLostReclaims()
  await vi.runAllTimersAsync()
  await telling
  vi.useRealTimers()
  expect(told[1]).toContain('재청구 실패: 김하늘 재청구 중 오류가 발생했습니다. (접수 여부 모름)')
  expect(reclaimStateOf(row)).toBe('sent')
})

test('a history that could not be loaded is not reported as free of refused claims', async () => {
  Object.assign($globalState, { company_certificate_id: '회사', company_certificate_pw: 'pass' })
  const [failure, nothing] = [vi.spyOn($toast, 'error'), vi.spyOn($toast, 'info')]
  await reclaimRefused([], '점검 중입니다.')
  expect(failure).toHaveBeenCalledExactlyOnceWith('청구내역 조회 실패', '점검 중입니다.')
  expect(nothing).not.toHaveBeenCalled()
})

const save = (answer: () => unknown) => ({ 'POST /saveCrawledClaims': answer })
const fails = (error: Error) => () => {
  throw error
}
const unsaved = '산소 청구내역 조회 완료 (저장 실패): '
test.each([
  [
    'nothing found deletes nothing',
    {},
    found([]),
    {},
    `산소 청구내역 조회 완료: ${span}조회된 내역이 없습니다.`,
  ],
  [
    'a refusal is shown in the server’s words',
    {},
    found([oxygen]),
    save(fails(refusal(400, '저장 공간이 부족합니다.'))),
    `${unsaved}${span}1건을 조회했지만 저장하지 못했습니다. 저장 공간이 부족합니다.`,
  ],
  ['a lost response is no success', {}, found([oxygen]), save(fails(networkError())), unsaved],
  ['an unreadable response is no success', {}, found([oxygen]), save(() => '<html>'), unsaved],
  ['a result of another company is not stored', { companyKey: '8' }, found([oxygen]), {}, unsaved],
  ['a result without a company is not stored', { companyKey: null }, found([oxygen]), {}, unsaved],
  [
    'a failed look-up',
    {},
    { success: false, error: '로그인 실패' },
    {},
    `산소 청구내역 조회 실패: ${span}로그인 실패`,
  ],
  [
    'a result without a list',
    {},
    { success: true, data: { claimData: {} } as never },
    {},
    `산소 청구내역 조회 실패: ${span}공단 응답에 목록이 없습니다.`,
  ],
  ['a closed window', {}, { success: false, isBrowserClosed: true }, {}, undefined],
  ['a claim', { type: 'oxygen-claim' }, { success: true }, {}, undefined],
  ['a look-up of this page', { owned: true }, found([oxygen]), {}, undefined],
  [
    'refused monthly amounts',
    { type: 'monthly-claim-amount', startDate: '20240101' },
    {
      success: true,
      data: { monthlyAmounts: [{ month: 1, amount: 5000, count: 2 }], totalCount: 2, totalAmount: 5000 },
    },
    { 'POST /saveMonthlyNhisAmount': fails(refusal(400, '거절')) },
    '2024년 월별 청구금액 조회 완료 (저장 실패): 지급처리 2건 · 5,000원 · 저장하지 못해 다시 열면 보이지 않습니다.',
  ],
])('%s', async (_, fields, result, answers, message) => {
  const asked = fakeServer(answers)
  hear({ ...run, ...fields, result } as FinishedCrawl)
  await vi.waitFor(() => expect(told).toHaveLength(message ? 1 : 0))
  if (message) expect(told[0]).toContain(message)
  expect(new Set(asked.map(([on]) => on)).size).toBe(Object.keys(answers).length)
})
