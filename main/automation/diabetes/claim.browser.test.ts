/*
 * Runs whole diabetes claims against a test portal and checks both the reported result and what
 * the portal has received. One portal serves all tests: each test builds a task for a month, sets
 * the portal's trouble or wording if needed, runs the task and reads the portal's saved and sent
 * lists. The tests cover complete claims, failures at several steps, continuing a saved claim and
 * sending again after an unclear answer. Settings and lists are reset before each test, and
 * different months keep the claims of the tests apart.
 */
import type { CrawlClientInfo, CrawlTask } from '@bridge'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { runTask, startTestPortal } from '../testing/test-portal'
import { diabetesClaim } from './claim'

/**
 * The mock call below is moved above the imports, so the function it uses must be hoisted as well.
 * Unless a test queues another answer, the reply is 1, which the resend test shows to mean not
 * sending.
 */
const askUser = vi.hoisted(() => vi.fn(async () => ({ response: 1 })))
vi.mock('../../ask-user', () => ({ askUser }))

let setup: Awaited<ReturnType<typeof startTestPortal>>
beforeAll(async () => void (setup = await startTestPortal()))
afterAll(() => setup.close())
beforeEach(() => {
  const words = { save: '저장되었습니다.', send: '전송이 완료되었습니다.' }
  // Replaces the settings that tests change, such as trouble and words.send, so that a failed test
  // does not pass its setup on to the next.
  Object.assign(setup.portal, { trouble: {}, largestFile: 1_000_000, words, missingFields: [] })
  // Empties the arrays in place, so they remain the same objects for whoever holds them. The list
  // of sign-ins is not cleared.
  setup.portal.saved.length = setup.portal.sent.length = 0
})

/** A claim as the order detail sends it. Each month has its own order. */
const claim = (
  month: number,
  changes: Partial<CrawlTask> = {},
  info: Partial<CrawlClientInfo> = {},
): CrawlTask => ({
  type: 'diabetes-claim',
  claimId: 'run-1',
  rental_info: { company_key: 32, order_id: month },
  client_info: {
    name: '홍길동',
    resident_num1: '600101',
    resident_num2: '1234567',
    diabetesDate: `2026-0${month}-05`,
    diabetesType: '제2형 당뇨',
    insulinType: '인슐린 미투여',
    doctorNumber: '11111',
    specialistNumber: '3333',
    diseaseCode: 'E11',
    bloodCount: 2,
    purchase_date: `20260${month}06`,
    use_start_date: `2026.0${month}.07`,
    payment_days: 90,
    ...info,
  },
  products: [
    { name: '검사지', product_name: '검사지', quantity: 4, barcode: 'ABC-1 (10002007)', price: 25_000 },
  ],
  ...changes,
})
const run = (task: CrawlTask) => runTask(diabetesClaim, task)

// The input mixes date styles, with dashes, without separators and with dots, and the portal must
// receive one dotted form on the claim screen. The amount is a product: 4 packs at 25,000 make
// 100,000.
test('a complete claim reaches the insurer with all fields and is sent once', async () => {
  const { portal, file } = setup
  const files = [file('처방전.pdf'), file('구입영수증.pdf')]
  const documents = {
    taxInvoice: '20260306-10000000-00000001',
    taxInvoiceDate: '2026-03-06',
    taxInvoiceAmount: 100_000,
    cashReceipt: 'C-77',
    cashReceiptDate: '20260306',
    cashReceiptAmount: '10000',
  }
  // The dot in this disease code must be gone on the portal, where E119 is expected.
  expect(await run(claim(3, { files }, { ...documents, diseaseCode: 'E11.9' }))).toEqual({
    success: true,
    claimSuccess: true,
    outcome: 'done',
    message: '당뇨소모성재료 청구등록이 완료되었습니다.',
    claimId: 'run-1',
  })
  expect(portal.sent).toHaveLength(1)
  // Fields not listed here are ignored, but the lists of products, documents and files must match
  // in length and order. The barcode's bracketed 10002007 is expected as 10002-007.
  expect(portal.sent[0]).toMatchObject({
    account: '한빛메디케어',
    fields: {
      sel_payClsfcCd: '당뇨병소모성재료',
      inp_sujinjaJuminNo1: '600101',
      inp_sujinjaJuminNo2: '1234567',
      inp_sujinjaNm: '홍길동',
      cal_mprsc_issue_dt_input: '2026.03.05',
      sel_bcbnf_recv_cond_type1: '제2형당뇨',
      sel_bcbnf_recv_cond_type2: '미투여',
      chk_bcbnf_recv_cond_type3_input_0: false,
      inp_pi_dr_lic_no: '11111',
      inp_bcbnf_recv_sick_sym: 'E119',
      inp_data_cnt13: '2',
      inp_data_cnt14: '',
      cal_buy_dd_input: '2026.03.06',
      cal_buy_dt_input: '2026.03.07',
      inp_pay_freq: '90',
    },
    products: [{ HSNHM_OX_PRDCT_CD: '10002-007', CASH_PRDCT_USE_QTY: '4', CASH_PRDCT_PRDCT_AMT: '100,000' }],
    documents: [
      {
        DOC_TYPE_CD: '전자세금계산서',
        TRST_DT: '20260306',
        DECS_DOC_NO: documents.taxInvoice,
        TRST_AMT: '100,000',
      },
      { DOC_TYPE_CD: '현금영수증', TRST_DT: '20260306', DECS_DOC_NO: 'C-77', TRST_AMT: '10,000' },
    ],
    files: [{ name: '처방전.pdf' }, { name: '구입영수증.pdf' }],
  })
})

// The quantity of 9 is not entered, but it still counts in the amount: 9 at 70,000 make 630,000.
// The serial number must be registered instead.
test('a sensor claim from the dashboard: other field names, a list without search, no quantity', async () => {
  const { portal } = setup
  const sensor = { name: '센서', product_name: '센서', quantity: 9, barcode: '10035-238', price: 70_000 }
  // The undefined purchase_date overwrites the default when the objects are spread, so the date
  // can only come from purchaseDate.
  const dashboard = {
    diabetesType: '1형',
    insulinType: '투여',
    purchase_date: undefined,
    purchaseDate: '2026-04-06',
    continuousGlucose: true,
    cgmMonitoringStartDate: '20260401',
    cgmWearingDays: 14,
    // A lookup without results stays open over the claim.
    doctorNumber: '77777',
  }
  const files = [setup.file('처방전.pdf')]
  expect(await run(claim(4, { products: [sensor], files }, dashboard))).toMatchObject({ success: true })
  expect(portal.sent[0]).toMatchObject({
    fields: {
      sel_bcbnf_recv_cond_type1: '제1형당뇨',
      chk_bcbnf_recv_cond_type3_input_0: true,
      inp_data_cnt13: '',
      cal_buy_dd_input: '2026.04.06',
      cal_util_term_fr_dt_input: '2026.04.01',
      inp_data_cnt03: '14',
    },
    products: [
      {
        HSNHM_OX_PRDCT_CD: '10035-238',
        CASH_PRDCT_USE_QTY: '',
        SERIAL: '등록됨',
        CASH_PRDCT_PRDCT_AMT: '630,000',
      },
    ],
    files: [{ name: '처방전.pdf' }],
  })
  // This list is not reset between tests, so a single entry after the claims so far shows that the
  // session is reused.
  expect(portal.signIns).toEqual(['한빛메디케어'])
})

const NO_MESSAGE = '저장되었다는 확인을 받지 못했습니다'
// Each case gives its title, the trouble set on the portal, the expected outcome, and a part of
// the step and of the reason. The outcome is refused where the portal itself says no, and not-sent
// where the run stops for lack of a confirmation, a correct screen or a session.
test.each([
  ['a refused save', { save: { say: '처방전 발행일을 입력하세요.' } }, 'refused', '저장 처리', '입력하세요'],
  [
    'a refusal while entering',
    { date: { say: '처방전 기간이 아닙니다. 접수할 수 없습니다.' } },
    'refused',
    '처방정보 입력',
    '없습니다',
  ],
  ['a save without an answer', { save: 'broken' }, 'not-sent', '저장 처리', NO_MESSAGE],
  [
    'another patient on the screen',
    { patient: { name: '김*수' } },
    'not-sent',
    '저장 처리',
    '수진자와 다릅니다',
  ],
  [
    'a value that the portal drops',
    { date: { clear: 'cal_buy_dt_input' } },
    'not-sent',
    '저장 처리',
    '사용개시일',
  ],
  ['a session that ends in the middle', { save: 'expired' }, 'not-sent', '저장 처리', '로그인'],
  [
    'a file that is too large',
    { upload: { say: '제한 용량을 초과하였습니다.' } },
    'refused',
    '파일 첨부',
    '초과',
  ],
] as const)(
  '%s is reported with step and reason, and nothing is sent',
  async (_, trouble, outcome, step, reason) => {
    const { portal, file } = setup
    portal.trouble = trouble
    const result = await run(claim(5, { files: [file('처방전.pdf')] }))
    expect(result).toMatchObject({ success: false, claimSuccess: false, outcome })
    expect(result.step).toContain(step)
    // The error must name the same step as the result, since the error text may be read without
    // the step field.
    expect(result.error).toContain(`[${result.step}]`)
    expect(result.error).toContain(reason)
    expect(portal.sent).toHaveLength(0)
  },
)

// Three runs work on the same claim: the first with a product that the portal does not list, the
// second with a field missing from the screen, the third without trouble. Only the third may send.
test('a saved claim is continued; a claim with an unknown product is not sent', async () => {
  const { portal } = setup
  const unknown = { name: '?', product_name: '?', quantity: 1, barcode: '99999', price: 1000 }
  const { products = [] } = claim(6)
  const result = await run(claim(6, { products: [unknown, ...products] }))
  expect(result).toMatchObject({ outcome: 'not-sent', step: '제품사용내역 등록' })
  expect(result.error).toContain("장비코드 '99999'")
  // The unknown product comes first and keeps its empty row, while the known one still goes into
  // the second row and is saved.
  expect(portal.saved.at(-1)?.products.map((row) => row.HSNHM_OX_PRDCT_CD)).toEqual(['', '10002-007'])
  expect(portal.sent).toHaveLength(0)

  portal.trouble = { save: 'lost' }
  portal.missingFields = ['inp_data_cnt13']
  expect(await run(claim(6))).toMatchObject({ outcome: 'not-sent', step: '검사 횟수 입력' })
  portal.trouble = {}
  portal.missingFields = []
  expect(await run(claim(6))).toMatchObject({ outcome: 'done' })
  // All saves must belong to one draft; a second draft would mean that a later run had started
  // over.
  expect(new Set(portal.saved.map(({ draft }) => draft)).size).toBe(1)
  // The product was already saved in the first run, so the later runs must not enter it a second
  // time.
  expect(portal.sent[0].products.filter((row) => row.PRDCT_NM)).toHaveLength(1)
})

test('a saved claim for sensors is not used for the strips of the same days', async () => {
  const { portal, file } = setup
  // Both claims share the order, the patient and the dates. Besides the sensor setting, only
  // claim_data_id and the files differ.
  const of = (num: number) => ({ rental_info: { ...claim(9).rental_info, claim_data_id: num } })
  const sensors = claim(9, { ...of(1), files: [file('처방전.pdf')] }, { continuousGlucose: true })
  // The refused upload leaves the sensor claim unsent, so it is still pending when the claim for
  // strips runs.
  portal.trouble = { upload: { say: '제한 용량을 초과하였습니다.' } }
  expect(await run(sensors)).toMatchObject({ outcome: 'refused' })
  portal.trouble = {}
  // The strips go first on purpose: they must not pick up the pending sensor claim, which is
  // finished afterwards.
  for (const task of [claim(9, of(2)), sensors]) expect(await run(task)).toMatchObject({ outcome: 'done' })
  // The order of sending shows in the sensor checkbox: false for the strips, then true for the
  // sensors.
  expect(portal.sent.map(({ fields }) => fields.chk_bcbnf_recv_cond_type3_input_0)).toEqual([false, true])
})

test('an unconfirmed claim needs a confirmation before it is sent again, also with corrected dates', async () => {
  const { portal } = setup
  // This text contains the words for receipt and completion, but says that the claim still has to
  // be transmitted. It must not pass as a confirmation.
  portal.words.send = '전송하셔야 접수가 완료됩니다.'
  const lost = await run(claim(7))
  expect(lost).toMatchObject({ outcome: 'unconfirmed', step: '최종 제출' })
  expect(lost.error).toContain('접수 여부 모름')
  expect(lost.error).toContain(portal.words.send)
  // The opposite case: a success message that also contains a word of refusal, about sending
  // again.
  portal.words.send = '정상적으로 전송되었습니다. 재전송은 불가합니다.'

  const corrected = { diabetesDate: '2026-07-04' }
  // The changed date must not hide that this claim was sent before. With the default answer 1
  // nothing is sent.
  expect(await run(claim(7, {}, corrected))).toMatchObject({ outcome: 'not-sent', alreadySent: true })
  // Answer 0 lets the run go on for this one time, and then the portal itself refuses the
  // duplicate.
  askUser.mockResolvedValueOnce({ response: 0 })
  const again = await run(claim(7, {}, corrected))
  expect(again).toMatchObject({ outcome: 'refused' })
  expect(again.error).toContain('같은 청구가 이미 접수되어 있습니다')
  // The first run did reach the portal although its answer was unclear, so the count stays at one.
  expect(portal.sent).toHaveLength(1)

  // Keeps the order of month 7 but has the dates of month 8. With sendAgain set on the task it is
  // sent, although no answer 0 is queued.
  const nextMonth = { ...claim(8), rental_info: claim(7).rental_info, sendAgain: true }
  expect(await run(nextMonth)).toMatchObject({ outcome: 'done' })
  // The second claim sent must carry the dates of the new month and not those of the earlier
  // claim.
  expect(portal.sent[1].fields.cal_buy_dt_input).toBe('2026.08.07')
})
