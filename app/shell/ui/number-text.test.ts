/*
 * Checks how typed digits are regrouped, which number the shown text gives, and where the caret
 * lands afterwards.
 */
import { expect, test } from 'vitest'
import { caretAfter, groupDigits, numberOf } from './number-text'

test.each([
  ['1234567', '1,234,567', 1234567],
  ['1,2345', '12,345', 12345],
  ['0070', '70', 70],
  ['432,000원', '432,000원', 432_000],
  ['5만', '5만', NaN],
  ['1200.5', '1200.5', 1200.5],
  ['-1200', '-1200', -1200],
  ['.', '.', NaN],
  ['', '', null],
])('typed "%s"', (typed, shown, value) => {
  expect(groupDigits(typed)).toBe(shown)
  expect(numberOf(shown)).toBe(value)
})

// In '12,345', two characters to the right put the caret at 4, before "45".
test.each([
  ['at the end', 0, '1,234', 5],
  ['in the middle', 2, '12,345', 4],
  ['at the start', 5, '12,345', 0],
])('the caret stays %s', (_, digitsRight, text, caret) => expect(caretAfter(digitsRight, text)).toBe(caret))
