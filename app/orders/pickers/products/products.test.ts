/*
 * Checks the rules behind the product picker as plain functions, without page or server: which
 * lines an order accepts, which line a repeated pick raises, how shop options, prices and colours
 * are read, and what is shown for a rented unit. Stock rows are built with the real converters and
 * turned into order lines by `lineOf`, so the rules see lines shaped as in the app.
 */
import { describe, expect, test, vi } from 'vitest'
import { isRentedOut } from '@/core'
import type { OrderLine } from '@/core/order/line'
import { lineOfItem } from '@/core/order/line-sources'
import type { Trade } from '@/core/order/order-record'
import { amountText, catalogOptionChoices, getCatalogOptionText, toCatalogLine } from './catalog-item'
import { lineToRaise, sourceConflict, tradeConflict } from './pick-rules'
import { historyHtml, rentalPeriod } from './rented-unit'
import { distinctRows, normalizeField, toInsuredRow, toOwnRow, type StockRow } from './stock-row'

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
const wheelchair = toOwnRow({ num: 1_000_002, name3: '휠체어', target: '구입 또는 대여' })
const bath = toInsuredRow({
  num: 12,
  pitem: '목욕의자',
  pname: '편한 의자',
  pcode: 'F1',
  buy_price: '90000원',
})
const lineOf = (row: StockRow, trade: Trade = '구입') => lineOfItem(row.item, trade)
/**
 * The only line with a shop as its source; lines made by `lineOf` count as own stock, `warehouse`.
 */
const shopLine = toCatalogLine({ canonical_id: 'k-1', source: 'kaha', name: '거즈', shop_price: '3000' })

// The source is checked first and the trade only if the source fits. Mixed trades share no trade,
// so neither purchase nor rental is refused then.
describe('an order takes lines of one source and one trade', () => {
  test.each([
    ['an empty order accepts all', [], 'kaha', '대여', null],
    [
      'a shop item after own stock',
      [lineOf(bath)],
      'kaha',
      '구입',
      '현재 주문에는 내 창고 품목만 추가할 수 있습니다.',
    ],
    ['an item of another shop', [shopLine], 'eroum', '구입', '현재 주문에는 가하 품목만 추가할 수 있습니다.'],
    [
      'own stock after a shop item',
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
    [
      'an order of mixed trades accepts all',
      [lineOf(strips), lineOf(wheelchair, '대여')],
      'warehouse',
      '대여',
      null,
    ],
  ])('%s', (_, lines: OrderLine[], source, trade, refusal) =>
    expect(sourceConflict(lines, source) ?? tradeConflict(lines, trade)).toBe(refusal),
  )
})

// `raised` is the index of the expected line. `toBe` compares identity, because the picker changes
// the order's own line and a copy would lose the raise.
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
  ])('%s', (_, lines: OrderLine[], row, trade, raised) =>
    expect(lineToRaise(lines, row.item, trade)).toBe(raised === undefined ? undefined : lines[raised]),
  )
})

/**
 * The blank and null values must vanish from both the text and the choices.
 */
const black = { name: '색상', values: ['블랙', '', null, '화이트'] }
// Options may be an object or JSON text, and unreadable text counts as none. Choices come from the
// variants, or else from a single dimension; two dimensions without variants give none, since
// their valid combinations are unknown.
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

// `Number` turns '', null and false into 0, so these need their own check to become "-" instead of
// "0원".
test('0 is an amount; empty and non-numeric values are not', () => {
  expect([0, '12000', '', null, undefined, false, '문의'].map(amountText)).toEqual([
    ...['0원', '12,000원'],
    ...['-', '-', '-', '-', '-'],
  ])
})

test('colours are read in every format; repeated and nameless products are dropped', () => {
  expect([' a, ,b', ['a', { name: 'b' }, { code: 'c' }, null], '', null].map(normalizeField)).toEqual([
    'a, b',
    'a, b, c',
    null,
    null,
  ])
  // The second row differs from the first only in `num` and counts as a repeat; the third has
  // another barcode and stays; the last is dropped for its empty `name2`.
  const rows = [strips, { ...strips, num: 5 }, { ...strips, bcode: '881' }, { ...strips, name2: '' }]
  expect(distinctRows(rows)).toEqual([rows[0], rows[2]])
})

describe('a rented concentrator', () => {
  const unit = { num: 1, oxy_number: 'H-1', oxy_name: '<발생기>', oxy_status: '1', oxy_rental_name: '김하늘' }

  // Each case changes one field of a rented unit. A status of 0 or the renter 매장 is enough to make
  // it available.
  test.each([
    ['is rented out', {}, true],
    ['is in the shop', { oxy_rental_name: '매장' }, false],
    ['has come back', { oxy_status: 0 }, false],
  ])('%s', (_, change, rented) => expect(isRentedOut({ ...unit, ...change })).toBe(rented))

  // New York lies behind UTC, where a date read as midnight UTC would be shown as the day before.
  test.each(['Asia/Seoul', 'America/New_York'])('shows its period if both ends are known, in %s', (zone) => {
    vi.stubEnv('TZ', zone)
    const own = { oxy_rental_start: '2026-01-05', oxy_rental_end: '2026-07-04' }
    // 'x' is no date, so the first pair is incomplete and the unit's own pair is shown, not a mix
    // of both.
    expect(rentalPeriod({ ...unit, ...own, rental_start: '2025-01-01', rental_end: 'x' })).toBe(
      '2026. 1. 5. ~ 2026. 7. 4.',
    )
    expect(rentalPeriod({ ...unit, rental_start: '2026-01-05' })).toBe('')
    vi.unstubAllEnvs()
  })

  test('shows its last eight events as text', () => {
    // Twelve entries give eight lines and a remainder of 12 - 8 = 4. The markup in notes and name
    // must come out as text.
    const entries = Array.from({ length: 12 }, (_, num) => ({ num, notes: '<b>점검</b>' }))
    const html = historyHtml(entries, unit)
    expect(html.match(/&lt;b&gt;점검/g)).toHaveLength(8)
    expect(html).toContain('&lt;발생기&gt; (H-1) 최근 기기 이력')
    expect(html).toContain('외 4건은')
    expect(historyHtml([], unit)).toBe('')
  })
})
