/*
 * Runs the steps of `claimSubmission` with spied dialogs and a fake server, and judges them by the
 * questions asked and the job passed to `claimRun.send`. Most tests use plain objects for order,
 * claim and documents, holding just what the step reads before it ends. An answer of null acts
 * like a closed dialog and ends a step at that question.
 */
import { expect, test, vi } from 'vitest'
import { claimRun } from '@/claims'
import { $dialog } from '@/core'
import { lineOfStored } from '@/core/order/line-sources'
import { fakeServer } from '@/testing/fake-server'
import { fieldsOf } from '../../shared/order-fields'
import type { OrderEditor } from '../record/order-editor'
import { claimSubmission } from './submit-claim'
import { useClaim, type Claim } from './useClaim'
import type { Documents } from './useDocuments'

/**
 * Typed and stored content are equal by default, so no question about saving comes up unless
 * `more` makes them differ. `save` resolves to false, as if saving had failed.
 */
const storedOrder = (more: object = {}) =>
  ({
    id: 1,
    kind: 'oxygen',
    fields: fieldsOf({}),
    stored: {},
    lines: [],
    storedLines: [],
    load: vi.fn(),
    save: vi.fn(async () => false),
    ...more,
  }) as unknown as OrderEditor

const strips = (quantity: number) => lineOfStored({ name0: '당뇨용품', name3: '검사지', quantity })

test.each([
  ['quantity', { lines: [strips(6)], storedLines: [strips(4)] }],
  ['date', { fields: fieldsOf({ rental_start: '2026-03-02' }) }],
])('an unsaved %s is saved before the claim is sent', async (_, typed) => {
  // Spies stay in place between the tests here, so `mockClear` drops the calls of earlier ones
  // before `lastCall` is read.
  const question = vi.spyOn($dialog, 'confirm').mockClear().mockResolvedValue('ok')
  const order = storedOrder({ kind: 'diabetes', ...typed })
  const claim = { kind: 'diabetes', latest: { num: 3 }, claims: [{ num: 3 }] } as unknown as Claim
  // The documents can be an empty object because the failed save must end the step before it reads
  // them.
  await claimSubmission(order, claim, {} as Documents, () => {}).sendClaim()
  expect(question.mock.lastCall![0].title).toBe('저장하지 않은 내용이 있습니다')
  expect(order.save).toHaveBeenCalled()
})

test('if the documents cannot be loaded, no step continues without a confirmation', async () => {
  const question = vi.spyOn($dialog, 'confirm').mockClear().mockResolvedValue(null)
  const documents = { phase: 'failed', load: vi.fn(), selected: [], files: [] } as unknown as Documents
  const claim = { kind: 'oxygen', latest: { num: 3 }, claims: [] } as unknown as Claim
  const steps = claimSubmission(storedOrder(), claim, documents, () => {})
  // One step after the other, so each finds the list still failed, tries to load it again and asks
  // for itself. The titles also prove that no further question follows once this one is closed.
  for (const step of Object.values(steps)) await step()
  const titles = question.mock.calls.map(([{ title }]) => title)
  expect(titles).toEqual(Array(3).fill('청구 서류 목록을 불러오지 못했습니다'))
  expect(documents.load).toHaveBeenCalledTimes(3)
})

test('the last question names the patient and the claim', async () => {
  const question = vi.spyOn($dialog, 'confirm').mockClear().mockResolvedValue(null)
  // Claim 5 is the one still open, so the question must describe it. The pattern below also fixes
  // the order: patient, title of the claim, then its period of use.
  const claims = [
    { num: 5, status: '청구등록', home_count: '5차', home_start_date: '2026-12-01' },
    { num: 4, status: '청구완료', home_count: '4차' },
  ]
  fakeServer({
    'GET /oxygenSuspension/:orderId': () => ({ data: [] }),
    'GET /automationFailure': () => ({ data: { failures: [] } }),
  })
  const order = storedOrder()
  order.fields.name = '김하늘'
  const documents = { phase: 'ready', selected: [] } as unknown as Documents
  const read = async () => claims
  const claim = {
    kind: 'oxygen',
    latest: claims[0],
    claims,
    openRejects: [],
    sentOf() {},
    check: () => [],
    read,
  }
  await claimSubmission(order, claim as unknown as Claim, documents, () => {}).sendClaim()
  expect(question.mock.lastCall![0].html).toMatch(/김하늘.*가정용 5차.*사용기간: 가정용 2026-12-01/)
})

test('a claim whose use is over is proposed before one that was created ahead', async () => {
  const choice = vi.spyOn($dialog, 'form').mockResolvedValue(null)
  const ofMonth = (num: number, end: string) => ({
    num,
    status: '청구등록',
    home_count: `${num}차`,
    home_end_date: end,
  })
  // Claim 5 is the newest, but its use ends in 2999, so it ranks 2. The other two have ended and
  // rank 1, and the stable sort keeps 4 before 3. That gives 4, 3, 5.
  const claims = [ofMonth(5, '2999-12-31'), ofMonth(4, '2026-02-28'), ofMonth(3, '2026-01-31')]
  const documents = { phase: 'ready', selected: [] } as unknown as Documents
  const claim = { kind: 'oxygen', latest: claims[0], claims, sentOf() {}, read: async () => claims }
  await claimSubmission(storedOrder(), claim as unknown as Claim, documents, () => {}).sendClaim()
  expect(choice.mock.lastCall![1]).toMatchObject({ claims: [{ num: 4 }, { num: 3 }, { num: 5 }] })
})

test('the last question names a cancellation, and the eligibility that a colleague has changed meanwhile', async () => {
  const question = vi.spyOn($dialog, 'confirm').mockClear().mockResolvedValue(null)
  const device = { assistance_device_category: '1704 전동휠체어 가군', actual_purchase_amount: '2450000' }
  // The two amounts add up to the purchase price: 2,124,000 + 326,000 = 2,450,000. For 기초 the
  // expected split is 2,360,000 + 90,000, the same total, so only the eligibility makes the stored
  // amounts wrong.
  const row = { num: 5, status: '청구등록', ...device, claim_amount: '2124000', personal_amount: '326000' }
  // The handler below reads this variable at each request, so a later assignment acts like a
  // change made on another computer.
  let recipientCustomerType = '일반'
  fakeServer({
    'GET /assistanceClaimData/:orderId': () => ({ data: [row], recipientCustomerType }),
    'GET /automationFailure': () => ({ data: { failures: [] } }),
    'GET /claimReject/:orderId': () => ({ data: [] }),
    'GET /checkReturnStatus/:orderId': () => ({ isReturned: false }),
    'GET /getReturnOrders': () => ({ data: [] }),
  })
  const lines = [lineOfStored({ name3: '전동휠체어' })]
  const stored = { is_canceled: true }
  const order = storedOrder({ kind: 'assistance', onSaving() {}, lines, storedLines: lines, stored })
  const documents = { phase: 'ready', selected: [], files: [], ticked: new Set() } as unknown as Documents
  // The real `useClaim` is needed here, since its findings are under test. It starts loading by
  // itself, hence the wait.
  const claim = useClaim(order, documents)
  await vi.waitFor(() => expect(claim.phase).toBe('ready'))
  // No finding about amounts yet: they fit the eligibility 일반 that was loaded first.
  expect(claim.findings.map(({ text }) => text)).toEqual(['취소된 주문서입니다'])
  recipientCustomerType = '기초'
  // The loaded claim still knows 일반. The message about 기초 can only appear if the step reads the
  // claim data again before its last question.
  await claimSubmission(order, claim, documents, () => {}).sendClaim()
  expect(question.mock.lastCall![0].html).toContain('취소된 주문서입니다')
  expect(question.mock.lastCall![0].html).toContain('자격유형(기초)으로 계산한 금액(2,360,000·90,000)')
})

const [forSensors, forSupplies] = [
  { num: 4, status: '위임내역등록', continuous_glucose: true },
  { num: 3, status: '위임내역등록' },
]
// Both answers reserve the claim for supplies: two computers may give them at the same moment.
test.each([
  ['the user wants that', [forSensors, forSupplies], 'ok', { id: 3, others: [4] }, true],
  ['not if the user declines', [forSensors, forSupplies], 'other', { id: 3, others: [] }, false],
  ['unasked if there is nothing else to delegate', [forSensors], null, { id: 4, others: [] }, true],
] as const)('a delegation covers sensors: %s', async (_, claims, answer, sent, diabetesSensor) => {
  vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
  // Nothing is sent to the portal: the spy ends the run at once and keeps the job for the checks
  // below.
  const send = vi.spyOn(claimRun, 'send').mockClear().mockResolvedValue({ outcome: 'given-up' })
  fakeServer({
    'GET /automationFailure': () => ({ data: { failures: [] } }),
    'GET /diabetesClaimData/:orderId': () => ({ data: [...claims] }),
  })
  const documents = { phase: 'ready', selected: [{}, {}] } as unknown as Documents
  const claim = { kind: 'diabetes', latest: claims[0], claims, sentOf() {}, read: async () => claims }
  const order = storedOrder({ kind: 'diabetes' })
  await claimSubmission(order, claim as unknown as Claim, documents, () => {}).registerDelegation()
  const [job] = send.mock.lastCall!
  // If the user agrees, claim 3 is the `id` and the sensor claim 4 goes along in `others`; if not,
  // `others` must be empty. With claim 4 alone it becomes the `id` itself, and the null answer
  // doesn't matter because no question is needed.
  expect(job).toMatchObject(sent)
  // `diabetesSensor` is not part of the job but of what `read` returns, so it has to be read
  // separately.
  expect(await job.read()).toMatchObject({ info: { diabetesSensor } })
})
