/*
 * Checks that amounts and telephone numbers written in many ways, with currency signs, units,
 * brackets or full-width digits, come out as plain values.
 */
import { expect, test } from 'vitest'
import { amountOf, phoneNumbers } from './numbers'

test.each([
  ['1,200원', 1_200],
  ['₩ 1,234,000', 1_234_000],
  ['12,500원정', 12_500],
  ['30일', 30],
  [0, 0],
  [107_999.9999, 108_000],
  ['-500', -500],
  ['(12,000)', -12_000],
  ['△12,000', -12_000],
  ['￦１２，０００', 12_000],
])('%j is the amount %j', (written, amount) => expect(amountOf(written)).toBe(amount))

test('other texts are no amounts', () => {
  // "1,20" stays unreadable because a comma is dropped only before exactly three digits, and "3만원"
  // because 만 remains once 원 is gone.
  const texts = ['', ' ', null, undefined, '원', '-', '.', '1.2.3', '무료', '3만원', '1,20']
  expect(texts.map(amountOf)).toEqual(texts.map(() => null))
})

test.each(['010-1234-5678 / 031-123-4567', '010-1234-5678 031-123-4567', '1012345678·(031) 123-4567'])(
  '%j holds two telephone numbers',
  (written) => expect(phoneNumbers(written)).toEqual(['01012345678', '0311234567']),
)
