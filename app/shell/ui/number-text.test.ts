import { expect, test } from 'vitest'
import { caretAfter, groupDigits, numberOf } from './number-text'

test.each([
  ['1234567', '1,234,567', 1234567],
  ['1,2345', '12,345', 12345],
  ['0070', '70', 70],
  ['5만원', '5', 5],
  ['1200.5', '1,200.5', 1200],
  ['', '', null],
])('typed "%s"', (typed, shown, value) => {
  expect(groupDigits(typed)).toBe(shown)
  expect(numberOf(shown)).toBe(value)
})

test('a minus is kept only if allowed', () => {
  expect([groupDigits('-1200'), groupDigits('-1200', true), numberOf('-')]).toEqual(['1,200', '-1,200', null])
})

test('an exact number keeps its decimals', () => {
  expect(['-1,200.5', '12.', '.'].map((text) => numberOf(text, true))).toEqual([-1200.5, 12, null])
})

test.each([
  ['at the end', 0, '1,234', 5],
  ['in the middle', 2, '12,345', 4],
  ['at the start', 5, '12,345', 0],
])('the caret stays %s', (_, digitsRight, text, caret) => expect(caretAfter(digitsRight, text)).toBe(caret))
