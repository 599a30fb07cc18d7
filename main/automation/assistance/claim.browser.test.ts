/*
 * Runs the assistive-device claim in a real browser page against a local test portal and checks
 * what the portal received. Tasks go through a runner like the production one, wrapped so that the
 * tests can reach the page it used. A claim ends with an unsaved form, so the tests press the save
 * buttons themselves and then compare the stored record. The portal, the runner and the last page
 * are shared by the tests, which therefore depend on their order: the first expects an empty list
 * of saved forms, and the second starts from the page the first left open.
 */
import type { CrawlClientInfo, CrawlTask } from '@bridge'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createNhisRunner } from '../common/nhis-runner'
import { runTask, startTestPortal } from '../testing/test-portal'
import { run } from './claim'

/**
 * Vitest moves vi.mock above the imports, so the mock function has to be created in vi.hoisted to
 * exist by then. Response 1 is the default and stands for refusal; the last test answers 0 once to
 * agree.
 */
const askUser = vi.hoisted(() => vi.fn(async () => ({ response: 1 })))
vi.mock('../../ask-user', () => ({ askUser }))

let setup: Awaited<ReturnType<typeof startTestPortal>>
/** The page of the last claim. */
let page: Page
/**
 * One runner serves all the tests, so a form left open by one task is still there when the next
 * one starts.
 */
const flow = createNhisRunner({
  label: '보장구청구',
  // Notes the page before the claim starts, so that it is known even if the claim fails or is
  // stopped halfway.
  loadRunner: async () => (used, task) => {
    page = used
    return run(used, task)
  },
})

beforeAll(async () => void (setup = await startTestPortal()))
afterAll(() => setup.close())
// Clears the simulated trouble, so that a test that fails early does not pass it on.
// `missingFields` is not reset here; the test that sets it clears it itself.
beforeEach(() => void (setup.portal.trouble = {}))

/**
 * Call this inside a test only: the file paths come from `setup`, which is assigned in beforeAll.
 * Values in `info` replace the defaults, and an explicit null does so too.
 */
const task = (info: Partial<CrawlClientInfo>, files: string[] = []): CrawlTask => ({
  type: 'assistance-claim',
  client_info: {
    name: '홍길동',
    resident_num1: '600101',
    resident_num2: '1234567',
    phone: '010-1234-5678',
    purchaseDate: '2026-03-06',
    ...info,
  },
  rental_info: { order_id: 77 },
  files: files.map((name) => setup.file(name)),
})

/** Saves the form like the user. */
async function saveByHand() {
  // Works on the page of the latest task. The portal asks for a confirmation and then reports the
  // result, each in a message frame, and the record is read after both are answered.
  const screen = page.frameLocator('#windowContainer_subWindow1_iframe')
  await screen.locator('#btn_save').click()
  await page.frameLocator('iframe.message').locator('#btn_Yes').click()
  await page.frameLocator('iframe.message').locator('#btn_Confirm').click()
  return setup.portal.saved.at(-1)!
}

/**
 * The amounts come both as a number and as text with commas, since a task may hold either. The
 * purchase date has hyphens here and reaches the portal as 2026.03.06.
 */
const wheelchair: Partial<CrawlClientInfo> = {
  assistanceDeviceName: '30 전동휠체어·의료용스쿠터·이동식전동리프트·수동휠체어',
  assistanceDeviceCategory: '1704 전동휠체어 가군',
  documentNumber: 'D-2026-0001',
  standardCode: 'A-1704',
  personalAmount: 205_000,
  actualPurchaseAmount: '2,050,000',
  cashReceipt: 'C-77',
  cashReceiptDate: '20260306',
  cashReceiptAmount: '205,000',
}

test('a wheelchair: the portal fills in the prescription, and the user saves the form', async () => {
  // The first two names each lead to an upload button. The third matches no keyword, so it must
  // appear in the notice instead of being uploaded.
  const files = ['청구서.pdf', '세금계산서_현금영수증.pdf', '기타.pdf']
  const result = await runTask(flow, task(wheelchair, files))
  expect(result).toMatchObject({
    success: true,
    message: '보장구 청구등록에 성공했습니다.',
    data: {
      claimResults: { status: '성공', clientInfo: { orderId: 77 } },
      prescriptionData: {
        prescriptionDate: '2026.02.10',
        doctorName: '김하늘',
        patientStatus: '보행이 어려움',
      },
    },
  })
  // toEqual demands exactly these columns. The amounts are read back as bare digits, and they fit
  // the input: 2,050,000 less the personal share of 205,000 is the claim amount of 1,845,000.
  expect((result.data as Record<string, unknown>).purchaseData).toEqual({
    modelName: 'PW-200',
    manufacturerName: '가온모빌리티',
    manufactureDate: '2026.01.05',
    productSerialNumber: 'GA2026-0007',
    baseAmount: '2090000',
    noticeAmount: '2050000',
    claimAmount: '1845000',
  })
  expect(result.notice).toContain('직접 저장해 주세요')
  expect(result.notice).toContain('기타.pdf')
  // The task has succeeded, yet nothing is stored until the user saves.
  expect(setup.portal.saved).toHaveLength(0)

  expect(await saveByHand()).toMatchObject({
    kind: 'assistive',
    fields: {
      selCaaType: wheelchair.assistanceDeviceName,
      selCaaCd: '1704 전동휠체어 가군',
      inpSujinjaJuminNoFst: '600101',
      inpSujinjaJuminNoLst: '1234567',
      inpSujinjaNm: '홍길동',
      txtSujinjaHpLocNo: '010',
      txtSujinjaHpBurNo: '1234',
      txtSujinjaHpSeqNo: '5678',
      selAplyType: '판매업자',
      chkMaorRelCdYn_input_0: true,
      rdoSmsRcvAgreYn_input_1: true,
      txtCaaFtbfMgmtRecvId30: 'D-2026-0001',
      calBuyDt30_input: '2026.03.06',
    },
    products: [{ chk: true, standardCode: 'A-1704', price: '2,050,000' }],
    documents: [{ docTypeCd: '현금영수증', date: '20260306', number: 'C-77', amount: '205,000' }],
    files: [
      { name: '청구서.pdf', button: 'btn_file1101' },
      { name: '세금계산서_현금영수증.pdf', button: 'btn_file1103' },
    ],
  })
})

/**
 * Covers edge cases of the input: a left pure tone of 0 is a real value and must arrive as "0",
 * while the left speech score is absent and its field stays empty. The ear is given as "r" and
 * becomes the option 우.
 */
const hearing: Partial<CrawlClientInfo> = {
  assistanceDeviceName: '40 보청기',
  assistanceDeviceCategory: '3101 보청기',
  prescriptionDate: '2026.03.01',
  doctorLicenseNo: '54321',
  doctorName: '김하늘',
  patientStatus: '난청',
  standardCode: 'A-3101',
  deviceLR: 'r',
  actualPurchaseAmount: 1_110_000,
  prescPureToneLeft: 0,
  prescPureToneRight: 65,
  prescSpeechDiscRight: '70',
  prescInstSame: 1,
  inspectionDate: '20260310',
  inspPureToneLeft: 30,
  taxInvoice: 'T-1',
  taxInvoiceDate: '20260306',
  taxInvoiceAmount: 1_110_000,
}

test('a hearing aid: audiometry, ear and inspection are entered; the earlier form stays open', async () => {
  // Still the page of the wheelchair test, taken before the new task replaces `page`.
  const earlier = page
  const result = await runTask(flow, task(hearing, ['검사 확인서.pdf']))
  expect(result).toMatchObject({ success: true, data: { prescriptionData: null, purchaseData: null } })
  // Field ids end in the category code, so the speech fields with prefix "txtLftHrgVl2" and code
  // 40 become txtLftHrgVl240. The single file is uploaded twice because its name matches the
  // keywords of two buttons.
  expect(await saveByHand()).toMatchObject({
    fields: {
      calMprscIssueDt40_input: '2026.03.01',
      txtPiDrLicNo40: '54321',
      txtPiDrNm40: '김하늘',
      txtPatStatOpnosContn40: '난청',
      txtLftHrgVl40: '0',
      txtRgtHrgVl40: '65',
      txtLftHrgVl240: '',
      txtRgtHrgVl240: '70',
      chkSameIstn40_input_0: true,
      calCaaChknoDt40_input: '2026.03.10',
      txtChknoDrNm40: '김하늘',
      txtLftHrgVl340: '30',
    },
    products: [{ standardCode: 'A-3101', dataCntLR: '우', price: '1,110,000' }],
    documents: [{ docTypeCd: '전자세금계산서', number: 'T-1' }],
    files: [{ button: 'btn_file1102' }, { button: 'btn_file1105' }],
  })
  expect(earlier.isClosed()).toBe(false)
  expect(earlier).not.toBe(page)
})

test('a failure names its step and returns the data read before it', async () => {
  // The prescription was read before the trouble began, so it has to survive in the result, while
  // the purchase data stays null. Either of two step names is accepted.
  setup.portal.trouble = { device: 'expired' }
  const result = await runTask(flow, task(wheelchair, ['청구서.pdf']))
  expect(result).toMatchObject({
    success: false,
    data: {
      claimResults: { status: '실패' },
      prescriptionData: { doctorName: '김하늘' },
      purchaseData: null,
    },
  })
  expect(result.error).toMatch(/^\[(보조기기 구입 입력|국세청자료 처리)\] .*로그인/)

  setup.portal.trouble = {}
  // An unknown document number stops the claim at the delegation step, and the portal's own
  // message must reach the user.
  const unknown = await runTask(flow, task({ ...wheelchair, documentNumber: 'D-0' }))
  expect(unknown).toMatchObject({ success: false, step: '위임/청구인정보 입력' })
  expect(unknown.error).toContain('해당 문서번호가 없습니다.')

  // Missing parts are named, and the rest of the form is filled in.
  setup.portal.missingFields = ['txtLftHrgVl40']
  // Three faults at once: a field absent from the screen, a thirteenth month and a file without a
  // button. None of them ends the claim; one error lists them all and the result names the
  // prescription step, the earliest one affected.
  const result40 = await runTask(flow, task({ ...hearing, inspectionDate: '2026-13-10' }, ['기타.pdf']))
  setup.portal.missingFields = []
  expect(result40).toMatchObject({ outcome: 'not-sent', step: '보조기기 처방 입력' })
  expect(result40.error).toMatch(/처방 순음청력\(좌\).*검수일자가 날짜가 아닙니다: 2026-13-10.*기타\.pdf/)
  expect((await saveByHand()).fields).toMatchObject({ txtRgtHrgVl40: '65', txtLftHrgVl340: '30' })
})

test('neither a stop nor another company closes an unsaved form, unless the user agrees', async () => {
  expect(await runTask(flow, task({ ...wheelchair, cashReceipt: null }))).toMatchObject({ success: true })
  const form = page
  const stop = new AbortController()
  const stopped = runTask(flow, task(wheelchair), stop.signal)
  // Waits until the second task has its own page, so that the stop hits a claim under way and not
  // one still waiting to start.
  await vi.waitUntil(() => page !== form, { timeout: 20_000 })
  stop.abort()
  expect(await stopped).toMatchObject({ cancelled: true })
  // The stop closes the page of the stopped task and leaves the earlier unsaved form alone.
  expect([page.isClosed(), form.isClosed()]).toEqual([true, false])

  // A different certificate means signing in as another company, which would cost the open form.
  // With the default answer the task is cancelled; with 0 the form is closed and the new sign-in
  // takes place.
  const other = { ...task(wheelchair), certificateName: '새롬의료기' }
  expect(await runTask(flow, other)).toMatchObject({ cancelled: true })
  expect(form.isClosed()).toBe(false)
  askUser.mockResolvedValueOnce({ response: 0 })
  expect(await runTask(flow, other)).toMatchObject({ success: true })
  expect(form.isClosed()).toBe(true)
  expect(setup.portal.signIns.at(-1)).toBe('새롬의료기')
})
