/*
 * Checks what an order contributes to a claim: the barcode of a product and the oxygen device
 * types. The lines come from `lineOfStored`, so the rows state values as they are stored, not as
 * the editor holds them.
 */
import { expect, test } from 'vitest'
import { lineOfStored } from '@/core/order/line-sources'
import type { OrderEditor } from '../record/order-editor'
import { claimedOxygenType, claimOrderOf } from './claim-order'

test.each([
  ['with its insurance code', '당뇨용품', '880 (DM1)', 'DM1', '880 (DM1)'],
  ['stored without its insurance code', '당뇨용품(E)', '880', 'DM9', '880 (DM9)'],
  ['of a product without insurance code', '당뇨용품(E)', '880', '', '880'],
  ['of a device', '보조기기', 'CANE-1', 'X', 'CANE-1'],
])('the barcode sent to the insurer: %s', (_, name0, bcode, icode, sent) => {
  const line = lineOfStored({ name0, icode, quantity: 1, options: { bcode: [bcode] } })
  const order = { id: 1, kind: 'assistance', fields: {}, lines: [line] } as unknown as OrderEditor
  const { products } = claimOrderOf(order, { num: 3 })
  expect(products[0].barcode).toBe(sent)
})

test.each([
  ['both types', [1, 1], '가정용/휴대용'],
  ['the portable device was returned', [1, -1], ''],
  ['no device', [], '가정용'],
])('the order determines the claimed device types until one is returned: %s', (_, quantities, expected) => {
  const kinds = ['가정용', '휴대용']
  // Quantities [1, -1] give a 가정용 line of 1 and a 휴대용 line of -1. The negative quantity counts as
  // collected, so the result is "" instead of both types.
  const lines = quantities.map((quantity, at) =>
    lineOfStored({ name1: '산소발생기', name2: kinds[at], quantity, selected_target: '대여' }),
  )
  expect(claimedOxygenType(lines)).toBe(expected)
})
