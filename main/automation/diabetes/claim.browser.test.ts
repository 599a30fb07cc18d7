import type { CrawlClientInfo, CrawlTask } from '@bridge'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { portalSurroundings, runTask } from '../testing/portal/surroundings'
import { diabetesClaim } from './claim'

const askUser = vi.hoisted(() => vi.fn(async () => ({ response: 1 })))
vi.mock('../../ask-user', () => ({ askUser }))

let around: Awaited<ReturnType<typeof portalSurroundings>>
beforeAll(async () => void (around = await portalSurroundings()))
afterAll(() => around.close())
beforeEach(() => {
  Object.assign(around.portal, { trouble: {}, largestFile: 1_000_000 })
  around.portal.saved.length = around.portal.sent.length = 0
})

/** A claim as the order detail sends it, of a month and an order of its own. */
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

test('a whole claim reaches the insurer field by field and is sent once', async () => {
  const { portal, file } = around
  const files = [file('처방전.pdf'), file('구입영수증.pdf')]
  const documents = {
    taxInvoice: '20260306-10000000-00000001',
    taxInvoiceDate: '2026-03-06',
    taxInvoiceAmount: 100_000,
    cashReceipt: 'C-77',
    cashReceiptDate: '20260306',
    cashReceiptAmount: '10000',
  }
  expect(await run(claim(3, { files }, documents))).toEqual({
    success: true,
    claimSuccess: true,
    outcome: 'done',
    message: '당뇨소모성재료 청구등록이 완료되었습니다.',
    claimId: 'run-1',
  })
  expect(portal.sent).toHaveLength(1)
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
      inp_bcbnf_recv_sick_sym: 'E11',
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

test('a sensor claim of the dashboard: its keys, a long list without search, no quantity, no new sign-in', async () => {
  const { portal } = around
  const sensor = { name: '센서', product_name: '센서', quantity: 9, barcode: '10035-238', price: 70_000 }
  const dashboard = {
    diabetesType: '1형',
    insulinType: '투여',
    purchase_date: undefined,
    purchaseDate: '2026-04-06',
    continuousGlucose: true,
    cgmMonitoringStartDate: '20260401',
    cgmWearingDays: 14,
    cgmHba1cTestDate: '2026-13-01',
  }
  expect(await run(claim(4, { products: [sensor] }, dashboard))).toMatchObject({ success: true })
  expect(portal.sent[0]).toMatchObject({
    fields: {
      sel_bcbnf_recv_cond_type1: '제1형당뇨',
      chk_bcbnf_recv_cond_type3_input_0: true,
      inp_data_cnt13: '',
      cal_buy_dd_input: '2026.04.06',
      cal_util_term_fr_dt_input: '2026.04.01',
      inp_data_cnt03: '14',
      cal_enfo_dt_input: '',
    },
    products: [
      {
        HSNHM_OX_PRDCT_CD: '10035-238',
        CASH_PRDCT_USE_QTY: '',
        SERIAL: '등록됨',
        CASH_PRDCT_PRDCT_AMT: '630,000',
      },
    ],
    files: [],
  })
  expect(portal.signIns).toEqual(['한빛메디케어'])
})

test.each([
  [
    'a refused save',
    { save: { say: '처방전 발행일을 입력하세요.' } },
    '저장 처리',
    '처방전 발행일을 입력하세요.',
  ],
  ['a save without an answer', { save: 'broken' }, '저장 처리', '저장되었다는 확인을 받지 못했습니다'],
  ['another patient on the screen', { patient: { name: '김철수' } }, '저장 처리', '수진자와 다릅니다'],
  ['a session that ends in the middle', { doctors: 'expired' }, '', '로그인'],
  [
    'a file that is too large',
    { upload: { say: '첨부파일 크기가 제한 용량을 초과하였습니다.' } },
    '파일 첨부',
    '초과하였습니다',
  ],
] as const)(
  '%s is named with its step and its reason, and nothing is sent',
  async (_, trouble, step, reason) => {
    const { portal, file } = around
    portal.trouble = trouble
    const result = await run(claim(5, { files: [file('처방전.pdf')] }))
    expect(result).toMatchObject({ success: false, claimSuccess: false })
    expect(result.step).toContain(step)
    expect(result.error).toContain(`[${result.step}]`)
    expect(result.error).toContain(reason)
    expect(portal.sent).toHaveLength(0)
  },
)

test('a claim with a product that the insurer does not know is saved without it, but not sent', async () => {
  const unknown = { name: '?', product_name: '?', quantity: 1, barcode: '99999', price: 1000 }
  const products = [unknown, { ...unknown, barcode: '' }, ...claim(6).products!]
  const result = await run(claim(6, { products }))
  expect(result).toMatchObject({ success: false, step: '제품사용내역 등록' })
  expect(result.error).toContain("장비코드 '99999'")
  expect(around.portal.saved.at(-1)?.products.map((row) => row.HSNHM_OX_PRDCT_CD)).toEqual([
    '',
    '',
    '10002-007',
  ])
  expect(around.portal.sent).toHaveLength(0)
})

test('a claim whose confirmation was lost goes out again only if the user wants it', async () => {
  const { portal } = around
  portal.trouble = { send: 'lost' }
  const lost = await run(claim(7))
  expect(lost).toMatchObject({ outcome: 'unconfirmed', step: '최종 제출' })
  expect(lost.error).toContain('접수 여부를 확인해 주세요')
  portal.trouble = {}

  expect(await run(claim(7))).toMatchObject({ success: false, alreadySent: true })
  expect(portal.sent).toHaveLength(1)
  askUser.mockResolvedValueOnce({ response: 0 })
  expect(await run(claim(7))).toMatchObject({ success: true })
  expect(portal.sent).toHaveLength(2)
  expect(askUser).toHaveBeenCalledTimes(2)
})
