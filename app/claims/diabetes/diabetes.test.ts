/*
 * Checks the conversion between stored claims and the form, the LOT numbers, and the amounts and
 * quantities that a claim is supported with. The cases start from one stored claim of an adult
 * with type 2 diabetes and override single fields, so each expectation depends on the few values
 * it names.
 */
import { expect, test } from 'vitest'
import type { DiabetesClaim } from '@bridge/server'
import { diabetesClaimOfRow, isIssued, lotOf, lotSlots, sentDiabetesClaim } from './record'
import { claimSupport, countOfDigits, DIABETES_CAP_TABLE } from './support'

const ADULT = '6001011234567'
const row = (fields: Partial<DiabetesClaim>): DiabetesClaim => ({
  num: 1,
  number: ADULT,
  diabetes_type: '제2형당뇨',
  insulin_type: '투여',
  insulin_count: 1,
  payment_days: 1,
  ...fields,
})

test('a stored claim is converted for the form and back', () => {
  // 15:00 UTC is midnight of the next day in Korea, hence 2026-03-02 in the form. Cutting the date
  // out of the stored text would give the day before.
  const stored = row({ number: ADULT, diabetes_date: '2026-03-01T15:00:00.000Z', continuous_glucose: true })
  const claim = diabetesClaimOfRow({ ...stored, tax_invoice_amount: '12000.00', phone: '01012345678' })
  expect(claim).toMatchObject({ prescriptionDate: '2026-03-02', continuousGlucose: true, purchaseDate: '' })
  // The form may hold the number with a hyphen; what is sent has digits only.
  claim.residentNumber = '600101-1234567'
  expect(sentDiabetesClaim(claim)).toMatchObject({
    residentNumber: ADULT,
    phone: '01012345678',
    prescriptionDate: '2026-03-02',
    purchaseDate: null,
    continuousGlucose: 1,
    taxInvoiceAmount: '12000',
    paymentDays: '1',
  })
  expect([isIssued(' '), isIssued(null), isIssued('123')]).toEqual([false, false, true])
})

test('each unit has a LOT number', () => {
  // A quantity that is not a number still gets one slot, and a line without a name gets a general
  // label. That makes 2 + 1 = 3 slots, so the fourth number, "D", is dropped.
  const lines = [
    { name: '센서', quantity: 2 },
    { name: '', quantity: Number.NaN },
  ]
  const slots = lotSlots(lines, 'A,,C,D')
  expect(slots).toEqual([
    { label: '센서 #1', lot: 'A' },
    { label: '센서 #2', lot: '' },
    { label: '품목', lot: 'C' },
  ])
  // The empty second place is kept, as otherwise "C" would move to the second sensor when the text
  // is read back.
  expect(lotOf(slots)).toBe('A,,C')
  expect(lotSlots(lines, '').map(({ lot }) => lot)).toEqual(['', '', ''])
})

test('the table of caps', () =>
  expect(DIABETES_CAP_TABLE.map(({ amount }) => amount)).toEqual([
    4500, 2500, 2500, 1300, 900, 1800, 2500, 2500, 1300,
  ]))

// The first case has a daily cap of 900 for one day, of which the insurer pays 90%: 810, leaving
// 90. An unknown injection count or an impossible birth month (13) gives a result that says what
// is missing, while zero days or no insulin type gives null. Gestational diabetes needs no
// resident number, so its cap does not depend on age.
test.each<[Partial<DiabetesClaim>, string, object | null]>([
  [{}, '일반', { capTotal: 900, insurer: 810, patient: 90, capRow: 't2-adult-1' }],
  [{}, '차상위', { capTotal: 900, insurer: 900, patient: 0 }],
  [{ insulin_count: 7 }, '', { capRow: 't2-adult-3' }],
  [
    { insulin_count: null },
    '',
    { dailyCap: null, capRow: '', capMissing: expect.stringContaining('투여 횟수') },
  ],
  [{ number: '601301' }, '', { dailyCap: null, capRow: '', capMissing: expect.stringContaining('주민번호') }],
  [
    { insulin_type: '미투여' },
    '',
    { capRow: '', capMissing: '', notSupported: expect.stringMatching('제2형') },
  ],
  [{ diabetes_type: '임신성당뇨', number: '' }, '', { dailyCap: 2500, capRow: 'gdm-ins' }],
  [{ payment_days: 0 }, '', null],
  [{ insulin_type: '' }, '', null],
])('%o of a patient "%s" is supported with %o', (fields, patientType, expected) => {
  const support = claimSupport(row(fields), { patientType })
  if (expected) expect(support).toMatchObject(expected)
  else expect(support).toBeNull()
})

test('the age at the purchase counts, not a later birthday', () => {
  // The 3 after the birth date stands for a birth in the 2000s, so this patient turns 19 on
  // 2026-01-01. The last day before gives 4500 × 90 = 405,000, the birthday itself 2500 × 90 =
  // 225,000. Without a purchase date, the order date decides.
  const child = row({ number: '0701013234567', diabetes_type: '제1형당뇨', payment_days: 90 })
  const capOn = (purchase_date: string | null, orderedOn: string) =>
    claimSupport({ ...child, purchase_date }, { orderedOn })?.capTotal
  expect([capOn('2025-12-31', ''), capOn('2026-01-01', ''), capOn(null, '2025-12-31')]).toEqual([
    405_000, 225_000, 405_000,
  ])
})

test('quantities of a claim, and of the earlier ones for the same kind of supplies', () => {
  const claim = row({ payment_days: 90, blood_count: 4 })
  const sensors = row({ num: 3, payment_days: 90, blood_count: 4, continuous_glucose: true })
  // For the first claim only number 2 counts as earlier, with 2 × 30 = 60 strips and 1 × 30 = 30
  // needles; the claim for sensors is left out.
  const claims = [claim, row({ num: 2, payment_days: 30, blood_count: 2 }), sensors]
  expect(claimSupport(claim, { claims })).toMatchObject({
    blood: { total: 360, formula: '하루 4회 × 90일 =' },
    insulin: { total: 90, formula: '하루 1회 × 90일 =' },
    sensors: null,
    earlier: { count: 1, blood: 60, insulin: 30 },
  })
  // 90 days ÷ 14 days per sensor is 6.4, rounded up to 7. The 14 days come from the product names,
  // so the call below, which passes none, gets 0.
  expect(claimSupport(sensors, { claims, products: '혈당시험지,프리스타일 리브레 2 센서' })).toMatchObject({
    blood: { total: 0 },
    sensors: { days: 14, count: 7, formula: '90일 ÷ 센서 14일' },
    earlier: { count: 0 },
  })
  expect(claimSupport(sensors, {})?.sensors).toEqual({ days: 0, count: 0, formula: '' })
  expect(countOfDigits('하루 2회')).toBe(2)
  expect(claimSupport(row({ number: '' }), {})?.terms.join(' · ')).toBe(
    '제2형 당뇨 · 나이 알 수 없음 · 인슐린 투여 하루 1회 · 자격 일반',
  )
})
