/*
 * Checks the support calculation, the reading of prescriptions and the reuse of earlier orders
 * with worked amounts. Most cases build a calculation with `calcOf`, pass it to `supportView` with
 * the shared `strips` and `sensor` lines, and compare what the derived functions return. Because
 * these two lines are shared, a test that needs another quantity works on a copy.
 */
import { describe, expect, test } from 'vitest'
import { blankCalc, conditionsOf, type DiabetesCalc } from '../../diabetes/support'
import { setQuantity } from '@/core/order/line'
import { itemOfStock, lineOfItem, lineToOrderAgain } from '@/core/order/line-sources'
import { readFields } from './prescription-reading'
import {
  patientSharesOf,
  purchaseGuidesOf,
  quantityCorrections,
  quantityGuideOf,
  summaryOf,
  supportView,
  warningsOf,
} from '../../diabetes/support-view'

/**
 * Fields not given keep their blank values, notably 90 days and daily counts of 0.
 */
const calcOf = (fields: Partial<DiabetesCalc>) => ({
  ...blankCalc(),
  ...fields,
})
const line = (quantity: number, sent: object) => {
  const made = lineOfItem(itemOfStock({ name0: '당뇨용품', ...sent }))
  setQuantity(made, quantity)
  return made
}
const box = { type: '박스', pieces_per_box: 50, price: 20_000 }
/**
 * Eight boxes of 50 strips for 160,000 in total, one box more than 4 tests a day over 90 days
 * allow.
 */
const strips = line(8, { name1: '혈당시험지', name3: '시험지', ...box })
/**
 * Seven sensors of 14 days each last 98 days, so one is beyond a 90-day prescription.
 */
const sensor = line(7, { name1: '연속혈당측정용 전극', name2: 'FreeStyle Libre', price: 70_000 })

describe('consumables', () => {
  const calc = calcOf({
    diabetesType: '제2형',
    insulinUsage: '투여',
    patientAge: '40',
    insulinCount: '2',
    bloodTestCount: 4,
  })
  const view = supportView(calc, [strips])
  test('are supported up to the daily cap', () => {
    // 1,800 a day × 90 days = 162,000. The purchase of 160,000 stays below it, so the insurer pays
    // 90 percent of the whole, 144,000.
    expect(view.cap).toEqual({ dailyCap: 1800, totalDays: 90, capTotal: 162_000 })
    expect(view.totals).toMatchObject({ totalPurchase: 160_000, totalInsurer: 144_000, totalPatient: 16_000 })
    expect(summaryOf(calc, view).condition).toBe('제2형 · 인슐린 투여 · 90일 처방')
  })
  test('beyond the prescription cause a warning and can be reduced to the allowed quantity', () => {
    // 4 tests × 90 days = 360 strips, and 360 / 50 = 7.2 is rounded down to 7 boxes.
    expect(warningsOf(view)).toEqual(['시험지 수량 초과 (허용 7박스 / 현재 8박스)'])
    expect(quantityCorrections(view)).toEqual([[strips, 7]])
    const fewer = supportView(calc, [{ ...strips, quantity: 5 }])
    expect(purchaseGuidesOf(fewer)).toEqual(['시험지 최대 7박스까지 구매 가능 (2박스 더 구매 가능)'])
  })
  test('a box without a number of pieces is not matched, and the reason is shown', () => {
    // Neither a correction nor a guide may appear, as no limit can be calculated without the
    // pieces.
    const unknown = supportView(calc, [line(1, { name1: '혈당시험지', name3: '시험지', type: '박스' })])
    expect([quantityCorrections(unknown), purchaseGuidesOf(unknown)]).toEqual([[], []])
    expect(quantityGuideOf(calc, unknown)).toContain('박스당 개수가 없어')
  })
  test('name the prescription conditions that are missing', () => {
    const open = calcOf({ diabetesType: '제2형', insulinUsage: '투여' })
    // No age is given, so the adult default applies and type 2 with insulin needs the injection
    // count.
    expect(supportView(open, [strips]).missing).toEqual(['인슐린주사 횟수'])
    // Insulin use is not listed as missing until a type is chosen, and the days are already filled
    // with 90.
    expect(supportView(calcOf({}), [strips]).missing).toEqual(['당뇨 유형'])
    expect(quantityGuideOf(open, supportView(open, [strips]))).toContain('혈당검사 횟수')
  })
})

test('the insurer covers six sensors; the patient pays for the seventh', () => {
  const calc = calcOf({
    diabetesType: '제1형',
    insulinUsage: '투여',
    patientAge: '30',
    useCGM: true,
    cgmProduct: 'FreeStyle Libre',
  })
  const view = supportView(calc, [sensor])
  // Six sensors cost 420,000, of which 70 percent is 294,000. The patient pays the other 126,000
  // plus 70,000 for the seventh.
  expect(view.sensor).toMatchObject({ insurer: 294_000, patientTotal: 196_000, excessQty: 1 })
  expect(warningsOf(view)).toEqual(['연속혈당측정 지급일수 초과 (98일 / 90일)'])
  expect(purchaseGuidesOf(view)).toEqual([])
  expect(quantityCorrections(view)).toEqual([[sensor, 6]])
  // Age 12 is below 19, so the pump question appears.
  expect(supportView({ ...calc, patientAge: '12' }, [sensor]).asks.insulinPump).toBe(true)
  // Without a sensor in the order, the consumables are supported.
  expect(supportView(calc, [strips])).toMatchObject({
    usesSensors: false,
    sensor: null,
    totals: { totalPurchase: 160_000 },
  })
})

test('sensors and consumables are both supported, each up to its own limit', () => {
  const calc = calcOf({
    diabetesType: '제1형',
    insulinUsage: '투여',
    patientAge: '30',
    bloodTestCount: 4,
    useCGM: true,
    cgmProduct: 'FreeStyle Libre',
  })
  const view = supportView(calc, [strips, sensor])
  expect(quantityCorrections(view)).toEqual([
    [strips, 7],
    [sensor, 6],
  ])
  // The sensor comes first although it is the second line, because its share is set before those
  // of the supplies.
  expect([...patientSharesOf(view).entries()]).toEqual([
    [sensor, 196_000],
    [strips, 16_000],
  ])
  // Sums of both claims: 160,000 + 490,000, 144,000 + 294,000 and 16,000 + 196,000.
  expect(summaryOf(calc, view).metrics.map(({ value }) => value)).toEqual([650_000, 438_000, 212_000])
})

test('a recognised prescription fills only the fields that it contains', () => {
  // The purchase date "모름" is no date and the label "병원" has no parser, so both are dropped
  // without affecting the other fields.
  const reading = readFields([
    { name: '당뇨구분', inferText: '제2형당뇨' },
    { name: '처방일자', inferText: '2026.03.02' },
    { name: '총 처방기간', inferText: '90일' },
    { name: '구입일', inferText: '모름' },
    { name: '병원', inferText: '서울의원' },
  ])
  expect(reading).toEqual({
    info: { diabetesType: '제2형당뇨', prescriptionDate: '2026-03-02' },
    calc: { diabetesType: '제2형', totalPeriodDays: '90' },
  })
  expect(readFields([{ name: '병원', inferText: 'x' }])).toBeNull()
})

test('an earlier order provides prices and conditions, but no quantities or barcodes', () => {
  const stored = {
    b_product_id: 1_000_007,
    name: '당뇨용품',
    name3: '검사지 50매',
    target: '구입',
    buyprice: '9000',
    options: { bcode: 'A' },
    quantity: 3,
  }
  expect(lineToOrderAgain(stored)).toMatchObject({
    item: { num: 1_000_007, category: '당뇨용품', name: '검사지 50매' },
    price: 9000,
    quantity: 1,
    units: [{ barcode: '' }],
    cameWith: 'earlier order',
  })
  // Old orders did not store the choice of purchase or rental, so the item's `target` decides.
  expect(lineToOrderAgain({ ...stored, target: '대여', rentprice: 500 })).toMatchObject({
    trade: '대여',
    price: 500,
  })
  // A period of 0 days is a stored value and must survive, unlike a missing one.
  expect(conditionsOf({ diabetes_type: '임신성당뇨', payment_days: 0 })).toEqual({
    diabetesType: '임신중',
    totalPeriodDays: 0,
  })
})
