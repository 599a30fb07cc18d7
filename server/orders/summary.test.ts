/*
 * Checks the summary that `summaryOf` builds from order lines, and the kind that `orderKind`
 * derives from it. The three sample lines stand for own stock, the insured list and the shop
 * catalogue, which fill different columns. Later cases vary a copy of them.
 */
import { expect, test } from 'vitest'
import type { Row } from '../engine'
import { orderKind } from '../effects/order-kind'
import { summaryOf } from './summary'

const device = {
  b_product_id: 1_000_001,
  name: '호흡(석션용품)',
  name0: '호흡(석션용품)',
  name1: '산소발생기',
  name2: '가정용',
  name3: '발생기, 5L',
  quantity: 1,
  selected_target: '대여',
  rentprice: 120_000,
  options: { bcode: ['H-1'], size: [''], note: ['현관'] },
}
/**
 * Without a `b_product_id` the name goes to `name2` and the `b_name` columns stay empty. The
 * repeated size is listed once.
 */
const chair = {
  product_id: 7,
  name: '이동',
  name2: '휠체어',
  quantity: 2,
  selected_target: '구입',
  buyprice: 300_000,
  options: { bcode: ['A', 'B'], size: ['M', 'M'] },
}
const shopItem = {
  isCatalogItem: true,
  catalogName: '거즈',
  catalogSource: 'kaha',
  name2: '거즈',
  quantity: 3,
}

test('lists contain an entry for every line, in the same order', () => {
  // Commas separate lines, so the one inside "발생기, 5L" becomes a space. A column without any value
  // is "", not ",,". The amount is 120,000 + 2 × 300,000; the catalogue item has no price.
  expect(summaryOf([device, chair, shopItem])).toMatchObject({
    product_names: '발생기  5L,휠체어,거즈',
    b_name1: '산소발생기,,',
    b_name3: '발생기  5L,,',
    b_name4: '',
    name2: ',휠체어,',
    catalog_source: ',,kaha',
    bcode: 'H-1,A B,',
    size: ',M,',
    note: '현관,,',
    item_quantities: '1,2,3',
    target: '구입 또는 대여',
    total_amount: 720_000,
  })
})

// Once nothing is left with the customer, the total turns negative and `returned_quantity` is 0.
test.each<[string, number[], Row]>([
  ['nothing came back', [1, 2], { total_quantity: 3, returned_quantity: 0 }],
  ['some came back', [-1, 2], { total_quantity: 3, returned_quantity: 1 }],
  ['all came back', [-1, -2], { total_quantity: -3, returned_quantity: 0 }],
])('%s', (_, quantities, expected) => {
  expect(summaryOf(quantities.map((quantity) => ({ ...chair, quantity })))).toMatchObject(expected)
})

test.each<[string, Row, Row[], string]>([
  ['a concentrator makes an oxygen order', { rental_type: '' }, [chair, device], 'oxygen'],
  ['a sold one does not', {}, [{ ...device, selected_target: '구입' }], 'normal'],
  ['unless staff rent it out privately', { rental_type: '', private_rental: 1 }, [device], 'rental'],
  ['consumables make a diabetes order', {}, [{ ...chair, name: '당뇨용품(E)' }], 'diabetes'],
  ['the button decides for assistive devices', { rental_type: 'a' }, [chair], 'assistance'],
  ['a rented line is a rental', {}, [{ ...chair, selected_target: '대여' }], 'rental'],
  ['anything else is a sale', {}, [chair], 'normal'],
])('%s', (_, order, lines, kind) => {
  // `orderKind` needs the fields of the order together with the summary, as in a stored order.
  expect(orderKind({ ...order, ...summaryOf(lines) })).toBe(kind)
})
