/*
 * Pins down name tags, merged stock warnings and period ends by worked examples, including the
 * leap-year cases.
 */
import { describe, expect, test } from 'vitest'
import { formatNameWithTag, normalizeNameTag, splitNameTag } from '@/core/order/name-tag'
import { monthEnd, oneMonthEnd, oneYearEnd } from './periods'
import { buildStockWarningMessage, mergeStockWarnings } from './stock-warnings'

describe('same-name tags', () => {
  // Null means that the name is not split: one character before the letter is too short, and three
  // letters are no tag.
  test.each([
    ['김철수A', { name: '김철수', tag: 'A' }],
    [' 김철수 (b2) ', { name: '김철수', tag: 'B2' }],
    ['김철수', null],
    ['김A', null],
    ['김철수ABC', null],
  ])('%s', (name, split) => expect(splitNameTag(name)).toEqual(split))
  test('are short, in capitals and without blanks', () => {
    expect(normalizeNameTag(' a b12345678901')).toBe('AB12345678')
    expect(formatNameWithTag('김철수', 'a')).toBe('김철수(A)')
    expect(formatNameWithTag('김철수', ' ')).toBe('김철수')
  })
})

test('shortages of several orders are reported once per product', () => {
  // Product 1 keeps its first stock and adds up its orders: 2 in stock, 3 + 2 = 5 ordered, 3
  // short.
  const merged = mergeStockWarnings([
    { productId: 1, productName: '거즈', before: 2, requested: 3, after: -1 },
    { productId: 2, requested: 1, after: -1 },
    { productId: 1, productName: '거즈', before: -1, requested: 2, after: -3 },
  ])
  expect(buildStockWarningMessage(merged)).toEqual({
    title: '재고가 부족한 품목이 2개 있어요',
    description:
      '거즈 3개 부족 (재고 2개 · 주문 5개)\n품목 2 1개 부족 (재고 없음 · 주문 1개)\n입고되면 재고 관리에서 수량을 맞춰 주세요.',
  })
  expect(buildStockWarningMessage([])).toBeNull()
})

/**
 * The time makes the text local midnight; a bare date would be read as UTC, while the rules
 * calculate in local time.
 */
const day = (text: string) => new Date(`${text}T00:00`)
// One month from 31 January ends on "30 February", which is 1 March in 2024 and 2 March in 2023.
test.each([
  [oneMonthEnd, '2024-01-15', '2024-02-14'],
  [oneMonthEnd, '2024-01-31', '2024-03-01'],
  [oneMonthEnd, '2023-01-31', '2023-03-02'],
  [oneYearEnd, '2024-02-29', '2025-02-28'],
  [monthEnd, '2024-02-10', '2024-02-29'],
])('%o of %s', (rule, start, end) => expect(rule(day(start))).toEqual(day(end)))
