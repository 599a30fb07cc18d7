import { expect, test } from 'vitest'
import { lineOfStored } from '@/core/order/line-sources'
import type { StoredOrderState } from '../record/stored-order'
import { claimedOxygenType, claimOrderOf, linesOfClaim } from './claim-order'

test.each([
  ['with its insurance code', '당뇨용품', '880 (DM1)', 'DM1', '880 (DM1)'],
  ['stored without its insurance code', '당뇨용품(E)', '880', 'DM9', '880 (DM9)'],
  ['of a product without insurance code', '당뇨용품(E)', '880', '', '880'],
  ['of a device', '호흡(석션용품)', 'OXY-1', 'X', 'OXY-1'],
])('the barcode sent to the insurer: %s', (_, name0, bcode, icode, sent) => {
  const line = lineOfStored({ name0, icode, quantity: 1, options: { bcode: [bcode] } })
  const { products } = claimOrderOf({ id: 1, fields: {}, lines: [line] } as unknown as StoredOrderState)
  expect(products[0].barcode).toBe(sent)
})

test.each([
  ['sensors, with another claim for strips', { num: 1, continuous_glucose: 1 }, [{ num: 2 }], ['센서']],
  ['strips, with another claim for sensors', { num: 2 }, [{ num: 1, continuous_glucose: 1 }], ['검사지']],
  ['the whole order', { num: 1, continuous_glucose: 1 }, [], ['센서', '검사지']],
])('a claim for %s contains these products', (_, claim, others, names) => {
  const lines = ['센서', '검사지'].map((name) => lineOfStored({ name0: '당뇨용품', name, quantity: 1 }))
  const named = linesOfClaim(lines, claim, [claim, ...others]).map(({ item }) => item.name)
  expect(named).toEqual(names)
})

test.each([
  ['oxygen', [1, 2]],
  ['diabetes', [1]],
] as const)('returned devices are claimed, returned supplies are not: %s', (kind, quantities) => {
  const lines = [1, -2].map((quantity) => lineOfStored({ name: '품목', quantity }))
  const { products } = claimOrderOf({ id: 1, kind, fields: {}, lines } as unknown as StoredOrderState)
  expect(products.map(({ quantity }) => quantity)).toEqual(quantities)
})

test.each([
  ['both types', [1, 1], '가정용/휴대용'],
  ['the portable device was returned', [1, -1], ''],
  ['no device', [], '가정용'],
])('the order determines the claimed device types until one is returned: %s', (_, quantities, expected) => {
  const kinds = ['가정용', '휴대용']
  const lines = quantities.map((quantity, at) =>
    lineOfStored({ name1: '산소발생기', name2: kinds[at], quantity }),
  )
  expect(claimedOxygenType(lines)).toBe(expected)
})
