// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { $dialog, $globalState, $toast } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { toSearchRow } from './answers'
import { assistiveProducts } from './papers'
import { useIntake, type Intake } from './useIntake'

let scope: EffectScope
let intake: Intake
beforeEach(() => {
  vi.useFakeTimers()
  Object.assign($globalState, { company_key: 43 })
  vi.spyOn($toast, 'success').mockImplementation(() => {})
  scope = effectScope()
  intake = scope.run(useIntake)!
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})
const soon = () => vi.advanceTimersByTime(420)

const client = toSearchRow({
  id: 7,
  name: '박가람',
  number: 'L0012345678',
  type: '급여',
  target: '기초',
  phone1: '01011112222',
  phone2: '01033334444',
  address: '경기도 수원시 보기로 1',
})
function pickClient() {
  intake.startIntake()
  intake.selectRegistrationType(false)
  soon()
  intake.selectPatient(client)
  soon()
}

test('the steps depend on the case, and going back cancels the move to the next step', () => {
  pickClient()
  expect([intake.currentStep, intake.answers.eligibility]).toEqual(['step1n', 'basic'])
  intake.nextStep()
  intake.selectPurchaseType('assistive')
  soon()
  intake.selectEligibility('general')
  soon()
  expect(intake.steps.map(({ label }) => label).join()).toBe('등록,검색,정보,항목,자격,품목,서류,완료')
  const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
  intake.selectAssistiveProduct(assistiveProducts[0])
  soon()
  expect([alert.mock.calls.length, intake.currentStep]).toEqual([1, 'step3a'])
  intake.selectAssistiveProduct(assistiveProducts[3])
  intake.prevStep()
  soon()
  expect(intake.currentStep).toBe('step3')
  intake.selectEligibility('medical')
  intake.resetAll()
  soon()
  expect([intake.currentStep, intake.answers.purchaseType]).toEqual(['start', null])
})

test('a new customer keeps no details of a client selected before', () => {
  pickClient()
  Object.assign(intake.answers.newPatient, { name: '오새롬', zipCode: '16201', addressDetail: '2층' })
  intake.jumpToStep(0)
  intake.selectRegistrationType(true)
  expect(intake.answers).toMatchObject({ selectedPatient: null, eligibility: null })
  expect(Object.values(intake.answers.newPatient).filter(Boolean)).toEqual(['오새롬', '2층'])
})

const stored = {
  id: 3,
  name: '임기영',
  isNew: true,
  purchaseType: 'oxygen',
  eligibility: 'basic',
  assistiveProduct: '',
}
const ticked = { prescription: 'ready', id: 'ready', benefitApp: 'missing' }
test.each([
  ['an object', ticked],
  ['JSON', JSON.stringify(ticked)],
])('document statuses stored as %s are restored, and reset when the case changes', (_, documents) => {
  intake.loadHistory({ ...stored, documents })
  expect([intake.readyCount, intake.missing.length]).toEqual([2, 4])
  intake.prevStep()
  expect([intake.currentStep, intake.readyCount]).toEqual(['step4', 2])
  intake.prevStep()
  intake.selectEligibility('basic')
  soon()
  expect(intake.readyCount).toBe(2)
  intake.prevStep()
  intake.selectEligibility('general')
  soon()
  expect([intake.readyCount, intake.currentDocList.length]).toEqual([0, 5])
})

test('a consultation is saved once, and its late response does not mark the next one as saved', async () => {
  const answer: (() => void)[] = []
  const asked = fakeServer({
    'POST /intake/list': () => ({ data: [] }),
    'POST /intake/save': () => new Promise<void>((resolve) => answer.push(resolve)),
  })
  const saved = () => asked.filter(([on]) => on === 'POST /intake/save').map(([, sent]) => sent.patientName)
  const tell = () => vi.advanceTimersByTimeAsync(0)
  intake.loadHistory(stored)
  void intake.saveRecord()
  void intake.saveRecord()
  await tell()
  intake.resetAll()
  intake.loadHistory({ ...stored, name: '다음 손님', isNew: false })
  answer[0]()
  await tell()
  expect([saved(), intake.isSaved]).toEqual([['임기영'], false])
  void intake.saveRecord()
  await tell()
  answer[1]()
  await tell()
  await intake.saveRecord()
  expect([saved(), intake.isSaved]).toEqual([['임기영', '다음 손님'], true])
  expect(asked.at(-1)![1]).not.toHaveProperty('recipientId')
})

const kept = {
  id: 7,
  name: '박가람',
  type: '비급여',
  number: '',
  phone1: '01011112222',
  customer_type: '일반',
}
test.each([
  ['an ordinary client', kept, '010-9999-0000', ''],
  ['a benefit client', { ...kept, type: '급여' }, undefined, 'info'],
  ['a client whom a colleague has renamed', { ...kept, name: '박가랑' }, undefined, 'warning'],
])('a corrected telephone of %s', async (_, found, phone1, told) => {
  const toasts = (['info', 'warning'] as const).map((kind) =>
    vi.spyOn($toast, kind).mockImplementation(() => {}),
  )
  const asked = fakeServer({
    'GET /getClients/:companykey': ({ search }) => ({
      recipients: found.name.includes(String(search)) ? [found] : [],
      total_count: 1,
    }),
    'PUT /updateRecipient': () => {},
    'POST /intake/save': () => {},
  })
  intake.selectPatient(toSearchRow(kept))
  intake.answers.newPatient.phone = '010-9999-0000'
  await intake.saveRecord()
  expect(asked.find(([on]) => on === 'PUT /updateRecipient')?.[1].phone1).toBe(phone1)
  expect(toasts.map(({ mock }) => mock.calls.length)).toEqual([
    told === 'info' ? 1 : 0,
    told === 'warning' ? 1 : 0,
  ])
})

test('a client stored late does not open the order page after the user has left', async () => {
  let answer = () => {}
  fakeServer({
    'GET /getClients/:companykey': () => ({ recipients: [kept], total_count: 1 }),
    'PUT /updateRecipient': () => new Promise<void>((resolve) => (answer = resolve)),
  })
  intake.selectPatient(toSearchRow(kept))
  intake.answers.newPatient.phone = '010-9999-0000'
  const going = intake.goToEstimate()
  await vi.advanceTimersByTimeAsync(0)
  scope.stop()
  answer()
  await going
  expect(sessionStorage.getItem('intakeToOrder')).toBeNull()
})

test('a refused consultation can be saved again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
  fakeServer({
    'POST /intake/list': () => ({ data: [] }),
    'POST /intake/save': () => {
      throw refusal(400, '고객명을 입력해주세요.')
    },
  })
  intake.loadHistory(stored)
  await intake.saveRecord()
  expect(alert.mock.calls[0].join()).toContain('고객명을 입력해주세요.')
  expect([intake.isSaved, intake.isSaving]).toEqual([false, false])
})
