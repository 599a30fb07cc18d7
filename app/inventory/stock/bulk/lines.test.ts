/*
 * Checks how stock items with equal names are folded into one line, and how an edit of that line
 * becomes prices for each single item. The tests build a line, alter a copy and pass the untouched
 * line along, because `priceUpdate` finds changes by comparing the two.
 */
import type { ListedItem } from '@bridge/server'
import { expect, test } from 'vitest'
import {
  parsePrice,
  priceLines,
  priceUpdate,
  pricesOf,
  setForAll,
  targetLines,
  type PriceLine,
} from './lines'

const items = [
  { num: 1, name3: '산소발생기', name2: '가정용', price: '12,000', price2: 120_000, price3: 500, size: 'S' },
  {
    num: 2,
    name3: '산소발생기',
    name2: '가정용',
    price: 15_000,
    price2: 130_000,
    price3: 600,
    target: '대여',
  },
  { num: 3, price: 1 },
  { num: 4, name3: '', price: 2, options: { size: ['L'] } },
] as unknown as ListedItem[]

test('items of one name are one line, items without a name stand alone', () => {
  // Item 1 is passed twice, but items are first collected by number, so the first line holds items
  // 1 and 2 and not three.
  expect(
    priceLines([...items, items[0]]).map(({ num, items, sale, size }) => [num, items.length, sale, size]),
  ).toEqual([
    [1, 2, 12_000, 'S'],
    [3, 1, 1, ''],
    [4, 1, 2, 'L'],
  ])
  expect(targetLines(items)[0].target).toBe('구입')
})

test.each([
  ['12,000원', 12_000],
  [null, 0],
  ['무료', 0],
  [99.9, 99],
])('the price %j is %i', (value, price) => expect(parsePrice(value)).toBe(price))

/** What is sent for the second item of the name, whose own prices are 15,000, 130,000 and 600. */
test.each<[string, Partial<PriceLine>, object]>([
  [
    'a price that was not touched stays its own',
    { supply: 700 },
    { buyprice: 15_000, rentprice: 130_000, supplyprice: 700 },
  ],
  ['an emptied price is 0', { sale: null }, { buyprice: 0, rentprice: 130_000, supplyprice: 600 }],
  [
    'a new kind brings its rent along',
    { kind: '휴대용', rent: 200_000 },
    { buyprice: 15_000, rentprice: 200_000, supplyprice: 600, name2: '휴대용' },
  ],
])('%s', (_, typed, sent) => {
  const [line] = priceLines(items)
  // The untouched line shows 12,000, 120,000 and 500 from item 1. Only a supply of 700 differs
  // from it, so item 2 keeps its own 15,000 and 130,000.
  expect(priceUpdate(items[1], { ...line, ...typed }, line)).toEqual({ b_product_id: 2, ...sent })
})

test('what a button sets reaches the items that differ, also where the first has it already', () => {
  const [line, alone] = priceLines(items)
  // The line already shows 12,000, so comparing lines would find no change. Item 2 has 15,000,
  // which puts `sale` into `unified` and gets it sent.
  const fields = setForAll(line, { sale: 12_000 }, pricesOf)
  expect(priceUpdate(items[1], { ...line, ...fields }, line)).toMatchObject({
    buyprice: 12_000,
    supplyprice: 600,
  })
  expect(setForAll(alone, { sale: 1 }, pricesOf)).toEqual({ sale: 1 })
})
