/*
 * Pins down which order lines a claim takes, at what quantity and price, and which lines remain
 * for no claim. Small stored records go through `lineOfStored`, so the goods are recognised from
 * their names and not from flags set by the test. A table covers `claimedLines` for the three
 * kinds of claim, and a separate test covers `unclaimedLines`.
 */
import { expect, test } from 'vitest'
import { lineOfStored } from '@/core/order/line-sources'
import { claimedLines, unclaimedLines, type ClaimScope } from './claimed-lines'
import type { ClaimKind } from './kinds'

/**
 * The barcode serves twice: as `name3` it becomes the name shown in the expected rows, and in
 * `options` it is what a claim's device number is matched with.
 */
const device = (name2: string, barcode: string, rentprice: number, quantity = 1) =>
  lineOfStored({
    name1: '산소발생기',
    name2,
    name3: barcode,
    quantity,
    selected_target: '대여',
    rentprice,
    options: { bcode: [barcode] },
  })
const sold = (name0: string, name1: string, name3: string, buyprice: number, quantity = 1) =>
  lineOfStored({ name0, name1, name3, buyprice, quantity })

/**
 * The cases share these lines. A case that needs another quantity spreads a line into a new object
 * instead of changing it.
 */
const HOME = device('가정용', 'H-1', 120_000)
const PORTABLE = device('휴대용', 'P-1', 190_000)
const FILTERS = sold('기타용품', '산소소모품', '흡입 필터', 30_000, 2)
const NEEDLES = sold('당뇨용품', '인슐린주사기', '펜니들', 17_000, 3)
const STRIPS = sold('당뇨용품', '혈당측정검사지', '케어센스 N 검사지', 15_000)
const SENSORS = sold('당뇨용품', '소모성재료', '덱스콤 G7', 98_000, 9)
const PRESSURE_MONITOR = sold('기타용품', '측정기', '자동 혈압계', 62_000)
const WHEELCHAIR = sold('보조기기', '수동휠체어', 'NW 20', 480_000)
const CUSHION = sold('보조기기', '방석', '방석', 50_000)

/**
 * The expected rows hold name, quantity and price.
 */
type Case = [string, ClaimKind, ClaimScope, Parameters<typeof claimedLines>[2], (string | number)[][]]
// Oxygen rows follow the order of the kinds, not of the lines, so the home device comes first even
// if the order lists it last. Eleven days of portable use cost 100,000 instead of the line's
// 190,000, and a lacking home device gets the default rent of 120,000. Two lines of the claimed
// model both keep 480,000, because the claimed amount cannot be assigned to one of them.
test.each<Case>([
  [
    'goods sold with a concentrator are not claimed',
    'oxygen',
    { receipt_type: '가정용' },
    [HOME, FILTERS, PORTABLE],
    [['H-1', 1, 120_000]],
  ],
  [
    'a portable device for eleven days',
    'oxygen',
    { receipt_type: '동시접수', mobile_start_date: '2026-01-01', mobile_end_date: '2026-01-11' },
    [PORTABLE, HOME],
    [
      ['H-1', 1, 120_000],
      ['P-1', 1, 100_000],
    ],
  ],
  [
    'a device returned since',
    'oxygen',
    { receipt_type: '가정용' },
    [device('가정용', 'H-1', 110_000, -1), PORTABLE],
    [['H-1', 1, 110_000]],
  ],
  [
    'after a replacement, each claim has the device that it names',
    'oxygen',
    { receipt_type: '가정용', home_oxygen_number: 'H-1' },
    [device('가정용', 'H-1', 110_000, -1), device('가정용', 'H-2', 120_000)],
    [['H-1', 1, 110_000]],
  ],
  [
    'a device that the order lacks',
    'oxygen',
    { receipt_type: '동시접수' },
    [PORTABLE],
    [
      ['-', 1, 120_000],
      ['P-1', 1, 190_000],
    ],
  ],
  [
    'a device of unknown kind is the one that the order lacks',
    'oxygen',
    { receipt_type: '동시접수' },
    [device('', 'X-1', 150_000), device('휴대용 5L', 'P-1', 190_000)],
    [
      ['X-1', 1, 150_000],
      ['P-1', 1, 190_000],
    ],
  ],
  [
    'supplies without sensors and other goods',
    'diabetes',
    {},
    [SENSORS, NEEDLES, PRESSURE_MONITOR, STRIPS],
    [
      ['펜니들', 3, 17_000],
      ['케어센스 N 검사지', 1, 15_000],
    ],
  ],
  [
    'sensors only',
    'diabetes',
    { continuous_glucose: true },
    [SENSORS, NEEDLES, PRESSURE_MONITOR],
    [['덱스콤 G7', 9, 98_000]],
  ],
  [
    'returned supplies are not claimed',
    'diabetes',
    {},
    [NEEDLES, { ...STRIPS, quantity: -1 }],
    [['펜니들', 3, 17_000]],
  ],
  [
    'the claimed model at the claimed amount, other lines at their price',
    'assistance',
    { model_name: 'nw20', claim_amount: '432,000' },
    [CUSHION, WHEELCHAIR],
    [
      ['방석', 1, 50_000],
      ['NW 20', 1, 432_000],
    ],
  ],
  [
    'two lines of the claimed model',
    'assistance',
    { model_name: 'NW20', claim_amount: '432,000' },
    [WHEELCHAIR, { ...WHEELCHAIR }],
    [
      ['NW 20', 1, 480_000],
      ['NW 20', 1, 480_000],
    ],
  ],
])('%s', (_, kind, claim, lines, expected) => {
  const found = claimedLines(kind, claim, lines)
  // A dash stands for a null line, that is, a device the order lacks.
  expect(found.map(({ line, quantity, price }) => [line?.item.name ?? '-', quantity, price])).toEqual(
    expected,
  )
})

test('lines that no claim contains', () => {
  const lines = [SENSORS, NEEDLES, PRESSURE_MONITOR]
  // The sensor claim takes the sensors alone, so the needles remain although they are diabetes
  // supplies.
  expect(unclaimedLines('diabetes', [{ continuous_glucose: true }], lines)).toEqual([
    NEEDLES,
    PRESSURE_MONITOR,
  ])
  // The empty scope is a claim for supplies other than sensors. It takes the needles, and the
  // monitor remains because no diabetes claim can contain it.
  expect(unclaimedLines('diabetes', [{ continuous_glucose: true }, {}], lines)).toEqual([PRESSURE_MONITOR])
})
