/*
 * Covers the path of a row through a table: its cells become text, a header click yields a
 * sorting, and a search matches the row's normalized text. All cases call plain functions, without
 * a mounted component.
 */
import { expect, test } from 'vitest'
import { cellText, findsAll, nextSorting, searchText, sortRows, type ColumnType } from './table'

const rows = [
  { name: '이춘식', count: '10차', price: 500, units: ['H-2'] },
  { name: '김영자', count: '2차', price: null, units: [] },
  { name: '', count: '1차', price: 1200, units: ['H-1'] },
  { name: '박말순', count: '2차', price: 500, units: ['H-3'] },
]

// The numbers are indexes into `rows` in the expected order. For 'count', 1차 (2) comes before both
// 2차 (1, 3) and 10차 (0), because digits compare as numbers. For 'price' descending, the two 500s
// stay as 0, 3 and null stays last.
test.each<[string, string, 'asc' | 'desc', number[]]>([
  ['Korean names, empty ones last', 'name', 'asc', [1, 3, 0, 2]],
  ['descending, empty ones still last', 'name', 'desc', [0, 3, 1, 2]],
  ['numbers in texts; equal ones keep their order', 'count', 'asc', [2, 1, 3, 0]],
  ['numbers', 'price', 'desc', [2, 0, 3, 1]],
  ['lists', 'units', 'asc', [2, 0, 3, 1]],
])('%s', (_, key, dir, order) =>
  expect(sortRows(rows, { key, dir })).toEqual(order.map((index) => rows[index])),
)

test('clicks on a header sort ascending, descending, then not at all, by the column value', () => {
  const value = (row: { count: string }) => Number.parseInt(row.count)
  const first = nextSorting({ key: 'name', dir: 'desc' }, { key: 'count', label: '', value })
  const second = nextSorting(first, { key: 'count', label: '', value })
  expect([first?.dir, second?.dir, nextSorting(second, { key: 'count', label: '' })]).toEqual([
    'asc',
    'desc',
    null,
  ])
  // The column's `value` travels along as `by`, so 10 is compared with 2 and 1.
  expect(sortRows(rows, second!)[0].count).toBe('10차')
})

test.each([
  ['01012345678', true],
  ['김영자 산소', true],
  ['산소 김영자', true],
  ['5l', true],
  ['이춘식', false],
  ['산소 이춘식', false],
])('"%s" is found in any field, ignoring case, blanks and hyphens: %s', (search, isFound) => {
  // Null is dropped and the phone number becomes 01012345678.
  const text = searchText(['김영자', '010-1234-5678', null, '가정용 산소발생기 5L'])
  expect(findsAll(search)(text)).toBe(isFound)
})

test.each<[ColumnType, unknown, string]>([
  ['phone', '0212345678', '02-1234-5678'],
  ['phone', '010-1234-5678 (아들)', '010-1234-5678 (아들)'],
  ['money', 0, '0'],
  ['money', null, ''],
  ['date', '2026-05-01 09:30:00', '2026-05-01'],
  ['count', 1200, '1,200'],
  ['text', undefined, ''],
  ['text', 40304306, '40304306'],
])('a column of type %s writes %s as "%s"', (type, value, text) =>
  expect(cellText({ key: 'value', label: '', type }, { value })).toBe(text),
)
