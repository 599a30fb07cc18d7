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
// There is no component here, so an effect scope stands in for one: stopping it ends the effects
// of the composable. Fake timers are set first, so that each timer that `useIntake` starts is
// already a fake one.
beforeEach(() => {
  vi.useFakeTimers()
  Object.assign($globalState, { company_key: 43 })
  vi.spyOn($toast, 'success').mockImplementation(() => {})
  scope = effectScope()
  intake = scope.run(useIntake)!
})
// Session storage outlives the scope, so anything that one test leaves there would reach the next.
afterEach(() => {
  scope.stop()
  sessionStorage.clear()
  vi.useRealTimers()
  vi.restoreAllMocks()
})
/**
 * A choice moves to the next step only after a delay. This lets the delay pass.
 */
const soon = () => vi.advanceTimersByTime(420)

/**
 * The class of this client is in `target`: 기초 becomes the eligibility `basic` when the client is
 * selected.
 */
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
/**
 * Ends on `step1n` with the details of the client filled in. Each choice needs its own `soon`,
 * because the step changes only then.
 */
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
  // A known client and an assistive device give the longest list, eight steps, with both the
  // search and the product step in it.
  expect(intake.steps.map(({ label }) => label).join()).toBe('등록,검색,정보,항목,자격,품목,서류,완료')
  const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
  // The first group is not supported: the user is told so, and the step stays where it is.
  intake.selectAssistiveProduct(assistiveProducts[0])
  soon()
  expect([alert.mock.calls.length, intake.currentStep]).toEqual([1, 'step3a'])
  // Group 3, the hearing aids, is supported, so a move to the documents is now waiting. Going back
  // must cancel it, or `soon` would leave the user on a later step than `step3`.
  intake.selectAssistiveProduct(assistiveProducts[3])
  intake.prevStep()
  soon()
  expect(intake.currentStep).toBe('step3')
  // The same for a reset: the move that this choice started must not pull the emptied consultation
  // away from `start`.
  intake.selectEligibility('medical')
  intake.resetAll()
  soon()
  expect([intake.currentStep, intake.answers.purchaseType]).toEqual(['start', null])
})

test('a new customer keeps no details of a client selected before', () => {
  pickClient()
  // These values replace those of the client. The typed name and address detail survive the switch
  // to a new customer, while the number, the telephones and the address of the client go, and the
  // zip code goes with the address.
  Object.assign(intake.answers.newPatient, { name: '오새롬', zipCode: '16201', addressDetail: '2층' })
  intake.jumpToStep(0)
  intake.selectRegistrationType(true)
  expect(intake.answers).toMatchObject({ selectedPatient: null, eligibility: null })
  expect(Object.values(intake.answers.newPatient).filter(Boolean)).toEqual(['오새롬', '2층'])
})

/**
 * A new customer with oxygen and `basic`, which makes six required documents.
 */
const stored = {
  id: 3,
  name: '임기영',
  isNew: true,
  purchaseType: 'oxygen',
  eligibility: 'basic',
  assistiveProduct: '',
}
/**
 * Two of the six are ready. One is marked as missing and three have no status at all, which counts
 * as missing too: 6 - 2 = 4.
 */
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
  // Choosing the same eligibility again leaves the case as it was, so both marks stay.
  intake.selectEligibility('basic')
  soon()
  expect(intake.readyCount).toBe(2)
  intake.prevStep()
  // `general` needs no claim form, so five of the six documents remain. This is another case, and
  // it starts with nothing ready.
  intake.selectEligibility('general')
  soon()
  expect([intake.readyCount, intake.currentDocList.length]).toEqual([0, 5])
})

test('a consultation is saved once, and its late response does not mark the next one as saved', async () => {
  // Collects the resolvers of the save requests in the order they were sent, so the test decides
  // when each response arrives.
  const answer: (() => void)[] = []
  const asked = fakeServer({
    'POST /intake/list': () => ({ data: [] }),
    'POST /intake/save': () => new Promise<void>((resolve) => answer.push(resolve)),
  })
  const saved = () => asked.filter(([on]) => on === 'POST /intake/save').map(([, sent]) => sent.patientName)
  // Advancing by no time at all still lets pending promises go on.
  const tell = () => vi.advanceTimersByTimeAsync(0)
  intake.loadHistory(stored)
  void intake.saveRecord()
  // The first request is still waiting for its response, so this second call must send nothing.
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
  // A call after a successful save sends nothing either, so the list of saved names still has two
  // entries.
  await intake.saveRecord()
  expect([saved(), intake.isSaved]).toEqual([['임기영', '다음 손님'], true])
  expect(asked.at(-1)![1]).not.toHaveProperty('recipientId')
})

/**
 * The number is complete, and a complete number is never replaced. A case that corrects the number
 * therefore has to blank it first.
 */
const card = {
  id: 7,
  name: '박가람',
  type: '비급여',
  number: '480302-1000009',
  phone1: '01011112222',
  phone2: '010-3333-4444',
  address: '수원시 보기로 1',
  address_detail: '2층',
  customer_type: '산소',
  sub_type: '기초',
}
/**
 * Serves the card as the server has it now, with `stored` laid over it; the intake may have
 * selected it in an earlier state. The filter by name matters: a client who has been renamed is no
 * longer found under the old name. Questions are answered with "ok" unless a test says otherwise.
 */
function serve(stored: object) {
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  const info = vi.spyOn($toast, 'info').mockImplementation(() => {})
  const asked = fakeServer({
    'GET /getClients/:companykey': ({ search }) => ({
      recipients: [{ ...card, ...stored }].filter(({ name }) => name.includes(String(search))),
    }),
    'PUT /updateRecipient': () => {},
    'POST /intake/save': () => {},
  })
  return {
    question,
    info,
    sent: (on: string) => asked.filter(([path]) => path === on).map(([, body]) => body),
  }
}

/**
 * The new address comes with a blank detail, so the detail of the old address must be removed from
 * the card and not kept.
 */
const [phone, moved] = [
  { phone: '010-9999-0000' },
  { address: '오산시 1', zipCode: '18101', addressDetail: '' },
]
// Each row gives what differs on the card, what is typed, the fields expected in the update, and
// the chosen eligibility. Null means that nobody is asked and the card stays. The purchase type is
// `diabetes` throughout, so a 일반 card with `medical` becomes 당뇨 · 의료급여. The oxygen card keeps its
// category, and there `medical` comes out as the class it already has.
test.each([
  ['another telephone', {}, phone, { phone1: '010-9999-0000' }],
  ['another address', {}, moved, { address: '오산시 1', address_num: '18101', address_detail: null }],
  [
    'a first resident number',
    { number: '' },
    { residentNumber: '4803021000009' },
    { number: '4803021000009' },
  ],
  [
    'an eligibility',
    { customer_type: '일반', sub_type: '일반' },
    {},
    { customer_type: '당뇨', sub_type: '의료급여' },
    'medical',
  ],
  ['"일반"', {}, {}, null, 'general'],
  ['a class that oxygen cards call otherwise', {}, {}, null, 'medical'],
  ['the same telephone without hyphens', { phone1: '010-1111-2222' }, { phone: '01011112222' }, null],
  ['the telephone of the guardian', {}, { phone: '010 3333 4444' }, null],
  ['another guardian', {}, { guardianPhone: '010-9999-0000' }, null],
  ['blank answers', {}, { residentNumber: '', address: '', addressDetail: ' ' }, null],
  ['a masked number', {}, { residentNumber: '480302-1******' }, null],
  ['another name', {}, { ...phone, name: '박가을' }, null],
  ['another number', {}, { ...phone, residentNumber: '500302-2000009' }, null],
])('%s on a card', async (_, stored, typed, corrected, eligibility = '') => {
  const { question, sent } = serve(stored)
  // The intake selects the card in the same state as the server has it, so any difference comes
  // from the answers below.
  intake.selectPatient(toSearchRow({ ...card, ...stored }))
  // `Object.assign` ignores an empty string, so rows without an eligibility keep the one that was
  // filled in from the card.
  Object.assign(intake.answers, { purchaseType: 'diabetes' }, eligibility && { eligibility })
  Object.assign(intake.answers.newPatient, typed)
  await intake.saveRecord()
  expect(question).toHaveBeenCalledTimes(corrected ? 1 : 0)
  expect(sent('PUT /updateRecipient')).toEqual(corrected ? [expect.objectContaining(corrected)] : [])
  // The consultation is stored once in each row, whether the card changes or not.
  expect(sent('POST /intake/save')).toHaveLength(1)
})

test('an old consultation offers only what is changed in it, and once', async () => {
  // The card has a new address and telephone since the consultation. The user changed neither of
  // them here, so they must not be offered as corrections.
  const { question, sent } = serve({ address: '오산시 1', phone1: '010-5555-6666' })
  const { address, phone1, number } = card
  intake.loadHistory({
    id: 3,
    name: card.name,
    recipientId: 7,
    address,
    phone: phone1,
    residentNumber: number,
  })
  await intake.saveRecord()
  // The detail belongs to the address in the consultation, but the card now has another one.
  // `correct` therefore drops it, and no difference is left to ask about.
  intake.answers.newPatient.addressDetail = '3층'
  await intake.goToEstimate()
  expect(question).not.toHaveBeenCalled()

  intake.loadHistory({
    id: 3,
    name: card.name,
    recipientId: 7,
    address,
    phone: phone1,
    residentNumber: number,
  })
  // The user declines this time. Opening the order page afterwards must not ask the same question
  // again.
  question.mockResolvedValue(null)
  intake.answers.newPatient.phone = '010-9999-0000'
  await intake.saveRecord()
  await intake.goToEstimate()
  expect(question).toHaveBeenCalledOnce()
  // The addresses differ as well, but only the telephone was changed in this consultation, so only
  // that is listed.
  expect(question.mock.calls[0][0].html).not.toContain('주소')
  expect([sent('PUT /updateRecipient').length, sent('POST /intake/save').length]).toEqual([0, 2])
})

test('the number of another client can be corrected before anything is saved', async () => {
  const { question, sent } = serve({ number: '' })
  // Client 8 already has the number that is typed for client 7, whose own card has none.
  const found = fakeServer({
    'GET /getClients/:companykey': () => ({
      recipients: [
        { ...card, number: '' },
        { ...card, id: 8, name: '오새롬' },
      ],
    }),
  })
  intake.selectPatient(toSearchRow({ ...card, number: '' }))
  intake.answers.newPatient.residentNumber = card.number
  // The user agrees to correct the card but not to share the number. `updateClient` then returns
  // false, which stops the save.
  question.mockResolvedValueOnce('ok').mockResolvedValueOnce(null)
  await intake.saveRecord()
  expect(question.mock.calls.map(([{ title }]) => title)).toEqual([
    '고객 카드도 수정할까요?',
    '같은 번호의 고객이 있습니다',
  ])
  // Paths that start with "P" are the PUT and POST requests, so neither the card nor the
  // consultation has been sent.
  expect([
    intake.isSaved,
    sent('POST /intake/save').length,
    found.some(([on]) => on.startsWith('P')),
  ]).toEqual([false, 0, false])
})

test.each([
  ['a benefit client', { type: '급여' }, '급여 고객'],
  ['a client whom a colleague has renamed', { name: '박가랑' }, '바뀌었거나'],
])('the card of %s stays as it is', async (_, stored, told) => {
  const { question, info, sent } = serve(stored)
  // The intake has the plain card, and only the server has the changed one. The benefit client is
  // found but not edited here; the renamed one is not found at all, hence the two different
  // messages.
  intake.selectPatient(toSearchRow(card))
  Object.assign(intake.answers.newPatient, phone)
  await intake.saveRecord()
  expect(info.mock.calls.join()).toContain(told)
  expect([question.mock.calls.length, sent('PUT /updateRecipient').length]).toEqual([0, 0])
})

test('a client stored late does not open the order page after the user has left', async () => {
  let answer = () => {}
  fakeServer({
    'GET /getClients/:companykey': () => ({ recipients: [card] }),
    'PUT /updateRecipient': () => new Promise<void>((resolve) => (answer = resolve)),
  })
  intake.selectPatient(toSearchRow(card))
  intake.answers.newPatient.phone = '010-9999-0000'
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  const going = intake.goToEstimate()
  // Lets the search and the question pass, so that the update is under way when the scope stops.
  await vi.advanceTimersByTimeAsync(0)
  scope.stop()
  answer()
  await going
  // This entry hands the consultation to the order page. Without it, the move has been given up.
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
  // Neither saved nor saving is the state before the attempt, from which another save can start.
  expect([intake.isSaved, intake.isSaving]).toEqual([false, false])
})
