/*
 * Checks the date range and the texts of an order with tables of examples.
 */
import { expect, test } from 'vitest'
import { amountText, isCanceled, lastMonthUntil, statusLabel } from './partner-order'

// A day that the earlier month lacks becomes its last day: 31 March gives 28 February.
test.each([
  ['2026-03-15', '2026-02-15'],
  ['2026-03-31', '2026-02-28'],
  ['2026-04-30', '2026-03-30'],
  ['2026-01-15', '2025-12-15'],
])('the month up to %s starts on %s', (end, start) => expect(lastMonthUntil(end)).toEqual({ start, end }))

// The cancel flag wins over the delivery status, and a status may also arrive as text.
test.each([
  [{ is_canceled: true, delivery_status: 1 }, '취소', true],
  [{ delivery_status: 6 }, '취소', true],
  [{ delivery_status: 4 }, '회수완료', false],
  [{ delivery_status: '5' }, '배송중', false],
  [{}, '-', false],
])('%o is shown as %s', (order, label, canceled) =>
  expect([statusLabel({ num: 1, ...order }), isCanceled({ num: 1, ...order })]).toEqual([label, canceled]),
)

test.each([
  [0, '0원'],
  ['1234567', '1,234,567원'],
  [undefined, '-'],
  ['모름', '-'],
])('%s won are shown as %s', (won, text) => expect(amountText(won)).toBe(text))
