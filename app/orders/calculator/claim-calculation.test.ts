/*
 * Checks the amounts the calculator shows for sensors, consumables and assistive devices, with
 * results worked out by hand. The sensor cases run a chain: detectSensors turns an order line into
 * a prescription, the test adds days and patient data, and sensorShares computes the split. The
 * tests share one sensor line and copy it with changes, so none of them affects another.
 */
import { describe, expect, test } from 'vitest'
import { assistiveShares, CALCULATOR_DEVICES, DEVICE_CATEGORIES } from './assistive-calculation'
import { quantityOf, type CalculatorLine } from './calculator-lines'
import {
  changeType,
  consumableShares,
  detectSensors,
  emptyPrescription,
  sensorShares,
} from './diabetes-calculation'

/**
 * The category is what marks this line as a sensor; name and model are used to find the product.
 */
const sensorLine = {
  id: 1,
  name: '리브레 센서',
  model: 'FreeStyle Libre 2',
  category: '연속혈당측정용 전극',
  price: 100_000,
  quantity: 7,
  isBox: false,
  pieces: 1,
} satisfies CalculatorLine

describe('sensors', () => {
  test('in the order select a sensor claim', () =>
    expect(detectSensors(emptyPrescription(), [sensorLine])).toMatchObject({
      diabetesType: '제1형',
      insulinUsage: '투여',
      useCGM: true,
      cgmProduct: 'FreeStyle Libre',
    }))
  // The purchase is 7 × 100,000 = 700,000 won, so 90% gives 630,000 and 70% gives 490,000.
  test.each([
    ['a child with a pump', { patientAge: '12', hasInsulinPump: true }, 90, 630_000],
    ['an adult', { patientAge: '40', hasInsulinPump: true }, 70, 490_000],
  ])('%s', (_, fields, insurerPercent, insurer) => {
    // The case's fields come last so that they replace the blank age and pump of the empty
    // prescription.
    const input = { ...detectSensors(emptyPrescription(), [sensorLine]), totalPeriodDays: '90', ...fields }
    expect(sensorShares(input, [sensorLine])).toMatchObject({ insurerPercent, row: { insurer } })
  })
  test('are not supported for type 2, even if they were ticked before', () => {
    // With a type already set, detectSensors keeps it and still ticks useCGM, so the null has to
    // come from sensorShares.
    const input = { ...emptyPrescription(), diabetesType: '제2형' as const, insulinUsage: '투여' as const }
    expect(
      sensorShares({ ...input, ...detectSensors(input, [sensorLine]), totalPeriodDays: '90' }, [sensorLine]),
    ).toBeNull()
    expect(changeType({ ...input, useCGM: true, cgmProduct: 'x' }, '제2형')).toMatchObject({
      useCGM: false,
      cgmProduct: '',
    })
  })
})

test('a row shows quantity, unit and price', () => {
  // 3 × 20,000 = 60,000 stays below the cap of 1,000,000, and 90% of it is 54,000.
  const box = { ...sensorLine, name: '시험지', price: 20_000, quantity: 3, isBox: true }
  expect(consumableShares([box], 1_000_000)[0]).toMatchObject({
    qtyDesc: '3박스 × 20,000원',
    insurer: 54_000,
  })
})

test('the patient pays what exceeds the support for an assistive device', () => {
  const input = {
    claimType: 'general' as const,
    disabilityType: '그 밖의 보조기기',
    type: '수동휠체어-일반형',
    standardAmount: '480000',
    announcedAmount: '500000',
  }
  // 90% of the standard amount 480,000 is 432,000; the remaining 68,000 of the announced 500,000
  // falls to the patient.
  expect(assistiveShares(input, 0)).toMatchObject({ claimAmount: 432_000, patientAmount: 68_000 })
  expect(assistiveShares({ ...input, claimType: 'basic' }, 0)).toMatchObject({
    claimAmount: 480_000,
    patientAmount: 20_000,
  })
  // Without an announced amount the second argument serves as the price: 90% of 300,000 is
  // 270,000. If that is 0 as well, there is nothing to compute.
  expect(assistiveShares({ ...input, announcedAmount: '' }, 300_000)).toMatchObject({ claimAmount: 270_000 })
  expect(assistiveShares({ ...input, announcedAmount: '' }, 0)).toBeNull()
})

test('the device list and the limits of a quantity', () => {
  expect(CALCULATOR_DEVICES).toHaveLength(81)
  expect(DEVICE_CATEGORIES).toHaveLength(8)
  // Quantities are held between 1 and 999, and text without leading digits counts as 1.
  expect(['0', '1000', '12a', 'x'].map(quantityOf)).toEqual([1, 999, 12, 1])
})
