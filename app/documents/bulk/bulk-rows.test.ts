/*
 * Checks the bulk rows from a claim to the listed result: amounts and dates, own rents, issued
 * state, splitting and joining, filters and edited texts. Claims are built from blank fields plus
 * the few a case needs, then pass through `bulkClaims` and `rowOf`, so stored documents are parsed
 * as they are for real rows. Most cases are tables whose last columns are the expected values.
 */
import type { StoredLine } from '@bridge/server'
import { expect, test } from 'vitest'
import type { BulkIssuanceRow } from '../screens'
import { applyTexts, type LineTexts, type TextSource } from './apply-texts'
import {
  amountsOf,
  blankFilter,
  bulkClaims,
  cycleText,
  isIssued,
  joinRows,
  matchesFilter,
  ownRentsOf,
  rowOf,
  setTaxType,
  setTotal,
  shownOf,
  splitRow,
  type BulkKind,
} from './bulk-rows'

const FIELDS =
  'name phone residentNumber customerType receiptType homeCount mobileCount homeOxygenNumber mobileOxygenNumber homeStartDate homeEndDate mobileStartDate mobileEndDate taxInvoice taxInvoiceAmount taxInvoiceDate taxInvoice2 taxInvoiceAmount2 taxInvoiceDate2 cashReceipt cashReceipt2 cashReceiptAmount cashReceiptDate'
/**
 * Empty strings rather than missing fields, because the row code calls `trim` on several of them
 * and would throw on undefined.
 */
const blank = Object.fromEntries(FIELDS.split(' ').map((field) => [field, '']))
const claim = (fields: Partial<BulkIssuanceRow> = {}): BulkIssuanceRow => ({
  ...(blank as unknown as BulkIssuanceRow),
  claimType: 'oxygen',
  orderId: 7,
  num: 1,
  name: '김하늘',
  receiptType: '동시접수',
  homeStartDate: '2026-01-01',
  homeEndDate: '2026-01-31',
  mobileStartDate: '2026-01-01',
  mobileEndDate: '2026-01-30',
  homeOxygenNumber: 'H-1',
  mobileOxygenNumber: 'M-1',
  ...fields,
})
/**
 * The fixed day stands for today. It becomes the date of cash receipts, and of invoices without an
 * end date.
 */
const row = (fields: Partial<BulkIssuanceRow> = {}, kind: BulkKind = 'taxInvoice') =>
  rowOf(bulkClaims([claim(fields)])[0], kind, '2026-02-05')
/**
 * A negative quantity makes a collected device, which must not count towards the receipt type.
 */
const device = (name2: string, quantity: number) =>
  ({ id: 0, name1: '산소발생기', name2, quantity, selected_target: '대여' }) as StoredLine

// A home device comes to 120,000 in total, 108,000 on the invoice and 12,000 on the receipt. A
// portable one comes to 200,000, split 180,000 and 20,000, and to half of that for up to 15 days.
// Both together give 288,000 and 32,000. A patient without a share has the full 320,000 invoiced
// and a receipt of 0.
test.each<[string, Partial<BulkIssuanceRow>, number, number, string]>([
  ['both devices', {}, 288_000, 32_000, '2026-01-31'],
  ['a patient without a share', { customerType: '기초' }, 320_000, 0, '2026-01-31'],
  ['a home device', { receiptType: '가정용' }, 108_000, 12_000, '2026-01-31'],
  [
    'a portable device for 15 days',
    { receiptType: '휴대용', mobileEndDate: '2026-01-15' },
    90_000,
    10_000,
    '2026-01-15',
  ],
  [
    'a portable device for 16 days',
    { receiptType: '휴대용', mobileEndDate: '2026-01-16' },
    180_000,
    20_000,
    '2026-01-16',
  ],
  ['the order’s total has no effect', { totalAmount: 150_000 }, 288_000, 32_000, '2026-01-31'],
  [
    'the receipt type follows from the devices',
    { receiptType: '', mobileStartDate: '', mobileEndDate: '', mobileOxygenNumber: '' },
    108_000,
    12_000,
    '2026-01-31',
  ],
  [
    'the receipt type follows from the order, without collected devices',
    {
      receiptType: '',
      mobileStartDate: '',
      mobileEndDate: '',
      mobileOxygenNumber: '',
      products: [device('가정용', 1), device('휴대용', -1)],
    },
    108_000,
    12_000,
    '2026-01-31',
  ],
])('%s: amounts of invoice and receipt, and the date', (_, fields, invoice, receipt, writeDate) => {
  // The later end date of the two devices wins, so the default claim gives January 31 and not
  // January 30.
  expect(row(fields)).toMatchObject({ writeDate })
  expect(amountsOf(row(fields)).total).toBe(invoice)
  expect(amountsOf(row(fields, 'cashReceipt')).total).toBe(receipt)
})

const rented = (name2: string, rentprice: number) => ({ ...device(name2, 1), rentprice })
// The third column lists the rents to be marked, which are those that move the amount away from
// the tariff. A home rent of 150,000 plus the portable tariff of 200,000 makes 350,000, split
// 315,000 and 35,000. Where the patient pays no share, the rent changes nothing and no mark is
// expected.
test.each<[string, Partial<BulkIssuanceRow>, number[], number, number]>([
  ['of one device', { products: [rented('가정용', 150_000)] }, [150_000], 315_000, 35_000],
  [
    'of a device without a place of use',
    { receiptType: '가정용', products: [rented('', 150_000)] },
    [150_000],
    135_000,
    15_000,
  ],
  [
    'of a device without a place of use, which counts as the home device',
    { products: [rented('', 150_000)] },
    [150_000],
    315_000,
    35_000,
  ],
  [
    'that equals the tariff',
    { products: [rented('가정용', 120_000), rented('휴대용', 200_000)] },
    [],
    288_000,
    32_000,
  ],
  [
    'of a patient who pays no share',
    { customerType: '차상위', products: [rented('가정용', 150_000)] },
    [],
    320_000,
    0,
  ],
  [
    'of two devices of the same kind',
    { receiptType: '가정용', products: [rented('가정용', 150_000), rented('가정용', 150_000)] },
    [150_000, 150_000],
    270_000,
    30_000,
  ],
])('the rent %s sets marks, invoice and receipt', (_, fields, rents, invoice, receipt) => {
  // The marks also depend on the lines still holding the proposed unit costs, which is true here
  // as the row is fresh.
  expect(ownRentsOf(row(fields))).toEqual(rents)
  expect(amountsOf(row(fields)).total).toBe(invoice)
  expect(amountsOf(row(fields, 'cashReceipt')).total).toBe(receipt)
})

const first = (taxInvoiceAmount: string) => ({ taxInvoice: '1', taxInvoiceAmount })
// The third column is the device the invoice is for: null means both, undefined not read yet. An
// unread invoice in the first slot blocks both halves, even if its amount fits one device, whereas
// one in the second slot counts as portable.
test.each<[string, Partial<BulkIssuanceRow>, 'home' | 'mobile' | null | undefined, boolean, boolean[]]>([
  ['nothing', {}, undefined, false, [false, false]],
  ['the home device, for any amount', first('288000'), 'home', true, [true, false]],
  ['both devices on one invoice, for any amount', first('90000'), null, true, [true, true]],
  ['an invoice that was not read yet', first('108000'), undefined, true, [true, true]],
  ['the portable device in the first slot', first('180000'), 'mobile', true, [false, true]],
  ['the portable device', { taxInvoice2: '2' }, undefined, true, [false, true]],
])('with %s invoiced, a row or half is issued if one of its devices is', (_, fields, part, whole, halves) => {
  const one = row(fields)
  // A claim stores no device for its invoice, so it is set by hand. The halves share the `issued`
  // object, so they see it too.
  if (one.issued.taxInvoice) one.issued.taxInvoice.part = part
  expect(isIssued(one)).toBe(whole)
  expect(splitRow(one).map(isIssued)).toEqual(halves)
})

// The invoice total of 100,001 differs from the row's own 288,000, so it is split anew: 90,910 +
// 9,091.
test('an issued row shows date and amounts of its invoice', () =>
  expect(shownOf(row({ ...first('100001'), taxInvoiceDate: '2026-02-03' }))).toEqual({
    date: '2026-02-03',
    supply: 90_910,
    tax: 9_091,
    total: 100_001,
  }))

// The odd total of 100,001 would reveal any rounding when the tax is taken out and the supply
// recalculated.
test('entered totals stay exact after a change of the tax type, splitting and joining', () => {
  const whole = row()
  setTotal(whole, 100_001)
  setTaxType(whole, '면세')
  expect(amountsOf(whole)).toEqual({ supply: 100_001, tax: 0, total: 100_001 })
  const halves = splitRow(whole)
  // Only the home half changes, so the joined total must be 50,000 plus the untouched portable
  // half.
  setTotal(halves[0], 50_000)
  const [again] = joinRows(halves)
  expect(again).toMatchObject({ key: whole.key, part: null, receiptType: '동시접수' })
  expect(amountsOf(again).total).toBe(50_000 + amountsOf(halves[1]).total)
})

// Issued receipts stay hidden even when the filter asks for issued ones. Basic recipients pay no
// share and appear among receipts only when asked for by name.
test.each<[BulkKind, Partial<BulkIssuanceRow>, Partial<ReturnType<typeof blankFilter>>, boolean]>([
  ['taxInvoice', { taxInvoice: '1' }, {}, true],
  ['taxInvoice', { taxInvoice: '1' }, { state: 'unissued' }, false],
  ['taxInvoice', { customerType: '의료급여' }, { customer: 'oxygen' }, false],
  ['taxInvoice', {}, { receipt: 'home' }, false],
  ['taxInvoice', {}, { receipt: 'both' }, true],
  ['cashReceipt', { cashReceipt: '1' }, { state: 'issued' }, false],
  ['cashReceipt', { customerType: '차상위' }, {}, false],
  ['cashReceipt', { customerType: '기초' }, {}, false],
  ['cashReceipt', { customerType: '기초' }, { customer: 'gicho' }, true],
])('%s %o with %o is listed: %s', (kind, fields, filter, isListed) => {
  expect(matchesFilter(row(fields, kind), { ...blankFilter(), ...filter })).toBe(isListed)
})

test('each line gets the period and number of its own device; a repeated edit adds no second period', () => {
  const both = row({ homeCount: '3차' })
  const same = (source: TextSource, text = '') => ({ home: { source, text }, mobile: { source, text } })
  const texts: LineTexts = {
    itemName: same('period'),
    spec: same('number'),
    remark: { ...same('typed', ' 1월분 '), mobile: { source: 'number', text: '' } },
  }
  // The second run starts from names that already end in a period, which has to be replaced and
  // not doubled.
  applyTexts(both, texts)
  applyTexts(both, texts)
  expect(both.lines.map(({ itemName, spec, remark }) => [itemName, spec, remark])).toEqual([
    ['가정용 산소발생기 임대료 (2026-01-01 ~ 2026-01-31)', 'H-1', '1월분'],
    ['휴대용 산소발생기 임대료 (2026-01-01 ~ 2026-01-30)', 'M-1', 'M-1'],
  ])
  // The empty portable count falls back to 1.
  expect(cycleText(both)).toBe('가정용 3차 / 휴대용 1차')
  // The claim holds only H-1 for home devices, so H-2 can only come from the barcodes of the
  // products.
  const products = ['H-1', 'H-2'].map((bcode) => ({ ...rented('가정용', 120_000), bcode }))
  const two = row({ receiptType: '가정용', products })
  applyTexts(two, { spec: same('number') })
  expect(two.lines.map(({ spec }) => spec)).toEqual(['H-1', 'H-2'])
})
