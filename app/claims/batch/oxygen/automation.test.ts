import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ClaimTask } from '@bridge/index'
import type { ListedOxygenClaim } from '@bridge/server'
import { $dialog, $globalState, CanceledError, session, type ConfirmOptions } from '@/core'
import type { ScreenName } from '@/core/dialogs/screens'
import { failureList } from '@/testing/failure-list'
import { fakeServer, refusal } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { claimBatch } from '../claim-batch'
import { startAutomation } from './automation'
import { runGroupClaims } from './groups-run'

/** The result of each screen; undefined if the user closes it. */
let answers: Partial<Record<ScreenName, (props: any) => unknown>>
vi.mock('@/core', async (original) => ({
  ...(await original<typeof import('@/core')>()),
  openScreen: async (name: ScreenName, props: object) => (await answers[name]?.(props)) ?? null,
}))

const base = {
  number: '5001011234567',
  status: '청구등록',
  receipt_type: '가정용',
  home_count: '2차',
  oxygen_date: '2026-01-02',
  start_date: '2026-01-02',
  end_date: '2026-12-31',
  home_start_date: '2026-02-01',
  home_end_date: '2026-02-28',
  tax_invoice: 'T',
  cash_receipt: 'C',
}
let claims: ListedOxygenClaim[]
let sent: { type: string; claimDataId: string; sentAt: number; confirmed: boolean }[]
let tasks: ClaimTask[]
let questions: string[]
let failures: object[]
let papers: { key: string; fileName: string }[]
/** Why the documents of an order cannot be listed. */
let listFault: Error | null
let returns: Record<string, object>
let orders: Record<string, object>
let press: (question: ConfirmOptions) => 'ok' | 'other' | null

beforeEach(() => {
  claims = ['김하늘', '이바다', '박소리'].map((name, index) => ({
    ...base,
    num: index + 1,
    order_id: index + 11,
    name,
  }))
  ;[tasks, sent, questions, failures] = [[], [], [], []]
  papers = [{ key: 'a', fileName: '처방전.pdf' }]
  listFault = null
  returns = {}
  orders = {}
  Object.assign($globalState, { company_certificate_id: '한빛', company_certificate_pw: 'pw' })
  press = () => 'ok'
  answers = {
    'run-patients': ({ patients, patientFilesMap }) => ({
      selectedPatientIds: patients.map(({ id }: { id: number }) => id),
      finalFilesMap: patientFilesMap,
    }),
    'run-check': () => ({ continues: true, without: [] }),
  }
  vi.useFakeTimers()
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.spyOn($dialog, 'alert').mockImplementation(async (_, title, text) => void questions.push(text ?? title))
  vi.spyOn($dialog, 'confirm').mockImplementation(async (question) => {
    questions.push(question.title)
    return press(question)
  })
  vi.stubGlobal('fetch', async (url: string) =>
    url.startsWith('fresh') ? new Response('%PDF-1.7'.padEnd(100)) : new Response('', { status: 403 }),
  )
  window.DesktopBridge = {
    isDesktop: true,
    getSentClaims: async () => sent,
    saveCrawlingFiles: async ({ files }: { files: { name: string }[] }) => ({
      success: true,
      files: files.map(({ name }) => ({ name, path: `/tmp/${name}` })),
    }),
    startCrawling: async (task: ClaimTask) => (tasks.push(task), { success: true, outcome: 'done' }),
  } as never
  let listings = 0
  fakeServer({
    'GET /getAllOxygenPatients': () => ({ data: claims }),
    'GET /oxygenClaimData/:orderId': ({ orderId }) => ({
      data: claims.filter(({ order_id }) => order_id === Number(orderId)),
      ...returns[orderId],
    }),
    'POST /orderDetailsBatch': ({ orderIds }) => ({
      data: orderIds.map((orderId) => ({ orderId, order: orders[orderId] ?? {}, products: [] })),
    }),
    'GET /getReturnOrders': () => ({ data: [] }),
    'GET /orderDetail/:id': () => ({ order: {}, products: [] }),
    'GET /oxygenSuspension/:orderId': () => ({ data: [] }),
    ...failureList(failures).answers,
    // URLs expire between the choice and the run.
    'GET /getOrderImage/:orderId': () => {
      if (listFault) throw listFault
      return {
        data: { images: papers.map((paper) => ({ ...paper, url: listings++ < 3 ? 'old' : 'fresh' })) },
      }
    },
    'POST /claimCrawlResult': () => ({}),
  })
})
afterEach(() => {
  session.number++
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  localStorage.clear()
  window.DesktopBridge = undefined
})
const claimed = () => tasks.map(({ rental_info }) => rental_info.claim_data_id)

test('chosen claims are sent with fresh URLs, except for those that changed meanwhile', async () => {
  answers['run-check'] = () => {
    claims[1] = { ...claims[1], status: '청구완료' }
    return { continues: true, without: [3] }
  }
  await skipTimers(startAutomation())
  expect(claimed()).toEqual([1])
  expect(tasks[0]).toMatchObject({
    type: 'oxygen-claim',
    files: ['/tmp/처방전.pdf'],
    sendAgain: false,
    scriptClaimId: 1,
    client_info: {
      resident_num1: '500101',
      homeBillingCount: '2차',
      homeOxygen: true,
      oxygenDate: '2026-01-02',
      mobileContractStartDate: '',
    },
  })
  expect(claimBatch.patients).toMatchObject([
    { status: 'success' },
    { status: 'skipped', reason: expect.stringContaining('청구완료') },
  ])
})

test('going back from the check keeps the choice, and a corrected patient is checked again', async () => {
  const shown: unknown[] = []
  let rounds = 0
  const choose = answers['run-patients']!
  answers['run-patients'] = (props) => (shown.push(props.initialSelection), choose(props))
  answers['run-check'] = async ({ validationResult, onEditOrder }) => {
    if (!rounds++) {
      papers.push({ key: 'b', fileName: '표준계약서.pdf' })
      await onEditOrder({ id: 1 })
      return { continues: false }
    }
    expect(validationResult.errors).toMatchObject([
      { patient: { id: 2 }, issues: [{ field: '주민등록번호' }] },
    ])
    claims = claims.map((claim) => ({ ...claim, number: base.number })).slice(0, 2)
    await onEditOrder({ id: 2 })
    expect([validationResult.errors, validationResult.warnings.length]).toEqual([[], 2])
    return { continues: true, without: [] }
  }
  claims[1].number = '500101'
  await skipTimers(startAutomation())
  expect(questions).toEqual([])
  expect(shown).toMatchObject([undefined, { selectedPatientIds: [1, 2, 3] }])
  // Documents added to the order during the check are sent too.
  expect(tasks[0].files).toEqual(['/tmp/처방전.pdf', '/tmp/표준계약서.pdf'])
  expect(claimed()).toEqual([1, 2])
})

test('no claim is sent for days after the return of its device or for a cancelled order, even if the user ignores the check', async () => {
  returns = {
    11: { rentalStatus: 2, retrievalDate: '2026-02-10' },
    12: { partialReturns: [{ kind: '가정용', returnDate: '2026-02-28' }] },
  }
  orders = { 13: { is_canceled: true } }
  let errors: object[] = []
  answers['run-check'] = ({ validationResult }) => {
    errors = [...validationResult.errors]
    return { continues: true, without: [] }
  }
  await skipTimers(startAutomation())
  expect(errors).toMatchObject([
    { patient: { id: 1 }, issues: [{ field: '기간오류' }] },
    { patient: { id: 3 }, issues: [{ message: '취소된 주문서입니다' }] },
  ])
  expect(claimed()).toEqual([2])
  expect(claimBatch.patients[0]).toMatchObject({
    status: 'skipped',
    reason: expect.stringContaining('기기 회수일(2026-02-10) 이후입니다'),
  })
})

test('missing documents and claims sent before need a confirmation', async () => {
  sent = [{ type: 'oxygen-claim', claimDataId: '2', sentAt: 0, confirmed: false }]
  // Another computer has sent this one.
  failures.push({ failure_reason: '[oxygen-claim 3] 접수 여부 모름', created_at: '2026-03-02 10:00:00' })
  vi.stubGlobal(
    'fetch',
    async () => new Response('<html>expired', { headers: { 'content-type': 'text/html' } }),
  )
  press = ({ title }) => (title.startsWith('첨부') ? null : 'ok')
  await skipTimers(startAutomation())
  expect(questions).toEqual(['이미 공단에 보낸 청구 2건', '첨부 파일 1건을 가져오지 못했습니다'])
  expect([claimed(), claimBatch.active]).toEqual([[], false])
  press = ({ other }) => (other ? 'other' : 'ok')
  await skipTimers(startAutomation())
  expect(tasks.map(({ sendAgain }) => sendAgain)).toEqual([false, true, true])
})

test('an order whose documents cannot be listed needs a confirmation, on the board and in groups', async () => {
  listFault = refusal(500)
  press = ({ title }) => (title.startsWith('첨부') ? null : 'ok')
  await skipTimers(startAutomation())
  await skipTimers(runGroupClaims([{ id: 1 }]))
  expect(questions).toEqual([
    '첨부 파일 3건을 가져오지 못했습니다',
    '청구 자동화 시작',
    '첨부 파일 1건을 가져오지 못했습니다',
  ])
  expect(claimed()).toEqual([])
})

test('a user who ends the wait for the documents sends nothing, and sees no further dialog', async () => {
  answers['run-check'] = () => {
    listFault = new CanceledError({ url: '' })
    return { continues: true, without: [] }
  }
  vi.stubGlobal('fetch', async () => new Response('%PDF-1.7'.padEnd(100)))
  await skipTimers(startAutomation())
  expect([claimed(), claimBatch.active]).toEqual([[], false])
  answers['run-patients'] = vi.fn()
  await skipTimers(startAutomation())
  expect(answers['run-patients']).not.toHaveBeenCalled()
  expect(questions).toEqual([])
})

test('the claims of one patient are sent in the order of their use', async () => {
  claims[2] = {
    ...claims[0],
    num: 3,
    home_count: '1차',
    home_start_date: '2026-01-02',
    home_end_date: '2026-01-31',
  }
  await skipTimers(startAutomation())
  expect(claimed()).toEqual([3, 1, 2])
})

test('groups send only claims that still wait, each once', async () => {
  claims[0].patient_type = '기초'
  claims[1].suspension_action = '중지'
  const row = (id: number) => ({ id, status: '청구등록' })
  await skipTimers(runGroupClaims([row(1), row(2), row(3), row(3)]))
  expect(claimed()).toEqual([3])
  expect(tasks[0].client_info?.oxygenDate).toBe('20260102')
  expect(questions[0]).toBe('청구 자동화 시작')
  await skipTimers(runGroupClaims([row(1)]))
  expect(questions.at(-1)).toMatch(/^선택된 환자 중 청구 대기 상태/)
})
