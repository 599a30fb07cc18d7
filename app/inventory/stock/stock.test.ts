/*
 * Checks the helpers behind the stock screens with plain objects: how an item becomes a list row,
 * how rows form sorted groups, what a tab requests, how a movement is worded, and how edited
 * fields go back into an item. No page or server is started. Most tests are tables of input and
 * expected output, so a changed rule shows up as one failing row with its values in the title.
 */
import type { ListedItem } from '@bridge/server'
import { expect, test } from 'vitest'
import { countAfter, itemFieldsOf, savedFieldsOf, withFields } from './detail/item-fields'
import { stockMovementOf } from './list/movements'
import { stockGroupsOf, stockRowOf } from './list/stock-rows'
import { requestedCategories } from './list/tabs'

/**
 * The case's own fields are spread last, so they can override these defaults, as the box cases do
 * with the type.
 */
const rowOf = (item: Partial<ListedItem>) => stockRowOf({ num: 1, name3: '품목', type: '낱개', ...item })

// Only the listed properties are compared, so each case pins a single rule. Three boxes of 10 and
// 4 loose pieces make 3 × 10 + 4 = 34; without `pieces_per_box` a box counts as one, so 3 + 4 = 7.
// Stock equal to the safety stock has a status of its own, between too little and plenty.
test.each<[string, Partial<ListedItem>, object]>([
  ['loose pieces count for boxes only', { quantity: 5, piece_quantity: 3 }, { current: 5 }],
  ['boxes', { type: '박스', quantity: 3, pieces_per_box: 10, piece_quantity: 4 }, { current: 34 }],
  ['boxes of unknown content', { type: '박스', quantity: 3, piece_quantity: 4 }, { current: 7 }],
  ['sold out', { quantity: 0 }, { status: '품절' }],
  ['below the safety stock', { quantity: 4, safety: 5 }, { status: '부족' }],
  ['at the safety stock', { quantity: 5, safety: 5 }, { status: '안전' }],
  ['above the safety stock', { quantity: 6, safety: 5 }, { status: '충분' }],
  ['rent only', { price: 0, price2: '120,000' as never }, { price: 120_000, isRentalPrice: true }],
  ['no price', {}, { price: 0, isRentalPrice: false }],
  ['options', { options: { bcode: ['880'], color: ['레드'] } }, { barcode: '880', color: '레드' }],
])('%s', (_, item, shown) => expect(rowOf(item)).toMatchObject(shown))

test('items of one model are sorted by size, then by urgency; categories have a fixed order', () => {
  const sizes = ['XL', 'M', 'S', '2XL', '95', '소'].map((size) => ({ name4: 'K1', name0: '보호대', size }))
  const items = [
    { name3: '캐뉼라', name0: '호흡(석션용품)' },
    { name3: '이름뿐', name0: '' },
    { name3: '혈압계', name0: '기타용품' },
    { name3: '', name0: '기타용품' },
    ...sizes,
    { name4: 'K1', name0: '보호대', size: 'S', quantity: 0 },
  ]
  // The index serves as `num`, so no two items share one. Each has 2 in stock except the last,
  // whose own 0 wins. The total of the first group is therefore 6 × 2 + 0 = 12. The item with an
  // empty `name3` appears in no group, and the blank category comes last.
  const groups = stockGroupsOf(items.map((item, num) => rowOf({ quantity: 2, ...item, num })))
  expect(groups.map(({ items: [{ category }], total }) => [category, total])).toEqual([
    ['보호대', 12],
    ['기타용품', 2],
    ['호흡(석션용품)', 2],
    ['', 2],
  ])
  // The sold-out S was added last but leads, because urgency decides among equal sizes. Letter
  // sizes follow their rank, not the alphabet.
  const shown = groups[0].items.map(({ size, current }) => (current ? size : `${size} 품절`))
  expect(shown).toEqual(['S 품절', 'S', 'M', 'XL', '2XL', '소', '95'])
})

// The assist tab supplies its own category and keeps a chosen subcategory; the oxygen tab supplies
// both.
test.each([
  ['purchase', '위생용품', '', '위생용품', ''],
  ['assist', '', '', '보조기기', ''],
  ['assist', '', '지팡이', '보조기기', '지팡이'],
  ['oxygen', '', '', '호흡(석션용품)', '산소발생기'],
] as const)('tab %s with "%s" and "%s" requests %s %s', (tab, category, subcategory, first, second) =>
  expect(requestedCategories({ tab, category, subcategory })).toEqual({
    category: first,
    subcategory: second,
  }),
)

/**
 * Neither this time nor those below name a zone, so all are read as local time and the differences
 * are the same on any machine.
 */
const now = new Date('2026-05-10T12:00:00')
// Stock going out is stored as a positive number and shown with a minus, while an adjustment
// carries its own sign. A customer already named in the reason is not repeated as the person, and
// takes the place of an empty reason. Ages round down: 90 minutes are shown as one hour.
test.each([
  [
    ['stock_out', 3, '주문', '김하늘', '2026-05-10T11:59:30'],
    ['-3', '주문', '김하늘', '방금'],
  ],
  [
    ['stock_adjustment', -2, '김하늘 반품', '김하늘', '2026-05-10T11:01:00'],
    ['-2', '김하늘 반품', '', '59분 전'],
  ],
  [
    ['stock_adjustment', 2, '', '김하늘', '2026-05-10T10:30:00'],
    ['+2', '김하늘', '', '1시간 전'],
  ],
  [
    ['return', 5, '반품', '', '2026-05-08T10:00:00'],
    ['+5', '반품', '', '2일 전'],
  ],
] as const)(
  'the movement %j is shown as %j',
  ([changeType, quantityChange, changeReason, customerName, createdAt], told) => {
    const move = stockMovementOf({ changeType, quantityChange, changeReason, customerName, createdAt }, now)
    expect([move.qtyDisplay, move.reason, move.person, move.time]).toEqual(told)
    // This depends on the customer's name alone, even where the person is shown blank because the
    // reason already has the name.
    expect(move.isPersonal).toBe(Boolean(customerName))
  },
)

// Untouched fields must give back the same text, even with no hyphen or with two. Once a place is
// typed, row and number are joined anew, and a blank number takes its hyphen along.
test.each([
  ['가-1', {}, '가-1'],
  ['창고', {}, '창고'],
  ['A-1-2', {}, 'A-1-2'],
  ['A-1-2', { place: { row: 'A', number: '3' } }, 'A-3'],
  ['가-1', { place: { row: '가', number: ' ' } }, '가'],
  ['가-1', { place: { row: '', number: '' } }, ''],
])('the location %s with %j is saved as "%s"', (location, typed, saved) => {
  const item = { num: 1, location }
  expect(withFields(item, { ...itemFieldsOf(item), ...typed }).location).toBe(saved)
})

// Taking out stops at zero: 1 − 2 gives 0. A count that is already negative is not lifted to zero
// by this: −5 − 1 stays −5, while −5 + 2 gives −3.
test.each([
  [{ quantity: 5 }, -2, 3],
  [{ quantity: 1 }, -2, 0],
  [{ quantity: -5 }, 2, -3],
  [{ quantity: -5 }, -1, -5],
])('%j changed by %i becomes %i', (counts, change, count) => {
  expect(countAfter({ num: 1, ...counts }, 'quantity', change)).toBe(count)
})

test('a save sends all descriptive fields, including options, but no count or price', () => {
  const item: ListedItem = {
    num: 1,
    type: '박스',
    quantity: 5,
    price: 1500,
    hashtags: ['소독,멸균'],
    options: { bcode: ['880'], color: ['레드'], size: ['95'] },
  }
  // The fields pass through unedited, so what is missing here was left out by the save itself.
  const saved = savedFieldsOf(withFields(item, itemFieldsOf(item)))
  expect(saved).toMatchObject({ bcode: '880', color: '레드', size: '95', hashtags: '소독,멸균' })
  // The item has a price and a quantity, so an empty list proves that they were dropped on the
  // way.
  expect(Object.keys(saved).filter((name) => /price|quantity|piece/.test(name))).toEqual([])
})
