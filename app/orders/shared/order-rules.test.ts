import { describe, expect, test } from 'vitest'
import { formatNameWithTag, normalizeNameTag, splitNameTag } from './name-tag'
import { isSameOrderLine, toOrderLines } from './order-lines'
import type { OrderLineDraft } from './order-record'
import { monthEnd, oneMonthEnd, oneYearEnd } from './periods'
import { setQuantity, settleQuantity } from './quantities'
import { buildStockWarningMessage, mergeStockWarnings } from './stock-warnings'
import { fromStoredLine } from './stored-line'

const line = (fields: Partial<OrderLineDraft> = {}): OrderLineDraft => ({
  num: 1_000_001,
  quantity: 1,
  barcodes: [''],
  colors: [''],
  sizes: [''],
  notes: [''],
  ...fields,
})

describe('lines as the server receives them', () => {
  test.each<[string, Partial<OrderLineDraft>, object]>([
    ['a sale', { target: '구입', unitprice: 5000 }, { id: 1_000_001, buyprice: 5000, rentprice: null }],
    [
      'a rental chosen',
      { target: '구입 또는 대여', selected_target: '대여', unitprice: 7 },
      { buyprice: null, rentprice: 7 },
    ],
    [
      'a welfare item goes by its own id',
      { id: 77, pitem: 'a', pname: 'b', pcode: 'c' },
      { id: 77, pcode: 'c' },
    ],
    ['a set item has no id', { isSetItem: true, set_items: [{ id: 4 }] }, { id: null, set_item_id: '4' }],
    [
      'a shop item carries its page and option',
      { num: 10_000_005, catalogNum: 'H5', source: 'haimedi', option: 'L', source_url: 'u', unitprice: 9 },
      {
        id: null,
        isCatalogItem: true,
        catalogNum: 'H5',
        catalogSourceUrl: 'u',
        option: 'L',
        catalogShopPrice: 9,
      },
    ],
  ])('%s', (_, fields, wire) => expect(toOrderLines([line(fields)])[0]).toMatchObject(wire))

  test('insured diabetes lines send the bare barcode, and the insurance code for every unit', () => {
    const [wire] = toOrderLines([
      line({ name0: '당뇨용품(E)', icode: 'B12', quantity: 2, barcodes: ['880123 (10)', '(01)99'] }),
    ])
    expect(wire.options).toMatchObject({ bcode: ['880123', '(01)99'], icode: ['B12', 'B12'] })
  })
})

test.each<[string, Partial<OrderLineDraft>, Partial<OrderLineDraft>, boolean]>([
  ['one stock item', {}, { b_product_id: 1_000_001, num: 5 }, true],
  ['own stock never joins an insured-list line', {}, { num: 500, code: 'a' }, false],
  [
    'insured-list lines join by code and name',
    { num: 1, code: 'a', name2: 'x' },
    { num: 2, code: 'a', name2: 'x' },
    true,
  ],
  ['a collected line takes nothing', { quantity: -1 }, {}, false],
  [
    'concentrators are one line each',
    { name1: '산소발생기', bcode: 'A' },
    { name1: '산소발생기', bcode: 'B' },
    false,
  ],
  ['set items never join', { isSetItem: true }, {}, false],
])('%s', (_, existing, candidate, same) =>
  expect(isSameOrderLine(line(existing), line(candidate))).toBe(same),
)

test('typing 12 over 3 passes through 1 without losing a barcode', () => {
  const edited = line({ num: 500, quantity: 3, barcodes: ['A', 'B', 'C'], unitprice: 100 })
  setQuantity(edited, '1')
  expect(edited.barcodes).toEqual(['A'])
  setQuantity(edited, '4')
  expect(edited).toMatchObject({ quantity: 4, barcodes: ['A', 'B', 'C', 'C'], setUnitprice: 400 })
  setQuantity(edited, '2')
  settleQuantity(edited)
  setQuantity(edited, '3')
  expect(edited.barcodes).toEqual(['A', 'B', 'B'])
  setQuantity(edited, 'x')
  expect(edited.quantity).toBe(1)
})

describe('stored lines', () => {
  test('go by their item, keep their category and prices, and get an entry per unit', () => {
    const read = fromStoredLine({
      num: 31,
      product_id: 900,
      name: '당뇨용품',
      quantity: 3,
      price: '1000',
      price2: 50,
      selected_target: '대여',
      options: { bcode: 'A,B' },
    })
    expect(read).toMatchObject({
      num: 900,
      name0: '당뇨용품',
      unitprice: 50,
      setBuyprice: 3000,
      barcodes: ['A', 'B', ''],
    })
  })
  test('of a shop keep option, page and picture', () => {
    const read = fromStoredLine({
      isCatalogItem: 1,
      catalogNum: 12,
      catalogSource: 'eroum',
      catalog_option: '블랙',
      catalogSourceUrl: 'u',
      catalogImageUrl: 'i',
    })
    expect(read).toMatchObject({
      source: 'eroum',
      option: '블랙',
      source_url: 'u',
      main_image_url: 'i',
      num: 10_000_012,
    })
  })
  test('of a set are the one item that they stand for', () => {
    const set_items = [
      { id: 1, name: '마스크', category: '소모품' },
      { id: 2, name: '필터', category: '부품' },
    ]
    const read = fromStoredLine({ product_set_id: 9, set_item_id: '2', set_name: '산소 세트', set_items })
    expect(read).toMatchObject({ isSetItem: true, name: '부품', name2: '필터', set_items: [set_items[1]] })
  })
})

describe('same-name tags', () => {
  test.each([
    ['김철수A', { name: '김철수', tag: 'A' }],
    [' 김철수 (b2) ', { name: '김철수', tag: 'B2' }],
    ['김철수', null],
    ['김A', null],
    ['김철수ABC', null],
  ])('%s', (name, split) => expect(splitNameTag(name)).toEqual(split))
  test('are short, in capitals and without blanks', () => {
    expect(normalizeNameTag(' a b12345678901')).toBe('AB12345678')
    expect(formatNameWithTag('김철수', 'a')).toBe('김철수(A)')
    expect(formatNameWithTag('김철수', ' ')).toBe('김철수')
  })
})

test('shortages of many orders are told once per product', () => {
  const merged = mergeStockWarnings([
    { productId: 1, productName: '거즈', before: 2, requested: 3, after: -1 },
    { productId: 2, requested: 1, after: -1 },
    { productId: 1, productName: '거즈', before: -1, requested: 2, after: -3 },
  ])
  expect(buildStockWarningMessage(merged)).toEqual({
    title: '재고가 부족한 품목이 2개 있어요',
    description:
      '거즈 3개 부족 (재고 2개 · 주문 5개)\n품목 2 1개 부족 (재고 없음 · 주문 1개)\n입고되면 재고 관리에서 수량을 맞춰 주세요.',
  })
  expect(buildStockWarningMessage([])).toBeNull()
})

const day = (text: string) => new Date(`${text}T00:00`)
test.each([
  [oneMonthEnd, '2024-01-15', '2024-02-14'],
  [oneMonthEnd, '2024-01-31', '2024-03-01'],
  [oneMonthEnd, '2023-01-31', '2023-03-02'],
  [oneYearEnd, '2024-02-29', '2025-02-28'],
  [monthEnd, '2024-02-10', '2024-02-29'],
])('%o of %s', (rule, start, end) => expect(rule(day(start))).toEqual(day(end)))
