import { expect, test } from 'vitest'
import { amountOf } from './numbers'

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
  const texts = ['', ' ', null, undefined, '원', '-', '.', '1.2.3', '무료', '3만원', '1,20']
  expect(texts.map(amountOf)).toEqual(texts.map(() => null))
})
