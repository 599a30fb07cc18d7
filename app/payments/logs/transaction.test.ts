/*
 * Checks how transaction times are shown and matched to a period, and how card rows with uneven
 * field names are read.
 */
import { expect, test } from 'vitest'
import { formatTransactionDateTime, isWithin, transformCardBackendData } from './transaction'

// Seconds are dropped, text that is no time is shown unchanged, and an empty one becomes a dash.
test.each([
  ['20240315093000', '2024.03.15 09:30'],
  ['2024-03-15 09:30:10', '2024.03.15 09:30'],
  ['승인 대기', '승인 대기'],
  ['', '-'],
])('the time "%s" is shown as "%s"', (text, written) => expect(formatTransactionDateTime(text)).toBe(written))

/**
 * Both days belong to the period, the last one up to its final second.
 */
const march = { start: '2024-03-01', end: '2024-03-31' }
test.each([
  ['the first minute', '20240301000000', march, true],
  ['the last minute', '20240331235959', march, true],
  ['the next day', '20240401000000', march, false],
  ['any time, if the period is incomplete', '2024', { start: '2024-01-01', end: '' }, true],
  ['unreadable', '없음', march, false],
])('within a period: %s', (_, text, span, isIn) => expect(isWithin(text, span)).toBe(isIn))

test('field names of a card row may begin with a small letter, and a row without a type is a purchase', () => {
  // The first row has an empty `MerchantName`, which must not hide the filled `merchantName`. It
  // also lacks a use key, so its approval number "92" takes that place.
  const [row, keyed] = transformCardBackendData([
    { useAmount: '12000', MerchantName: '', merchantName: '한빛주유소', approvalNumber: '92' },
    { ApprovalNumber: '93', UseKey: 'K7' },
  ])
  expect(row).toMatchObject({ useAmount: 12000, merchantName: '한빛주유소', transactionType: 'purchase' })
  expect([row.useKey, keyed.useKey]).toEqual(['92', 'K7'])
})
