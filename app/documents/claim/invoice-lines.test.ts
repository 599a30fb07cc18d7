/*
 * Checks the amounts, dates and names that claims produce on invoices and receipts, without a page
 * or server. The helpers build order lines and claim rows, `factsOf` turns them into facts, and
 * the tests compare the resulting lines and sums with figures worked out by hand. Later tests
 * cover entered sums, the lines that an earlier invoice leaves open, and the form of an issued
 * document.
 */
import { expect, test } from 'vitest'
import type { StoredLine } from '@bridge/server'
import { sumOf, type IssuedDocument } from '../issuing'
import { factsOf } from './claim-facts'
import { asIssued } from './document-details'
import { applyTaxType, createInvoiceLines, enterSum, receiptAmounts, writeDateOf } from './invoice-lines'
import { openLines } from './issued-lines'

/**
 * `more` is spread last, so a case can override any default, such as the quantity.
 */
const rented = (name2: string, rentprice: number, more = {}) =>
  ({
    id: 1,
    name1: '산소발생기',
    name2,
    quantity: 1,
    selected_target: '대여',
    rentprice,
    ...more,
  }) as StoredLine
/**
 * These rents equal the tariffs that apply when the order lacks the device. That is why cases with
 * and without products expect the same 108,000 and 180,000.
 */
const HOME = rented('가정용', 120_000)
const MOBILE = rented('휴대용', 200_000)

/**
 * Home use ends later than mobile use, so a test can tell which end becomes the write date.
 */
const january = {
  home_start_date: '2026-01-05',
  home_end_date: '2026-02-04',
  mobile_start_date: '2026-01-01',
  mobile_end_date: '2026-01-31',
}
/**
 * The order is empty, so names and dates can come from the claim alone. `more` follows `january`
 * and can replace its periods.
 */
const oxygen = (receipt_type: string, patient_type = '일반', products: StoredLine[] = [], more = {}) =>
  factsOf('oxygen', { receipt_type, patient_type, ...january, ...more }, {}, products)
/**
 * Short enough for the reduced rent of 100,000 instead of 200,000, of which the insurer pays
 * 90,000 and the patient 10,000.
 */
const tenDays = { mobile_start_date: '2026-01-01', mobile_end_date: '2026-01-11' }

// Each row holds the facts, the expected total of each invoice line and the expected receipt. For
// both devices the rents add up to 320,000: 108,000 and 180,000 are invoiced, and the remaining
// 32,000 is the patient's 10 percent.
test.each([
  ['a home device for a month', oxygen('가정용', '일반', [HOME]), [108_000], 12_000],
  ['a patient without a share', oxygen('가정용', '차상위', [HOME]), [120_000], 0],
  ['medical aid', oxygen('동시접수', '의료급여', [HOME, MOBILE]), [120_000, 200_000], 0],
  ['a portable device for eleven days', oxygen('휴대용', '일반', [MOBILE], tenDays), [90_000], 10_000],
  ['the same without a share', oxygen('휴대용', '차상위', [MOBILE], tenDays), [100_000], 0],
  ['both, missing in the order', oxygen('동시접수'), [108_000, 180_000], 32_000],
  ['both, home missing in the order', oxygen('동시접수', '일반', [MOBILE]), [108_000, 180_000], 32_000],
  [
    'both, one without a place of use',
    oxygen('동시접수', '일반', [rented('', 120_000)]),
    [108_000, 180_000],
    32_000,
  ],
  [
    'two home devices',
    oxygen('가정용', '일반', [HOME, rented('가정용', 150_000)]),
    [108_000, 135_000],
    27_000,
  ],
  ['no rent in the order', oxygen('가정용', '일반', [rented('가정용', 0)]), [108_000], 12_000],
  ['products outside the claim are left out', oxygen('가정용', '일반', [HOME, MOBILE]), [108_000], 12_000],
  [
    'a collected device keeps its rent',
    oxygen('가정용', '일반', [rented('가정용', 100_000, { quantity: -1 })]),
    [90_000],
    10_000,
  ],
])('amounts of invoice and receipt: %s', (_, facts, invoiced, paid) => {
  // Supply and tax are added up, so these cases check the price and not how it is split.
  expect(createInvoiceLines(facts, '2026-03-01').map(({ supply, tax }) => supply + tax)).toEqual(invoiced)
  expect(receiptAmounts(facts).total).toBe(paid)
})

test('lines contain device, period and last day; devices that the order lacks are marked', () => {
  // The order has the portable device alone. The home line is made from the claim and the tariff,
  // and 98,182 plus 9,818 gives its 108,000.
  const facts = oxygen('동시접수', '일반', [rented('휴대용', 200_000, { options: { bcode: ['P-7'] } })])
  expect(createInvoiceLines(facts, '2026-03-01')).toMatchObject([
    {
      itemName: '가정용 산소발생기 임대료 (2026-01-05 ~ 2026-02-04)',
      date: '2026-02-04',
      supply: 98_182,
      tax: 9_818,
    },
    { itemName: '휴대용 산소발생기 임대료 (2026-01-01 ~ 2026-01-31)', date: '2026-01-31', spec: 'P-7' },
  ])
  // The missing `line` is what marks a device that the order lacks.
  expect(facts.lines.map(({ line }) => !line)).toEqual([true, false])
  expect(writeDateOf(facts, '2026-03-01')).toBe('2026-02-04')
})

const sold = (name3: string, buyprice: number, quantity = 1) =>
  ({ id: 2, name0: '당뇨용품', name3, buyprice, quantity }) as StoredLine

test('a diabetes claim is invoiced at full prices; the patient pays 30 % for sensors', () => {
  // Sensors and needles share one order; the flag `continuous_glucose` decides which of them the
  // claim covers.
  const order = [sold('연속혈당 센서', 90_000, 2), sold('침', 10_000)]
  const claim = { purchase_date: '2026-01-07' }
  const sensors = factsOf('diabetes', { ...claim, continuous_glucose: 1 }, {}, order)
  expect(createInvoiceLines(sensors, '')).toMatchObject([
    { unitCost: 90_000, quantity: 2, date: '2026-01-07' },
  ])
  // 30 percent of 2 × 90,000.
  expect(receiptAmounts(sensors).total).toBe(54_000)
  expect(receiptAmounts({ ...sensors, patientType: '의료급여' }).total).toBe(0)
  const supplies = factsOf('diabetes', claim, {}, order)
  expect(createInvoiceLines(supplies, '')).toMatchObject([{ unitCost: 10_000 }])
  // 10 percent of the needles' 10,000, as the sensors are not part of this claim.
  expect(receiptAmounts(supplies).total).toBe(1_000)
  // Costs of up to 900 won a day are shared, here for 90 days.
  const prescribed = { diabetes_type: '제2형당뇨', insulin_type: '투여', insulin_count: 1, payment_days: 90 }
  const adult = { ...prescribed, number: '550306-1777141' }
  // The cost is 3 × 41,000 = 123,000 and the cap 90 × 900 = 81,000. The insurer pays 90 percent of
  // the cap, 72,900, which leaves 50,100.
  expect(receiptAmounts(factsOf('diabetes', adult, {}, [sold('침', 41_000, 3)])).total).toBe(50_100)
  // The insurer pays the whole capped amount of patients who pay no share.
  const exempt = { ...adult, insulin_count: 2, patient_type: '차상위' }
  // Of 3 × 80,000 = 240,000 the insurer pays 162,000, the full cap for these 90 days, and the
  // patient the rest above it.
  expect(receiptAmounts(factsOf('diabetes', exempt, {}, [sold('침', 80_000, 3)])).total).toBe(78_000)
})

test('documents of an assistive claim have its amounts, also if the patient pays nothing', () => {
  // The two amounts add up to the device's price of 2,090,000. One is text with commas, the other
  // a number, and both forms must work.
  const claim = { claim_amount: '1,881,000', personal_amount: 209_000 }
  const device = [sold('전동휠체어', 2_090_000)]
  const facts = factsOf('assistance', claim, {}, device)
  expect(createInvoiceLines(facts, '')).toMatchObject([{ unitCost: 1_881_000 }])
  expect(receiptAmounts(facts).total).toBe(209_000)
  // The claim amount is still set, so a personal amount of 0 counts as entered. With neither
  // amount, as in the next case, the receipt falls back to the full price.
  expect(receiptAmounts(factsOf('assistance', { ...claim, personal_amount: 0 }, {}, device)).total).toBe(0)
  expect(receiptAmounts(factsOf('assistance', {}, {}, device)).total).toBe(2_090_000)
})

// Neither total divides evenly between lines of 108,000 and 180,000, so a rounding error in the
// distribution would show up in the sum.
test.each([
  [100, '과세'],
  [99_999, '면세'],
])('an entered total of %i stays exact with tax type %s', (total, taxType) => {
  const lines = createInvoiceLines(oxygen('동시접수'), '')
  enterSum(lines, 'total', total, taxType)
  expect(sumOf(lines).total).toBe(total)
  // Changing to a type without tax moves the tax into the supply and must leave the total as it
  // was.
  lines.forEach((line) => applyTaxType(line, '영세'))
  expect(sumOf(lines)).toEqual({ supply: total, tax: 0, total })
  enterSum(lines, 'tax', 500, '영세')
  enterSum(lines, 'supply', 7_000, '영세')
  expect(sumOf(lines)).toEqual({ supply: 7_000, tax: 0, total: 7_000 })
  // Under a taxed type an entered tax leaves the supply of 7,000 alone and raises the total by
  // 500.
  enterSum(lines, 'tax', 500, '과세')
  expect(sumOf(lines).total).toBe(7_500)
})

// Each case gives an earlier invoice and the kinds of the lines that may still be invoiced. The
// one without a key has the amount of the portable device, yet it closes both lines. The last has
// no detail list, so its key has to tell which device it covers.
test.each<[string, Partial<IssuedDocument>, string[]]>([
  [
    'an invoice for the device at home',
    { record: { detailList: [{ itemName: '가정용 임대료' }] } },
    ['mobile'],
  ],
  ['an invoice for both', { record: { detailList: [{ itemName: '가정용' }, { itemName: '휴대용' }] } }, []],
  ['an invoice from elsewhere, for any amount', { key: '', amount: 180_000 }, []],
  ['an invoice with renamed lines, by its key', { key: 'TI1767225600000M', record: {} }, ['home']],
])('%s leaves the other lines open', (_, invoice, left) => {
  const lines = createInvoiceLines(oxygen('동시접수'), '')
  expect(openLines(lines, [invoice as IssuedDocument]).map(({ kind }) => kind)).toEqual(left)
})

test('the form of an issued document shows the issued values', () => {
  // The empty `identityNum` of the record must not erase the form's number, and `mgtKey` must not
  // appear because the form has no such field.
  const form = { taxationType: '과세', identityNum: '01012345678' }
  const record = { taxationType: '비과세', identityNum: '', mgtKey: 'CR1' }
  expect(asIssued(form, { record } as IssuedDocument)).toEqual({ ...form, taxationType: '비과세' })
})
