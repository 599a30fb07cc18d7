/*
 * Tests how a recipient's claim is put together from the rounds of an order and then printed as
 * claim form, contract and invoice PDF. Most cases build a claim with createRecipientClaim and
 * compare only the fields that matter. Server answers come from fakeServer, and the company's data
 * from global state that is set again before each test.
 */
import type { PdfRequestOptions } from '@bridge'
import type { BasicRecipient, OxygenClaim } from '@bridge/server'
import { beforeEach, expect, test, vi } from 'vitest'
import { $globalState } from '@/core'
import { fakeServer } from '@/testing/fake-server'
import { createClaimPaper, createContract, recipientFields, toServerFields } from './claim-paper'
import { createRecipientClaim, describeUnusedDays, readRounds, roundLabel } from './recipient-claim'
import { createInvoicePdf } from './useTaxInvoices'

const recipient: BasicRecipient = { num: 1, patient_name: '김하늘', order_id: 7 }
const round = (num: number, fields: Partial<OxygenClaim>): OxygenClaim => ({ num, ...fields })
const COMPANY = { bank_name: '우리은행', bank_number: '1002', bank_username: '한빛', resident_number: '214' }

beforeEach(() => void Object.assign($globalState, { company: '한빛메디케어', ...COMPANY }))

test('periods come from the latest round of each device, or only from a chosen one; personal data from any round', () => {
  const rounds = [
    round(1, { home_start_date: '2026-03-01', number: '5001011234567', home_oxygen_number: 'H1' }),
    round(2, { mobile_start_date: '2026-05-01', mobile_oxygen_number: 'M1', receipt_type: '휴대용' }),
  ]
  const renting = { ...recipient, receipt_type: '가정용', home_oxygen_number: 'H9' }
  const latest = createRecipientClaim(renting, rounds)
  // The latest round gives the id, but the recipient's own device type and number win: home
  // instead of mobile, and H9 instead of H1.
  expect(latest).toMatchObject({ claimId: 2, kind: 'home', home: { number: 'H9', start: '2026-03-01' } })
  const chosen = createRecipientClaim(recipient, rounds, rounds[1])
  // The chosen round has no home period, so that stays empty and isn't filled from round 1. The
  // resident number still comes from there.
  expect(chosen).toMatchObject({ kind: 'mobile', home: { start: '' }, patient: { number: '5001011234567' } })
  expect(createRecipientClaim({ ...recipient, receipt_type: '휴대용' }, [])).toMatchObject({
    claimId: null,
    kind: 'mobile',
  })
  // The devices were returned.
  expect(createRecipientClaim({ ...recipient, receipt_type: '' }, rounds).kind).toBe('mobile')
})

test('a period that ends after the return of the device is named', async () => {
  const latest = round(1, {
    receipt_type: '휴대용',
    mobile_start_date: '2026-12-01',
    mobile_end_date: '2026-12-31',
  })
  const claims = {
    'GET /oxygenClaimData/:orderId': () => ({
      data: [latest],
      partialReturns: [{ kind: '휴대용', returnDate: '2026-12-10' }],
    }),
  }
  fakeServer({
    ...claims,
    'GET /orderDetail/:id': () => ({
      order: {},
      products: [{ name1: '산소발생기', name2: '휴대용', quantity: -1, selected_target: '대여' }],
    }),
  })
  const { known, returnedOn } = await readRounds(recipient)
  expect(describeUnusedDays(createRecipientClaim(recipient, known), returnedOn)).toContain(
    '휴대용 사용 종료일(2026-12-31)이 기기 회수일(2026-12-10) 이후입니다.',
  )
  // A period that ends on the day of the return is accepted, so that day still counts as used.
  const corrected = createRecipientClaim(recipient, [{ ...latest, mobile_end_date: '2026-12-10' }])
  expect(describeUnusedDays(corrected, returnedOn)).toBeNull()

  // The claims of a deleted order can still be printed.
  fakeServer(claims)
  // This server has no answer for the order's details. The rounds must still arrive, with no
  // return date.
  expect(await readRounds(recipient)).toMatchObject({ rounds: [latest], returnedOn: null })
})

test.each([
  [{}, '가정용'],
  [
    {
      receipt_type: '동시접수',
      home_count: '3',
      home_start_date: '2024-03-01',
      home_end_date: '2024-03-31',
      mobile_count: '05',
      mobile_start_date: '2024-03-01',
      status: '서류준비',
    },
    '동시접수 · 가정 3차 24.03.01~24.03.31 / 휴대 5차 24.03.01~ · 서류준비',
  ],
  [{ receipt_type: '휴대용', mobile_count: '2회' }, '휴대용 2차'],
])('the label of a round contains devices, counts and dates: %o', (fields, label) => {
  // The counts '05' and '2회' are reduced to their number, and a missing end date leaves the period
  // open. Without any fields the label falls back to 가정용.
  expect(roundLabel(fields)).toBe(label)
})

// The limit lies between 15 and 16 days, both ends counted: March 1 to 15 costs 100,000 and one
// more day 200,000. The contract names 200,000 in both cases.
test.each([
  ['2026-03-01', '2026-03-15', '100,000'],
  ['2026-03-01', '2026-03-16', '200,000'],
])('a portable device from %s to %s is claimed with %s won, without a home device', (start, end, amount) => {
  const claim = createRecipientClaim(recipient, [], {
    receipt_type: '휴대용',
    mobile_start_date: start,
    mobile_end_date: end,
  })
  const paper = createClaimPaper(claim, recipient)
  expect(paper.mobile).toMatchObject({ amount, period: expect.stringContaining(' ~ ') })
  expect(paper.home).toEqual({ number: '', model: '', period: '', amount: '' })
  expect(createContract(claim, recipient).devices).toMatchObject([{ kind: 'mobile', amount: '200,000' }])
})

test("the form has the company's and the patient's account, and never stores the company's as the patient's", () => {
  // The bank is the same as the company's on purpose, so a comparison by bank name alone would
  // wrongly drop the patient's account.
  const own = { ...recipient, bank_name: '우리은행', account_number: '77' }
  for (const row of [recipient, own])
    expect(toServerFields(recipientFields(row))).toMatchObject({
      bank_name: row === own ? '우리은행' : null,
      account_number: row === own ? '77' : null,
      account_holder: null,
    })
  const claim = createRecipientClaim(own, [])
  expect(createContract(claim, own)).toMatchObject({
    isPatientsAccount: true,
    bank: '우리은행, 77, 한빛메디케어',
  })
  expect(createContract(claim, recipient).bank).toBe('우리은행, 1002, 한빛, 한빛메디케어')
  const company = { bank: '우리은행', number: '1002', holder: '한빛', resident: '214' }
  // The payee is '1' with an account of the patient's own and '2' without one. The company's
  // account is passed along in both cases.
  expect(createClaimPaper(claim, own)).toMatchObject({ payee: '1', companyAccount: company })
  expect(createClaimPaper(claim, recipient)).toMatchObject({ payee: '2', companyAccount: company })
})

test("guests print no account: theirs isn't the company's", () => {
  localStorage.setItem('isSwitchedCompany', 'true')
  const claim = createRecipientClaim(recipient, [])
  expect(createClaimPaper(claim, recipient).companyAccount.number).toBe('')
  expect(createContract(claim, recipient).bank).toBe('')
  // Storage outlives a test, so the flag is removed or the next test would run as a guest too.
  localStorage.clear()
})

test('the PDF of tax invoices has printable margins', async () => {
  fakeServer({ 'POST /popbill/taxinvoice/getMassPrintURL': () => ({ url: 'https://relay.example' }) })
  // Stands in for the desktop bridge and records the options, so the margins can be read from its
  // first call.
  const urlToPDF = vi.fn(async (_: { options?: PdfRequestOptions }) => ({ success: true, data: '' }))
  window.DesktopBridge = { urlToPDF } as unknown as typeof window.DesktopBridge
  await createInvoicePdf('세금계산서.pdf', [])
  window.DesktopBridge = undefined
  const { marginType, ...sides } = urlToPDF.mock.calls[0][0].options!.margins!
  // The margin type is taken out first because Math.min needs numbers only. The smallest side must
  // be 0.2, so no side is zero.
  expect([marginType, Math.min(...Object.values(sides))]).toEqual(['custom', 0.2])
})
