/*
 * Checks which page numbers a pager offers in each mode, and where its arrows lead, at the first
 * and last pages and in between.
 */
import { expect, test } from 'vitest'
import { pagerArrows, pageWindow, type PagerArrows, type PageWindow } from './page-window'

const range = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index)

// At page 27 of 30, `slide10` would start at 23, but is held at 21 so that ten pages remain. With
// no pages at all, `block10` gives an empty list.
test.each<[PageWindow, number, number, number[]]>([
  ['block10', 14, 23, range(11, 20)],
  ['block10', 21, 23, range(21, 23)],
  ['block10', 10, 25, range(1, 10)],
  ['slide10', 5, 30, range(1, 10)],
  ['slide10', 14, 30, range(10, 19)],
  ['slide10', 27, 30, range(21, 30)],
  ['slide10', 2, 3, range(1, 3)],
  ['ahead5', 9, 10, range(7, 10)],
  ['ahead5', 1, 10, range(1, 5)],
  ['five', 1, 10, range(1, 5)],
  ['five', 5, 10, range(3, 7)],
  ['five', 10, 10, range(6, 10)],
  ['near2', 1, 10, range(1, 3)],
  ['near2', 5, 10, range(3, 7)],
  ['all', 3, 12, range(1, 12)],
  ['current', 3, 12, [3]],
  ['fraction', 3, 12, []],
  ['block10', 1, 0, []],
])('%s at page %i of %i', (mode, page, total, pages) => expect(pageWindow(page, total, mode)).toEqual(pages))

// Targets run from left to right, with null for a disabled arrow. Page 10 of 25 is still in the
// block from 1, so `blocks` has no previous block and goes on to 11.
test.each<[PagerArrows, number, number, (number | null)[]]>([
  ['ends', 1, 5, [null, null, 2, 5]],
  ['ends', 5, 5, [1, 4, null, null]],
  ['tens', 12, 25, [2, 11, 13, 22]],
  ['tens', 1, 1, [null, null, null, null]],
  ['blocks', 15, 25, [1, 1, 21, 25]],
  ['blocks', 15, 20, [1, 1, null, 20]],
  ['blocks', 10, 25, [1, null, 11, 25]],
  ['leaps', 1, 3, [null, null, 3, 3]],
  ['leaps', 12, 25, [1, 2, 22, 25]],
  ['step', 3, 5, [2, 4]],
])('arrows "%s" at page %i of %i lead to %j', (kind, page, total, targets) => {
  const { before, after } = pagerArrows(page, total, kind)
  expect([...before, ...after].map(({ target }) => target)).toEqual(targets)
})
