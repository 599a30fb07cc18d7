// @vitest-environment happy-dom
import type { CrawlResult, CrawlTask } from '@bridge/index'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $dialog, $globalState, globalMessageSystem, onPageEvents, session } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { deviceReviewRows, deviceReviewText, deviceStatsText } from './devices'
import { planLines, planOxygenProductImport } from './product-plan'
import { migrate } from './run'
import { DIABETES, OXYGEN } from './sources'

const tasks: CrawlTask[] = []
const told: string[] = []
let answer: (task: CrawlTask) => CrawlResult

beforeEach(() => {
  Object.assign($globalState, { company_key: 7, user_name: ' 한지우 ', company_certificate_id: '한빛' })
  session.signedIn = true
  window.DesktopBridge = {
    isDesktop: true,
    startCrawling: async (task: CrawlTask) => (tasks.push(task), answer(task)),
    stopCrawling: async () => ({ success: true }),
  } as never
  vi.spyOn(globalMessageSystem, 'addMessage').mockImplementation(({ type, title, details }) => {
    told.push([type, title, details].filter(Boolean).join(' | '))
    return undefined as never
  })
  vi.spyOn($dialog, 'form').mockResolvedValue(null)
})
afterEach(() => {
  tasks.length = told.length = 0
  window.DesktopBridge = undefined
  vi.restoreAllMocks()
})

const statistics = { paid: 2, unpaid: 1, total: 3 }
const days = { mode: 'days', startDate: '2026-02-01', endDate: '2026-02-28' } as const

test('the page saves rows that the scripts did not, and registers each patient once', async () => {
  const rows = [
    { name: '새사람', number: '500101-1000001' },
    { name: '새사람', number: '5001011000001' },
    { name: '아는이' },
  ]
  answer = () => ({ success: true, statistics, data: rows })
  const asked = fakeServer({
    'GET /searchRecipients': ({ name }) => ({ data: name === '아는이' ? [{ name }] : [] }),
    'POST /registerRecipient': () => ({}),
    'POST /saveOxygenMigrationData': () => ({ data: { saved: 2, errors: 1, deviceUpdated: 1 } }),
  })
  const refreshed = vi.fn()
  const stopListening = onPageEvents({ 'refresh-oxygen-patients': refreshed })
  await migrate(OXYGEN, { mode: 'row', year: 2026, month: 2, startRowNumber: 5 })
  stopListening()
  expect(refreshed).toHaveBeenCalledOnce()
  expect(tasks[0]).toMatchObject({
    startDate: '20260201',
    endDate: '20260228',
    customRowMode: true,
    startRowNumber: 5,
    actorName: '한지우',
  })
  expect(asked.filter(([on]) => on === 'POST /registerRecipient')).toMatchObject([
    ['POST /registerRecipient', { name: '새사람', number: '5001011000001', phone1: null, type: '비급여' }],
  ])
  expect(asked.at(-1)).toMatchObject(['POST /saveOxygenMigrationData', { actorName: '한지우', data: rows }])
  expect(told[0]).toMatch(
    /^warning \| 공단 산소 이관 완료.*저장 완료: 2건\n저장 실패: 1건\n기기 대여자 갱신: 1대/s,
  )
})

test.each<[string, CrawlResult, RegExp]>([
  [
    'nothing saved',
    { success: true, statistics, batchSaveStats: { totalErrors: 3 } },
    /^error \| 공단 당뇨 이관 저장 실패/,
  ],
  ['a reason', { success: false, error: '점검 중' }, /^error \| 공단 당뇨 이관 실패 \| 점검 중/],
  ['a closed browser', { success: false, error: 'chrome not reachable' }, /^warning \| 크롤링 중단/],
  [
    'all well',
    { success: true, statistics, batchSaveStats: { totalSaved: 3 } },
    /^success \| 공단 당뇨 이관 완료/,
  ],
])('a run that ends with %s says so', async (_, result, words) => {
  answer = () => result
  await migrate(DIABETES, days)
  expect(told).toEqual([expect.stringMatching(words)])
})

test.each<[string, object, RegExp]>([
  ['claims, but no list', { statistics, data: {} }, /^error \| 공단 산소 이관 저장 실패.*목록이 없습니다/s],
  ['paid claims and an empty list', { statistics, data: [] }, /^error \| 공단 산소 이관 저장 실패/],
  ['neither count nor list', {}, /^error \| 공단 산소 이관 실패 \| 공단 응답에 목록이 없습니다\.$/],
  ['that there is nothing', { totalRows: 0 }, /^success \| 공단 산소 이관 완료/],
  ['an empty list', { data: [] }, /^success \| 공단 산소 이관 완료/],
])('an answer that holds %s is told as such', async (_, result, words) => {
  answer = () => ({ success: true, ...result })
  await migrate(OXYGEN, days)
  expect(told).toEqual([expect.stringMatching(words)])
})

test('a run without saved rows is an error', async () => {
  answer = () => ({ success: true, statistics, data: [{ name: '새사람' }] })
  fakeServer({ 'POST /saveOxygenMigrationData': () => ({ data: { saved: 0, errors: 1 } }) })
  await migrate(OXYGEN, days)
  expect(told).toEqual([expect.stringMatching(/^error \| 공단 산소 이관 저장 실패.*저장 실패: 1건/s)])
})

test('a refused save is an error', async () => {
  answer = () => ({ success: true, statistics, data: [{ name: '새사람' }] })
  fakeServer({
    'POST /saveOxygenMigrationData': () => {
      throw refusal(400, '저장할 수 없는 기간입니다.')
    },
  })
  await migrate(OXYGEN, days)
  expect(told).toEqual(['error | 공단 산소 이관 저장 실패 | 저장할 수 없는 기간입니다.'])
})

test('after a sign-out a run stores nothing and begins no further month', async () => {
  answer = () => ({ success: true, statistics, data: [{ name: '새사람' }] })
  const asked = fakeServer({
    'GET /searchRecipients': () => ({ data: [] }),
    'POST /registerRecipient': () => ((session.signedIn = false), {}),
  })
  await migrate(OXYGEN, { mode: 'row', year: 2026, month: 2, startRowNumber: 1 })
  expect(asked.at(-1)?.[0]).toBe('POST /registerRecipient')

  session.signedIn = true
  answer = () => {
    setTimeout(() => (session.signedIn = false), 10)
    return { success: true, statistics, batchSaveStats: { totalSaved: 3 } }
  }
  await migrate(DIABETES, { mode: 'year', year: 2025, startMonth: 11 })
  expect(tasks.filter(({ type }) => type === DIABETES.type)).toHaveLength(1)
})

test('devices whose previous order is still open are listed with the reason', () => {
  const handover = { oxyNumber: 'A', fromName: '김', fromOrderId: 7, toName: '이' }
  const rows = deviceReviewRows([
    null,
    { ...handover, returnSkippedReason: 'overlap' },
    { oxyNumber: 'B', returnSkippedReason: 'else' },
    { ...handover, autoReturned: true },
    { ...handover, returnSkippedReason: 'already_returned' },
  ])
  expect(deviceReviewText(rows).split('\n')).toEqual([
    'A: 김 (주문서 7) → 이 — 두 사람의 사용기간이 겹칩니다',
    'B: (이름 없음) → (이름 없음) — 자동 회수를 하지 못했습니다',
  ])
  expect(deviceStatsText({ deviceReassigned: 3 })).toBe('대여자 변경: 3대 (자동 회수 0건)')
})

test('fetched devices get the kind of most devices with their name; known ones need no choice', () => {
  const unit = (num: number, oxy_name: string, oxy_rental_type: string | null) => ({
    num,
    oxy_number: `N${num}`,
    oxy_name,
    oxy_rental_type,
  })
  const registered = [
    unit(1, '포켓  P2', '0'),
    unit(2, '포켓 P2', '0'),
    unit(3, '포켓 P2', '1'),
    unit(4, '큰 것', null),
  ]
  const plan = planOxygenProductImport(
    [
      { productName: '포켓 P2', productNumber: 'N1 ' },
      { productName: '큰 것', productNumber: 'N4' },
      { productName: '큰 것', productNumber: '' },
    ],
    registered,
  )
  expect(plan).toEqual([
    { name: '포켓 P2', total: 1, newCount: 0, matchedType: '휴대용', type: '휴대용', locked: true },
    { name: '큰 것', total: 2, newCount: 1, matchedType: null, type: '가정용', locked: false },
  ])
  expect(planLines(plan)[0]).toBe('가져온 3개 중 산소발생기 **1개**가 새로 등록됩니다.')
})
