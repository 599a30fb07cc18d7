import { expect, test } from 'vitest'
import { lineOfStored } from '../../shared/line-sources'
import type { StoredOrderState } from '../record/stored-order'
import { claimOrderOf } from './claim-order'

test.each([
  ['as it was ordered', '당뇨용품', '880 (DM1)', 'DM1', '880 (DM1)'],
  ['stored apart from its insurance code', '당뇨용품(E)', '880', 'DM9', '880 (DM9)'],
  ['of an article without one', '당뇨용품(E)', '880', '', '880'],
  ['of a device', '호흡(석션용품)', 'OXY-1', 'X', 'OXY-1'],
])('a barcode %s names the article to the insurer', (_, name0, bcode, icode, sent) => {
  const line = lineOfStored({ name0, icode, quantity: 1, options: { bcode: [bcode] } })
  const { products } = claimOrderOf({ id: 1, fields: {}, lines: [line] } as unknown as StoredOrderState)
  expect(products[0].barcode).toBe(sent)
})
