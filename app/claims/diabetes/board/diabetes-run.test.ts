import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ClaimTask } from '@bridge/index'
import type { DiabetesClaim } from '@bridge/server'
import { $dialog, $globalState, globalMessageSystem, session, type ConfirmOptions } from '@/core'
import type { ScreenName } from '@/core/dialogs/screens'
import { failureList } from '@/testing/failure-list'
import { fakeServer, networkError } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { claimBatch } from '../../batch/claim-batch'
import type { AutomationValidationResult } from '../../batch/run-check'
import { runDiabetesClaimAutomation } from './automation'
import { diabetesOrders } from './diabetes-orders'

/** The result of each screen; undefined if the user closes it. */
let answers: Partial<Record<ScreenName, (props: any) => unknown>>
vi.mock('@/core', async (original) => ({
  ...(await original<typeof import('@/core')>()),
  openScreen: async (name: ScreenName, props: object) => (await answers[name]?.(props)) ?? null,
}))

let claims: Map<number, DiabetesClaim[]>
let server: Parameters<typeof fakeServer>[0]
let asked: ReturnType<typeof fakeServer>
let tasks: ClaimTask[]
let questions: ConfirmOptions[]
let failures: object[]
let canceled: number[]
const offered = vi.fn()
const prewarmNhis = vi.fn(async () => ({ success: true }))

beforeEach(() => {
  const claim = (num: number): DiabetesClaim => ({
    num,
    status: '청구등록',
    name: `환자${num}`,
    number: '6001011234567',
    diabetes_date: '2026-01-02',
    diabetes_type: '제1형당뇨',
    insulin_type: '투여',
  })
  claims = new Map([11, 12, 13].map((order) => [order, [claim(order - 10)]]))
  ;[tasks, questions, failures, canceled] = [[], [], [], []]
  offered.mockClear()
  prewarmNhis.mockClear()
  globalMessageSystem.setUserId('staff')
  Object.assign($globalState, { company_certificate_id: '한빛', company_certificate_pw: 'pw' })
  answers = {
    'diabetes-run-patients': ({ initialSelection }) => (offered(initialSelection), [12, 11]),
    'run-check': () => ({ continues: true, without: [] }),
  }
  vi.useFakeTimers()
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.spyOn($dialog, 'confirm').mockImplementation(async (question) => (questions.push(question), 'ok'))
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  window.DesktopBridge = {
    isDesktop: true,
    getSentClaims: async () => [],
    prewarmNhis,
    startCrawling: async (task: ClaimTask) => (tasks.push(task), { success: true, outcome: 'done' }),
  } as never
  server = {
    'POST /getRentalList': () => ({ rentals: [...claims.keys()].map((num) => ({ num })), totalPages: 1 }),
    'GET /diabetesClaimData/:orderId': ({ orderId }) => ({ data: claims.get(Number(orderId)) }),
    'PUT /diabetesClaimStatus/:num': () => ({}),
    'POST /orderDetailsBatch': ({ orderIds }) => ({
      data: orderIds.map((orderId) => ({
        orderId,
        order: { is_canceled: canceled.includes(orderId) },
        products: [],
      })),
    }),
    'GET /getReturnOrders': () => ({ data: [] }),
    ...failureList(failures).answers,
  }
  asked = fakeServer(server)
})
afterEach(() => {
  session.number++
  vi.useRealTimers()
  vi.restoreAllMocks()
  localStorage.clear()
  window.DesktopBridge = undefined
})
const changes = () => asked.flatMap(([on, input]) => (on.startsWith('PUT') ? [input] : []))

test('a sent claim keeps its stage, and is sent again only after a question', async () => {
  await skipTimers(diabetesOrders.load())
  await skipTimers(runDiabetesClaimAutomation())
  const certificate = { certificateName: '한빛', cert_password: 'pw' }
  expect(prewarmNhis.mock.calls).toEqual([[{ type: 'diabetes-claim', ...certificate }]])
  expect(tasks.map(({ rental_info }) => rental_info.claim_data_id)).toEqual([1, 2])
  expect(tasks[0]).toMatchObject({
    type: 'diabetes-claim',
    files: [],
    products: [],
    sendAgain: false,
    client_info: { resident_num1: '600101', resident_num2: '1234567', diabetesDate: '20260102' },
  })
  expect(changes()).toEqual([
    { num: '1', status: '청구등록' },
    { num: '2', status: '청구등록' },
  ])
  expect(diabetesOrders.rows.map(({ sent }) => sent)).toEqual(['공단에 보냄', '공단에 보냄', ''])
  expect(globalMessageSystem.messages[0]).toMatchObject({
    title: '당뇨 청구 자동화 완료',
    text: '성공 2건 · 실패 0건',
  })

  const check = vi.fn(answers['run-check']!)
  answers['run-check'] = check
  await skipTimers(runDiabetesClaimAutomation())
  expect(offered.mock.calls).toEqual([[[11, 12, 13]], [[13]]])
  const { warnings } = check.mock.lastCall![0].validationResult as AutomationValidationResult
  expect(warnings.map(({ issues }) => issues[0].field)).toEqual(['접수', '접수'])
  expect(questions).toMatchObject([{ title: '이미 공단에 보낸 청구 2건' }])
  expect(tasks).toHaveLength(2)
})

test.each([
  ['before the run', '접수 확인됨'],
  ['before the run', '접수 여부 모름'],
  ['during the choice', '접수 확인됨'],
  ['during the check', '접수 확인됨'],
])(
  'if a colleague sends one of an order’s claims %s (%s), only the other one is sent',
  async (when, outcome) => {
    claims.get(11)!.push({ ...claims.get(11)![0], num: 4, continuous_glucose: true })
    await skipTimers(diabetesOrders.load())
    const sendAt = (moment: string) => {
      const failure_reason = `[diabetes-claim 1] ${outcome}`
      if (moment === when && !failures.length)
        failures.push({ patient_id: 11, failure_reason, created_at: '2026-03-02 10:00:00' })
    }
    const { 'diabetes-run-patients': choose, 'run-check': check } = answers
    answers['diabetes-run-patients'] = (props) => (sendAt('during the choice'), choose!(props))
    let checked: { patient: { id: number } }[] = []
    answers['run-check'] = (props) => {
      sendAt('during the check')
      checked = Object.values(props.validationResult as (typeof checked)[]).flat()
      return check!(props)
    }
    sendAt('before the run')
    await skipTimers(runDiabetesClaimAutomation())
    expect(offered.mock.calls).toEqual([[[11, 12, 13]]])
    expect([questions, tasks.map(({ rental_info }) => rental_info.claim_data_id)]).toEqual([[], [4, 2]])
    const other = checked.find(({ patient }) => patient.id === 4)
    expect(other).toMatchObject({ patient: { infoLabel: '2회 · 제1형당뇨 · 연속혈당전극' } })
  },
)

test('claims for sensors and for supplies are checked and sent separately', async () => {
  const [supplies] = claims.get(11)!
  claims.set(11, [{ ...supplies, num: 4, continuous_glucose: true, diabetes_date: null }, supplies])
  answers['run-check'] = ({ validationResult }) => ({
    continues: true,
    without: validationResult.errors.map(({ patient }: { patient: { id: number } }) => patient.id),
  })
  await skipTimers(diabetesOrders.load())
  await skipTimers(runDiabetesClaimAutomation())
  expect(tasks.map(({ rental_info }) => rental_info.claim_data_id)).toEqual([1, 2])
  claims.get(11)![0].diabetes_date = '2026-01-02'
  await skipTimers(runDiabetesClaimAutomation())
  expect(tasks.map(({ rental_info }) => rental_info.claim_data_id)).toEqual([1, 2, 4])
})

test('a stage that could not be saved is saved later, unless the claim is completed by then', async () => {
  await skipTimers(diabetesOrders.load())
  const store = server['PUT /diabetesClaimStatus/:num']
  server['PUT /diabetesClaimStatus/:num'] = () => {
    throw networkError()
  }
  await skipTimers(runDiabetesClaimAutomation())
  expect(claimBatch.patients[0].reason).toContain('다시 청구하지 마세요')
  server['PUT /diabetesClaimStatus/:num'] = store
  claims.get(12)![0].status = '청구완료'
  asked.splice(0)
  await skipTimers(diabetesOrders.load())
  expect(changes()).toEqual([{ num: '1', status: '청구등록' }])
  expect(tasks).toHaveLength(2)
})

test('the claim of a cancelled order is not sent, even if the user ignores the check', async () => {
  canceled = [12]
  await skipTimers(diabetesOrders.load())
  await skipTimers(runDiabetesClaimAutomation())
  expect(tasks.map(({ rental_info }) => rental_info.claim_data_id)).toEqual([1])
  expect(claimBatch.patients.map(({ reason }) => reason)).toEqual([
    undefined,
    expect.stringContaining('취소된 주문서입니다'),
  ])
})

test('visible orders are read first, and a batch run waits for all', async () => {
  const [one] = claims.get(11)!
  for (let order = 14; order < 44; order++) claims.set(order, [{ ...one, num: order - 10 }])
  server['POST /getRentalList'] = ({ params: { page, contentsSize } }) => ({
    rentals: [...claims.keys()].map((num) => ({ num })).slice((page - 1) * contentsSize, page * contentsSize),
    totalPages: Math.ceil(claims.size / contentsSize),
  })
  void diabetesOrders.load()
  await skipTimers(runDiabetesClaimAutomation())
  expect(offered.mock.calls[0][0]).toHaveLength(33)
  const order = asked.map(([on]) => on).filter((on) => !on.includes('Failure'))
  const lists = order.flatMap((on, at) => (on === 'POST /getRentalList' ? at : []))
  expect(lists).toEqual([0, 11])
  const read = asked
    .slice(0, 35)
    .flatMap(([on, input]) => (on.startsWith('GET /diabetes') ? input.orderId : []))
  expect(new Set(read).size).toBe(33)
})

test('claims that cannot be read keep their last known state', async () => {
  await skipTimers(diabetesOrders.load())
  let failures = 0
  server['GET /diabetesClaimData/:orderId'] = ({ orderId }) => {
    if (Number(orderId) === 11 || !failures++) throw networkError()
    return { data: [] }
  }
  await skipTimers(diabetesOrders.load())
  expect(diabetesOrders.rows.map(({ stage }) => stage)).toEqual(['청구등록', '미입력', '미입력'])
  expect([diabetesOrders.unread, diabetesOrders.left]).toEqual([1, 0])
})
