import { expect, test } from 'vitest'
import { nextSorting, sortRows } from './table'

const rows = [
  { name: '이춘식', count: '10차', price: 500 },
  { name: '김영자', count: '2차', price: null },
  { name: '', count: '1차', price: 1200 },
  { name: '박말순', count: '2차', price: 500 },
]

test.each<[string, string, 'asc' | 'desc', number[]]>([
  ['Korean names, empty ones last', 'name', 'asc', [1, 3, 0, 2]],
  ['downwards too', 'name', 'desc', [0, 3, 1, 2]],
  ['numbers in texts, equal ones in their order', 'count', 'asc', [2, 1, 3, 0]],
  ['numbers', 'price', 'desc', [2, 0, 3, 1]],
])('%s', (_, key, dir, order) =>
  expect(sortRows(rows, { key, dir })).toEqual(order.map((index) => rows[index])),
)

test('a head goes from ascending to descending to none', () => {
  const first = nextSorting({ key: 'name', dir: 'desc' }, 'price')
  const second = nextSorting(first, 'price')
  expect([first?.dir, second?.dir, nextSorting(second, 'price')]).toEqual(['asc', 'desc', null])
})
