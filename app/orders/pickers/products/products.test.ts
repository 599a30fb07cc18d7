import { describe, expect, test } from 'vitest'
import type { OrderLineDraft } from '../../shared/order-record'
import { amountText, catalogOptionChoices, getCatalogOptionText, toCatalogLine } from './catalog-item'
import { lineToRaise, raiseLine, toSetLines, toStockLine, whyNotAs, whyNotFromSource } from './picked-line'
import { historyHtml, isRentedOut, rentalPeriod } from './rented-unit'
import { distinctRows, normalField, toInsuredRow, toOwnRow, type StockRow } from './stock-row'

const none = { colors: [], sizes: [] }
const strips = toOwnRow({
  num: 1_000_001,
  name0: '당뇨용품',
  name3: '검사지',
  bcode: '880',
  icode: 'DM1',
  price: 15_000,
  price2: 900,
  options: { bcode: ['880'] },
})
const wheelchair = { ...strips, num: 1_000_002, name2: '휠체어', target: '구입 또는 대여' }
const bath = toInsuredRow({
  num: 12,
  pitem: '목욕의자',
  pname: '편한 의자',
  pcode: 'F1',
  buy_price: '90000원',
})
const lineOf = (row: StockRow, trade = '구입') => toStockLine(row, trade, none)
const shopLine = toCatalogLine({ canonical_id: 'k-1', source: 'kaha', name: '거즈', shop_price: '3000' })

describe('an order takes lines of one source and one trade', () => {
  test.each([
    ['an empty order takes all', [], 'kaha', '대여', null],
    [
      'own stock stays own stock',
      [lineOf(bath)],
      'kaha',
      '구입',
      '현재 주문에는 내 창고 품목만 추가할 수 있습니다.',
    ],
    [
      'a shop stays with itself',
      [shopLine],
      'eroum',
      '구입',
      '현재 주문에는 가하 품목만 추가할 수 있습니다.',
    ],
    [
      'a shop and own stock',
      [shopLine],
      'warehouse',
      '구입',
      '현재 주문에는 가하 품목만 추가할 수 있습니다.',
    ],
    [
      'rent after purchase',
      [lineOf(strips)],
      'warehouse',
      '대여',
      '현재 주문에는 구입 제품만 추가할 수 있습니다.',
    ],
    ['mixed trades take all', [lineOf(strips), lineOf(wheelchair, '대여')], 'warehouse', '대여', null],
  ])('%s', (_, lines: OrderLineDraft[], source, trade, refusal) =>
    expect(whyNotFromSource(lines, source) ?? whyNotAs(lines, trade)).toBe(refusal),
  )
})

describe('a repeated pick', () => {
  test.each([
    ['the same item', [lineOf(strips)], strips, '구입', 0],
    ['the same insured product', [lineOf(bath)], bath, '구입', 0],
    ['another item', [lineOf(strips)], wheelchair, '구입', undefined],
    [
      'the same item in an order of mixed trades',
      [lineOf(strips), lineOf(bath, '대여')],
      strips,
      '구입',
      undefined,
    ],
    ['a collected line', [{ ...lineOf(strips), quantity: -1 }], strips, '구입', undefined],
  ])('%s', (_, lines: OrderLineDraft[], row, trade, raised) =>
    expect(lineToRaise(lines, row, trade)).toBe(raised === undefined ? undefined : lines[raised]),
  )

  test('adds a piece with its entries; lists out of step are left alone', () => {
    const line = { ...lineOf(strips), colors: [], colorOptions: ['블랙'], notes: ['급함'] }
    raiseLine(line, strips)
    expect(line).toMatchObject({
      quantity: 2,
      barcodes: ['880 (DM1)', '880 (DM1)'],
      colors: [],
      notes: ['급함', ''],
      options: { bcode: ['880', '880 (DM1)'], note: ['', ''] },
      setBuyprice: 30_000,
      setUnitprice: 30_000,
    })
    expect(strips.options.bcode).toEqual(['880'])
  })
})

test('lines carry the price of their trade; a set gives one line for each item with its count', () => {
  expect(lineOf(wheelchair, '대여')).toMatchObject({ unitprice: 900, setRentprice: 900, setBuyprice: 0 })
  expect(lineOf(bath)).toMatchObject({ unitprice: 90_000, barcodes: [''], code: 'F1', pname: '편한 의자' })
  const set_items = [
    { id: 1, product_set_id: 5, name: '휠체어', price: 100 },
    { id: 2, product_set_id: 5, category: '기저귀', name: '대형', quantity: 4, price: 10 },
  ]
  expect(toSetLines({ ...strips, isSet: true, set_name: '퇴원', set_items })).toMatchObject([
    { num: 5, name: '세트 품목', quantity: 1, set_item_id: 1 },
    { name4: '4개', quantity: 4, barcodes: [''], setUnitprice: 40, set_items: [set_items[1]] },
  ])
})

test('shop items are known by a number of their own', () => {
  const numbers = ['a', 'b', 'a', null].map((canonical_id) => toCatalogLine({ canonical_id }).num as number)
  expect(numbers[0]).toBe(numbers[2])
  expect(new Set(numbers).size).toBe(3)
  expect(numbers[3]).toBe(10_000_000)
  expect(Math.min(...numbers)).toBe(10_000_000)
})

const black = { name: '색상', values: ['블랙', '', null, '화이트'] }
test.each([
  ['no JSON', '{', '-', []],
  ['one dimension', { dimensions: [black] }, '색상: 블랙, 화이트', ['블랙', '화이트']],
  [
    'two dimensions',
    JSON.stringify({ dimensions: [black, { name: '사이즈' }] }),
    '색상: 블랙, 화이트 / 사이즈',
    [],
  ],
  ['variants', { variants: [{ select: { 색상: '블랙', 사이즈: 'M' } }, { select: {} }] }, '-', ['블랙 / M']],
])('options of a shop item: %s', (_, options, text, choices) =>
  expect([getCatalogOptionText({ options }), catalogOptionChoices({ options })]).toEqual([text, choices]),
)

test('amounts: 0 is one, nothing and words are none', () => {
  expect([0, '12000', '', null, undefined, false, '문의'].map(amountText)).toEqual([
    ...['0원', '12,000원'],
    ...['-', '-', '-', '-', '-'],
  ])
})

test('rows: colours in any form, each product once, none without a name', () => {
  expect([' a, ,b', ['a', { name: 'b' }, { code: 'c' }, null], '', null].map(normalField)).toEqual([
    'a, b',
    'a, b, c',
    null,
    null,
  ])
  const rows = [strips, { ...strips, num: 5 }, { ...strips, bcode: '881' }, { ...strips, name2: '' }]
  expect(distinctRows(rows)).toEqual([rows[0], rows[2]])
})

describe('a rented concentrator', () => {
  const unit = { num: 1, oxy_number: 'H-1', oxy_name: '<발생기>', oxy_status: '1', oxy_rental_name: '김하늘' }

  test.each([
    ['is out', {}, true],
    ['stands in the shop', { oxy_rental_name: '매장' }, false],
    ['has come back', { oxy_status: 0 }, false],
  ])('%s', (_, change, rented) => expect(isRentedOut({ ...unit, ...change })).toBe(rented))

  test('names its period when both ends are known', () => {
    const own = { oxy_rental_start: '2026-01-05', oxy_rental_end: '2026-07-04' }
    expect(rentalPeriod({ ...unit, ...own, rental_start: '2025-01-01', rental_end: 'x' })).toBe(
      '2026. 1. 5. ~ 2026. 7. 4.',
    )
    expect(rentalPeriod({ ...unit, rental_start: '2026-01-05' })).toBe('')
  })

  test('shows its last eight events as text', () => {
    const entries = Array.from({ length: 12 }, (_, num) => ({ num, notes: '<b>점검</b>' }))
    const html = historyHtml(entries, unit)
    expect(html.match(/&lt;b&gt;점검/g)).toHaveLength(8)
    expect(html).toContain('&lt;발생기&gt; (H-1) 최근 기기 이력')
    expect(html).toContain('외 4건은')
    expect(historyHtml([], unit)).toBe('')
  })
})
