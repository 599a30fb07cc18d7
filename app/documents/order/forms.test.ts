/*
 * Pins how an order becomes the forms of three documents and how the forms become the relay's
 * format. `line` and `formsOf` build small orders, and the expected numbers show the rules: prices
 * include tax, returned goods drop out, and concentrators are split between insurer and patient.
 */
import { beforeEach, expect, test } from 'vitest'
import { $globalState } from '@/core'
import { enterAmount, identityText, sumOf } from '../issuing'
import type { PaperOrder } from '../screens'
import { changeDate, createForms, missingIn, paperOf } from './forms'

/**
 * Without a category the line is an ordinary product, unless its name marks it as a concentrator.
 * The note on the unit shows where remarks are passed on.
 */
const line = (name: string, price: number, quantity = 1, category = '', kind = '') => ({
  item: { category, subcategory: '', kind, name, model: '', insuranceCode: '' },
  trade: '대여',
  units: [{ barcode: '', size: '', note: '메모' }],
  price,
  quantity,
})
const home = line('산소발생기', 10_000, 1, '산소발생기', '가정용')
const portable = line('산소발생기', 20_000, 1, '산소발생기', '휴대용')
const bed = line('침대', 1_500, 2)

const formsOf = (lines: ReturnType<typeof line>[], number = '600101-1234567') => {
  const customer = {
    name: '김철수',
    number,
    phone1: '010-1234-5678 / 02-333-4444',
    email: '',
    address: '수원',
  }
  return createForms({ orderId: 1, kind: 'rental', customer, lines } as unknown as PaperOrder)
}

// `$globalState` is shared by the tests. Without the first two values, `missingIn` would report
// the company's number and the relay ID as missing.
beforeEach(() =>
  Object.assign($globalState, {
    company_bnum: '2148700115',
    popbill_id: 'hanbit',
    company_industry: '도소매',
  }),
)

test('documents are proposed from the order', () => {
  // The line with quantity -1 must disappear. What remains is 2 × 1,500 = 3,000, split into 2,727
  // and 273 of tax.
  const { invoice, receipt, statement } = formsOf([bed, line('회수', 5, -1)])
  expect(invoice.lines).toMatchObject([
    { itemName: '침대', quantity: 2, unitCost: 1500, supply: 2727, tax: 273 },
  ])
  expect(invoice).toMatchObject({
    invoiceeType: '개인',
    invoicee: { CorpNum: '6001011234567', CorpName: '김철수' },
  })
  expect(receipt).toMatchObject({
    total: 3000,
    supply: 2727,
    tax: 273,
    identity: '01012345678',
    itemName: '침대',
  })
  expect(statement.lines).toMatchObject([{ remark: '메모' }])
  // The invoice form shows no remarks, so none are sent.
  expect(invoice.lines[0].remark).toBe('')
  // Contains a letter, so it is neither a 10-digit nor a 13-digit number and is left out.
  expect(formsOf([bed], 'L0062573828').invoice.invoicee.CorpNum).toBe('')
  expect(formsOf([bed], '214-87-00115').invoice.invoiceeType).toBe('사업자')
  // An order without lines still offers one empty line to fill in.
  expect(formsOf([]).invoice.lines).toMatchObject([{ itemName: '', supply: 0 }])
})

// The second row is recognized by its name alone. In the third, the invoice has 90 % of 30,000,
// while the receipt has only the portable device's 20,000, not the sum of both shares. The bed is
// no concentrator and keeps its full 3,000 on both.
test.each([
  [[home], 9_000, 12_000],
  [[line('가정용 산소발생기 5L', 10_000)], 9_000, 12_000],
  [[portable, home], 27_000, 20_000],
  [[bed], 3_000, 3_000],
])('for a concentrator, the invoice covers 90 % and the receipt the patient’s share', (lines, total, own) => {
  const { invoice, receipt } = formsOf(lines)
  expect([sumOf(invoice.lines).total, receipt.total]).toEqual([total, own])
})

test('a tax-free receipt has no tax, whatever is entered', () => {
  const { receipt } = formsOf([bed])
  // The tax of 273 from the proposal stays, so the total becomes 1,000 + 273.
  enterAmount(receipt, 'supply', 1_000, '과세')
  expect(receipt.total).toBe(1_273)
  // Tax-free, the whole total becomes the supply amount, and the tax of 90 entered next is
  // ignored.
  enterAmount(receipt, 'total', 1_273, '비과세')
  enterAmount(receipt, 'tax', 90, '비과세')
  expect(receipt).toMatchObject({ supply: 1_273, tax: 0, total: 1_273 })
})

test('the documents contain what the forms show', () => {
  const forms = formsOf([bed])
  // The fixed number for foreigners replaces the empty one, so nothing is missing.
  forms.invoice.invoiceeType = '외국인'
  forms.invoice.invoicee.CorpNum = ''
  expect(missingIn('taxInvoice', forms)).toEqual([])
  expect(paperOf.taxInvoice(forms)).toMatchObject({
    invoiceeCorpNum: '9999999999999',
    invoicerBizType: '도소매',
    totalAmount: 3000,
    detailList: [{ serialNum: 1, qty: '2', unitCost: '1500', supplyCost: '2727', tax: '273' }],
  })
  expect(paperOf.cashReceipt(forms)).toMatchObject({ totalAmount: '3000', customerName: '김철수' })
  expect(paperOf.statement(forms)).toMatchObject({ itemCode: '121', receiverCorpName: '김철수' })
  // A name of only spaces counts as empty, so the goods of the order are named.
  forms.receipt.itemName = ' '
  expect(paperOf.cashReceipt(forms).itemName).toBe('침대')
  forms.receipt.identity = ''
  forms.receipt.total = 0
  expect(missingIn('cashReceipt', forms)).toEqual(['식별번호(전화번호)', '거래금액'])
})

test('a resident number on a receipt is not formatted as a phone number', () =>
  expect(['01012345678', '6001011234567'].map(identityText)).toEqual(['010-1234-5678', '6001011234567']))

test('changing the date of an invoice changes its lines, except those with another date', () => {
  const { invoice } = formsOf([bed, home])
  // This line no longer has the invoice's date, so the change must pass it by.
  invoice.lines[1].date = '2026-12-15'
  changeDate(invoice, '2026-12-31')
  expect([invoice.writeDate, ...invoice.lines.map(({ date }) => date)]).toEqual([
    '2026-12-31',
    '2026-12-31',
    '2026-12-15',
  ])
})
