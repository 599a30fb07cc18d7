/*
 * Fixes the arithmetic of diabetes support with amounts written out by hand: percentages, daily
 * caps, ages, the spreading of a cap and the support for sensors. It also covers the recognition
 * of sensor products and the quantities a prescription allows, which come from other modules but
 * feed the same claims.
 */
import { describe, expect, test } from 'vitest'
import { allowedQuantities } from '@/orders/diabetes/quantities'
import {
  ageFromResidentNumber,
  dailyCapOf,
  diabetesTotalsOf,
  sensorSupportOf,
  spreadCap,
  type DiabetesType,
  type InsulinUsage,
} from './amounts'
import { matchSensorProduct, sensorProductIn } from '@/core/order/sensor-products'
import { percentOf } from '@/core/text/money'
import { setQuantity } from '@/core/order/line'
import { itemOfStock, lineOfItem } from '@/core/order/line-sources'

test('percentages are exact and round half up', () => {
  // 70 percent is 114,691.5, a half that must go up.
  expect(percentOf(163_845, 70)).toBe(114_692)
  expect(percentOf(5, 50)).toBe(3)
})

// The rows around 18 and 19 fix the age limit. An unknown age gives null except in pregnancy,
// where age plays no part, and the number of injections matters for adults of the second type
// only.
test.each<[DiabetesType, number | null, InsulinUsage, number, number | null]>([
  ['제1형', 18, '투여', 0, 4500],
  ['제1형', 19, '투여', 0, 2500],
  ['제1형', 30, '미투여', 0, null],
  ['제1형', null, '투여', 0, null],
  ['제2형', 12, '투여', 0, 2500],
  ['제2형', 12, '미투여', 0, 1300],
  ['제2형', 40, '투여', 4, 2500],
  ['제2형', 40, '투여', 2, 1800],
  ['제2형', 40, '투여', 1, 900],
  ['제2형', 40, '투여', 0, null],
  ['제2형', 40, '미투여', 3, null],
  ['임신중', null, '투여', 0, 2500],
  ['임신중', null, '미투여', 0, 1300],
  ['', 40, '투여', 1, null],
])('%s, %s years, %s, %s injections: %s won a day', (type, age, insulin, injections, cap) =>
  expect(dailyCapOf({ type, age, insulin, injections })).toBe(cap),
)

// Someone born on 1 January 1990 turns 35 on the day itself and is 34 the day before. Month 13, a
// leading letter and a number without the seventh digit give null.
test.each([
  ['900101-1234567', '2025-01-01', 35],
  ['9001011', '2024-12-31', 34],
  ['0503154', '2025-03-15', 20],
  ['9013011', '2025-01-01', null],
  ['L1234567890', '2025-01-01', null],
  ['900101', '2025-01-01', null],
])('%s is on %s %s years old', (number, today, age) => expect(ageFromResidentNumber(number, today)).toBe(age))

describe('spreading the cap over the items', () => {
  test('in proportion, with the rest for the last one', () => {
    // The first item gets 75,000 × 50,000 / 80,000 = 46,875 and the last one the remaining 28,125.
    const shares = spreadCap([50_000, 30_000], 75_000)
    expect(shares.map((share) => share.inCapAllocated)).toEqual([46_875, 28_125])
    // 90 percent of 46,875 is 42,187.5, rounded to 42,188. The last item gets what is left of
    // 67,500, which is 25,312, although its own 25,312.5 would round up.
    expect(shares.map((share) => share.insurer)).toEqual([42_188, 25_312])
    expect(shares.map((share) => share.patientTotal)).toEqual([7_812, 4_688])
    // The three shares add up to 24,300, exactly 90 percent of the cap.
    expect(spreadCap([60_000, 24_000, 9_999], 27_000).map((share) => share.insurer)).toEqual([
      15_511, 6_204, 2_585,
    ])
  })
  test('a purchase within the cap is covered in full', () =>
    expect(spreadCap([100, 205], 1000).map((share) => [share.inCapAllocated, share.insurer])).toEqual([
      [100, 90],
      [205, 185],
    ]))
  // The patient pays 22,500 within the cap and the 75,000 above it.
  test('totals', () =>
    expect(diabetesTotalsOf(300_000, 225_000)).toMatchObject({
      totalInsurer: 202_500,
      totalOverCap: 75_000,
      totalPatient: 97_500,
    }))
})

test('the order form rounds the number of sensors down, the calculator up', () => {
  // A sensor lasts 14 days, so 90 days need 6.43 sensors. Rounded down, six are covered and the
  // seventh, at 70,000, falls to the patient.
  const libre = { product: 'FreeStyle Libre', days: 90, quantity: 7, insurerPercent: 70 }
  expect(sensorSupportOf({ ...libre, price: 70_000, dailyRate: 10_000, rounding: 'down' })).toMatchObject({
    allowedQuantity: 6,
    capTotal: 840_000,
    inCapAllocated: 420_000,
    insurer: 294_000,
    overCap: 70_000,
    patientTotal: 196_000,
  })
  // Rounded up, seven sensors are allowed, and the cap of 11,000 × 14 × 7 exceeds the purchase of
  // 700,000. The insurer then pays 90 percent of all of it.
  const child = { ...libre, price: 100_000, dailyRate: 11_000, insurerPercent: 90, pooled: true }
  expect(sensorSupportOf({ ...child, rounding: 'up' })).toMatchObject({
    capTotal: 1_078_000,
    insurer: 630_000,
    patientTotal: 70_000,
  })
  // Without a price there is no result at all, not one full of zeros.
  expect(sensorSupportOf({ ...child, price: 0, rounding: 'up' })).toBeNull()
  expect(matchSensorProduct(' dexcom ')).toBe('Dexcom G5/G4 PLATINUM Sensor')
  expect(matchSensorProduct('', '거즈')).toBeNull()
})

// Meters and test strips share words with the sensors' category and must still give null.
test.each([
  ['당뇨용품 연속혈당측정용 전극 FreeStyle Libre 2 센서', 'FreeStyle Libre 2'],
  ['프리스타일 리브레 2', 'FreeStyle Libre 2'],
  ['덱스콤G7', 'Dexcom G7'],
  ['혈당시험지', null],
  ['케어센스 N 혈당측정기', null],
  ['펜니들 31G6mm', null],
])('%s names the sensor %s', (text, product) => expect(sensorProductIn(text)).toBe(product))

test('quantities that a prescription covers', () => {
  const line = (quantity: number, sent: object) => {
    const made = lineOfItem(itemOfStock(sent))
    setQuantity(made, quantity)
    return made
  }
  const lines = [
    line(8, { name0: '당뇨용품', name1: '혈당시험지', type: '박스', pieces_per_box: 50 }),
    line(10, { name0: '당뇨용품', name1: '인슐린관련용품', name3: '펜니들' }),
    line(1, { name0: '당뇨용품', name1: '펜니들', type: '박스', pieces_per_box: 100 }),
    line(1, { name0: '소모품', name3: '거즈' }),
    // The number of sensors depends on the days that one is worn, not on the tests.
    line(7, { name0: '당뇨용품', name1: '연속혈당측정용 전극', name3: 'FreeStyle Libre 2 센서' }),
  ]
  // 90 days with 4 tests make 360 strips, or 7.2 boxes of 50, so 7 are allowed. With no injections
  // the needles cannot be counted, which `countMissing` tells.
  const allowed = allowedQuantities(lines, { days: 90, bloodTests: 4, injections: 0 })
  // The gauze and the sensors get no entry.
  expect(allowed).toHaveLength(3)
  expect(allowed).toMatchObject([
    { allowableQty: 7, currentQty: 8, isBox: true, countMissing: false },
    { allowableQty: 0, countType: 'insulin', countMissing: true },
    { countType: 'insulin', countMissing: true },
  ])
})
