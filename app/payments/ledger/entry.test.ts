/*
 * Checks the rules for typed deposit and withdrawal lines: the fault of an entry, the assignment
 * of server errors to lines, and the text of the totals.
 */
import { expect, test } from 'vitest'
import { AMOUNT_TOO_HIGH } from '@/core/text/money'
import { entryFaults, newEntry, rowErrorsOf, totalText, validateDepositEntry, type TypedEntry } from './entry'

const today = '2024-03-05'
/**
 * Complete as it stands, so a case below fails through its own change.
 */
const entry: TypedEntry = { ...newEntry(today), method: '현금', amount: 1000 }

// An empty text means no fault. The first memo has 202 characters with its blanks, so it passes
// because they are not counted. The telephone number 010-1234-5678 becomes 1,012,345,678 as an
// amount.
test.each<[string, Partial<TypedEntry>, string]>([
  ['a complete entry', {}, ''],
  ['no method yet', { method: '' }, '입금방법을 선택해주세요.'],
  ['tomorrow', { paidAt: '2024-03-06' }, '입금일자는 오늘보다 뒤일 수 없습니다.'],
  ['a day without zeros', { paidAt: '2024-3-5' }, '입금일자를 선택해주세요.'],
  ['a day that does not exist', { paidAt: '2024-02-30' }, '입금일자를 선택해주세요.'],
  ['text as an amount', { amount: NaN }, '입금액은 0보다 큰 숫자여야 합니다.'],
  ['no amount', { amount: null }, '입금액을 입력해주세요.'],
  ['zero', { amount: 0 }, '입금액은 0보다 큰 숫자여야 합니다.'],
  ['a pasted telephone number', { amount: 1_012_345_678 }, AMOUNT_TOO_HIGH],
  ['half a won', { amount: 12.5 }, '입금액은 원 단위 정수로 입력해주세요.'],
  ['a memo of 200 letters between blanks', { memo: ` ${'가'.repeat(200)} ` }, ''],
  ['a longer memo', { memo: '가'.repeat(201) }, '메모는 200자 이내로 입력해주세요.'],
  ['the first fault counts', { status: '' as '대기', amount: null }, '입출금 상태를 선택해주세요.'],
])('%s', (_, fields, fault) => expect(validateDepositEntry({ ...entry, ...fields }, today)).toBe(fault))

test('an entry with a larger stored amount can still be edited', () => {
  const amount = 1_500_000_000
  // The stored amount passes, yet 1,012,345,678 is refused although it is lower: a large stored
  // amount does not raise the limit for others.
  const faultOf = (typed: number) => entryFaults({ ...entry, amount: typed }, today, amount).amount
  expect([amount, 1_012_345_678].map(faultOf)).toEqual(['', AMOUNT_TOO_HIGH])
})

test('errors from the server are assigned to their lines, others are ignored', () => {
  const texts = ['2번째 줄: 금액을 입력해주세요.', '9번째 줄: 날짜', '알 수 없는 오류']
  expect(rowErrorsOf(texts, ['a', 'b', 'c'])).toEqual([{ row: 'b', reason: '금액을 입력해주세요.' }])
})

// Lines of one type get a plain total; with both types, deposits come first even if typed later.
// An amount of null adds nothing, as in 1000 + 250 = 1,250.
test.each<[string, [TypedEntry['type'], number | null][]]>([
  [
    '합계 1,250원',
    [
      ['입금', 1000],
      ['입금', null],
      ['입금', 250],
    ],
  ],
  ['합계 0원', [['출금', null]]],
  [
    '입금 합계 1,000원 · 출금 합계 300원',
    [
      ['출금', 300],
      ['입금', 1000],
    ],
  ],
])('the total of the lines is "%s"', (text, lines) =>
  expect(totalText(lines.map(([type, amount]) => ({ type, amount })))).toBe(text),
)
