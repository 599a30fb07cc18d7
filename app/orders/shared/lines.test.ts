import { describe, expect, test } from 'vitest'
import {
  addPiece,
  commitQuantity,
  emptyUnit,
  isSameItem,
  scanPiece,
  setQuantity,
  sumOfLines,
  type OrderLine,
} from '@/core/order/line'
import {
  copyLines,
  itemOfInsured,
  itemOfStock,
  lineOfItem,
  lineOfKept,
  lineOfScan,
  lineOfShopItem,
  lineOfStored,
  linesOfSet,
} from '@/core/order/line-sources'
import { piecePrice, priceDifference, totalPieces } from './line-view'
import { toSentLines } from './sent-lines'

/** Products as the server lists them. */
const strips = {
  num: 1_000_001,
  name0: '당뇨용품(E)',
  name1: '혈당측정검사지',
  name3: '검사지 50매',
  name4: 'HG-50',
  bcode: '880',
  icode: 'DM1',
  target: '구입',
  price: 15_000,
  price2: 0,
  type: '박스',
  pieces_per_box: 50,
}
const bed = {
  num: 1_000_002,
  name1: '전동침대',
  name3: '침대',
  target: '구입 또는 대여',
  price: 900,
  price2: 30,
}
const chair = {
  id: 12,
  pitem: '목욕의자',
  pname: '편한 의자',
  pcode: 'F1',
  target: '구입',
  buy_price: '90000원',
}
const device = {
  num: 1_000_003,
  name1: '산소발생기',
  name3: 'HC-500',
  bcode: 'OXY-1',
  target: '대여',
  price2: 9,
}
const bag = {
  canonical_id: 'k-1',
  source: 'kaha',
  name: '파우치',
  shop_price: '3000',
  source_url: 'u',
  image: 'i',
}
const set_items = [
  { id: 1, category: '당뇨용품', name: '검사지', price: 100, product_set_id: 5 },
  { id: 2, category: '부품', name: '필터', price: 10, quantity: 4, product_set_id: 5 },
]

const stock = (sent: object) => lineOfItem(itemOfStock(sent))
const insured = () => lineOfItem({ ...itemOfInsured(chair), sizes: ['M', 'L'] })
const sent = (line: OrderLine) => toSentLines([line])[0]

describe('a line as sent to the server', () => {
  test.each<[string, OrderLine, object]>([
    [
      'from stock: a diabetes supply with its insurance code for each piece',
      stock(strips),
      {
        id: 1_000_001,
        buyprice: 15_000,
        rentprice: null,
        selected_target: '구입',
        price: 15_000,
        options: { size: [''], color: [''], note: [''], bcode: ['880'], icode: ['DM1'] },
      },
    ],
    ['a rental', lineOfItem(itemOfStock(bed), '대여'), { buyprice: null, rentprice: 30, price: 30 }],
    ['for sale or rental: a sale', stock(bed), { buyprice: 900, selected_target: '구입' }],
    [
      'an insured product',
      insured(),
      { id: 12, buyprice: 90_000, pitem: '목욕의자', pname: '편한 의자', pcode: 'F1' },
    ],
    [
      'a set item with its quantity in the set',
      linesOfSet({ set_name: '퇴원', set_items })[1],
      { id: null, isSetItem: true, product_set_id: 5, set_item_id: '2', quantity: 4, buyprice: 10 },
    ],
    [
      'a shop item with its page and option',
      lineOfShopItem(bag, '가하', ['블랙', '화이트']),
      {
        id: null,
        isCatalogItem: true,
        catalogNum: 'k-1',
        catalogSource: 'kaha',
        catalogName: '파우치',
        catalogSourceUrl: 'u',
        catalogImageUrl: 'i',
        catalogShopPrice: 3000,
        option: '블랙',
      },
    ],
    [
      'a scan in the old format, with the first size',
      lineOfScan({ num: 1_000_004, name: '지팡이', buyprice: 7, size: 'S,M' }, '8801'),
      { id: 1_000_004, buyprice: 7, options: { bcode: ['8801'], size: ['S'] } },
    ],
    ['a scanned rental', lineOfScan(device, 'OXY-1'), { rentprice: 9, selected_target: '대여' }],
  ])('%s', (_, line, expected) => expect(sent(line)).toMatchObject(expected))

  test('of a stored order has 0 as the unused price, and the loose pieces', () => {
    const stored = { id: 31, b_product_id: 1_000_001, quantity: -2, piece_quantity: 3, buyprice: 5 }
    const line = lineOfStored(stored)
    expect(line.num).toBe(31)
    expect(toSentLines([line], 'stored')).toMatchObject([
      { id: 1_000_001, quantity: -2, piece_quantity: 3, buyprice: 5, rentprice: 0 },
    ])
  })
})

describe('a stored line', () => {
  const options = { bcode: 'A,B', size: ['M', 'L', 'S'] }
  test.each<[string, object, object]>([
    [
      'from stock has one unit for all pieces',
      { b_product_id: 1_000_001, name: '당뇨용품', quantity: 3, buyprice: '1000', options },
      { item: { category: '당뇨용품' }, price: 1000, units: [{ barcode: 'A', size: 'M' }] },
    ],
    [
      'of an insured product has a unit for each piece',
      { product_id: 12, quantity: 3, selected_target: '대여', price2: 50, options },
      {
        item: { num: 12 },
        trade: '대여',
        price: 50,
        units: [{ barcode: 'A' }, { barcode: 'B' }, { size: 'S' }],
      },
    ],
    [
      'of a shop keeps option, page and image',
      {
        isCatalogItem: 1,
        catalogNum: 12,
        catalogSource: 'eroum',
        catalog_option: '블랙',
        catalogSourceUrl: 'u',
      },
      { option: '블랙', item: { num: 12, shop: { key: 'eroum', page: 'u', options: ['블랙'] } } },
    ],
    [
      'of a set shows its own item',
      { product_set_id: 5, set_item_id: '2', set_name: '퇴원', set_items },
      { item: { category: '부품', name: '필터', set: { num: 5, item: '2' } } },
    ],
  ])('%s', (_, stored, expected) => expect(lineOfStored(stored)).toMatchObject(expected))

  test('is copied as a new one, unless it was collected', () =>
    expect(copyLines([{ id: 5, product_id: 12 }, { quantity: -1 }])).toMatchObject([
      { num: null, quantity: 1 },
    ]))

  test('is restored from a draft of an earlier version', () => {
    const kept = {
      num: 12,
      pitem: '목욕의자',
      pname: '편한 의자',
      pcode: 'F1',
      name2: '편한 의자',
      selected_target: '구입',
      quantity: 2,
      unitprice: 70,
      buyprice: 90,
      _fromRecipient: true,
      barcodes: ['A', 'B'],
      sizes: ['M', 'L'],
      colors: ['', ''],
      notes: ['급함', ''],
    }
    const line = lineOfKept(kept)
    expect(line).toMatchObject({
      price: 70,
      quantity: 2,
      cameWith: 'client',
      units: [{ note: '급함' }, { size: 'L' }],
    })
    expect(sent(line)).toMatchObject({ id: 12, pcode: 'F1' })
    expect(lineOfKept(line)).toBe(line)
    // A barcode as quantity froze the page whenever the order was opened.
    expect(lineOfKept({ ...kept, quantity: 8_800_000_000_002 }).quantity).toBe(1)
  })
})

describe('a quantity', () => {
  test('adjusts barcodes and sizes; typing 3, 1, 12 loses none of them', () => {
    const line = insured()
    for (const barcode of ['B', 'C']) addPiece(line, { barcode })
    expect(line.units.map(({ barcode, size }) => barcode + size)).toEqual(['BM', 'CM'])
    setQuantity(line, 3)
    setQuantity(line, '1')
    expect(line.units).toHaveLength(1)
    setQuantity(line, '12')
    expect(line.units.map(({ barcode }) => barcode).join('')).toBe('BCCCCCCCCCCC')
    setQuantity(line, 1)
    commitQuantity(line)
    setQuantity(line, 2)
    expect(line.units.map(({ barcode }) => barcode)).toEqual(['B', 'B'])
  })

  test.each([
    ['three packs without a barcode are the first three scans', '', [3, 3, 3, 4, 5]],
    ['a scan of a pack that has its barcode adds one', '880', [4, 5, 6, 7, 8]],
  ])('%s', (_, barcode, quantities) => {
    const line = { ...stock(strips), units: [emptyUnit({ barcode })] }
    setQuantity(line, 3)
    const scan = () => scanPiece(line, emptyUnit({ barcode: '880' })) && line.quantity
    expect(quantities.map(scan)).toEqual(quantities)
    expect(line.units).toEqual([emptyUnit({ barcode: '880' })])
  })

  test.each<[string, OrderLine, unknown, number]>([
    ['an empty text is one', stock(strips), '', 1],
    ['less than one is one', stock(strips), -3, 1],
    ['a barcode is no quantity', stock(strips), '8800000000028', 1],
    ['a device has a quantity of one', stock(device), 2, 1],
    ['a collected line stays unchanged', lineOfStored({ b_product_id: 1_000_001, quantity: -2 }), 5, -2],
  ])('%s', (_, line, value, quantity) => {
    setQuantity(line, value)
    expect([line.quantity, line.units.length]).toEqual([quantity, 1])
  })
})

test.each([
  ['one stock item', strips, { ...strips, name3: 'x' }, true],
  ['two stock items of one code', { ...strips, code: 'a' }, { ...bed, code: 'a' }, false],
])('%s', (_, one, other, same) => expect(isSameItem(itemOfStock(one), itemOfStock(other))).toBe(same))

test('pieces and price difference of a line', () => {
  const line = { ...stock(strips), price: 15_025, loosePieces: 7 }
  setQuantity(line, 3)
  expect([piecePrice(line), totalPieces(line), priceDifference(line)]).toEqual([301, 157, 75])
  expect(priceDifference({ ...lineOfScan(strips, '880'), price: 1 })).toBe(0)
})

test('a collected line does not reduce the totals', () => {
  const lines = [1, -1].map((quantity) =>
    lineOfStored({ ...bed, selected_target: '구입', buyprice: 900, quantity }),
  )
  expect(sumOfLines(lines)).toEqual({ quantity: 1, total: 900 })
})
