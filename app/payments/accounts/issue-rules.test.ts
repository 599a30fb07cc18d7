/*
 * Checks the rules for opening a virtual account: what the customer pays, which fields are
 * missing, and which existing accounts may already cover the same payment. The tables vary one
 * base value per row, so a failing row points to a single rule. The day is passed in, which keeps
 * the results independent of the clock.
 */
import { expect, test } from 'vitest'
import { AMOUNT_TOO_HIGH } from '@/core/text/money'
import { amountOfLines, issueFields, possibleDuplicates, validateForm } from './issue-rules'

const concentrator = {
  name: '에버플로',
  item: { subcategory: '산소발생기' },
  trade: '대여',
  quantity: 1,
  price: 300_000,
}
const mask = { name: '마스크', item: {}, trade: '구입', quantity: 2, price: 5_000 }
// First row: (300,000 + 2 × 5,000) / 10 = 31,000. A single concentrator at 4,999 gives 499.9, so
// 499.
test.each([
  [
    'an oxygen patient pays a tenth, also of items ordered with the concentrator',
    [concentrator, mask],
    true,
    31_000,
  ],
  ['other orders are paid in full', [mask], true, 10_000],
  ['others pay for a concentrator in full', [concentrator], false, 300_000],
  ['fractions of a won are dropped', [{ ...concentrator, price: 4_999 }], true, 499],
  ['nothing', [], true, 0],
])('%s', (_, lines, isOxygenTherapy, amount) => expect(amountOfLines(lines, isOxygenTherapy)).toBe(amount))

test('all missing fields are reported at once', () => {
  // The blank name counts as missing, while '010' is enough for a phone number. 499 is one won
  // below the minimum.
  const form = { ...issueFields({ name: ' ', phone: '010' }), payamt: 499 }
  expect(validateForm(form)).toEqual({
    cusnm: '고객명을 입력해주세요.',
    mobile: false,
    payitemnm: '항목명을 선택해주세요.',
    payamt: '입금금액은 최소 500원 이상이어야 합니다.',
  })
  expect(validateForm({ ...form, payamt: 1_012_345_678 }).payamt).toBe(AMOUNT_TOO_HIGH)
})

/**
 * Created on 5 January and tested on 1 February, so this row counts for being open, not for being
 * new.
 */
const open = {
  CUSNM: '김하늘',
  MOBILENO: '01011112222',
  PAYITEMAMT: '50000',
  PAYMASDT: '20260105',
  RCPENDDT: '20991231',
  RESULTCD: 'D000',
  REGDT: null,
}
test.each([
  ['still unpaid', {}, 1],
  ['pending at the bank', { RESULTCD: null }, 1],
  ['paid today', { PAYMASDT: '20260201', REGDT: '20260201' }, 1],
  ['paid last month', { REGDT: '20260105' }, 0],
  ['expired', { RCPENDDT: '20260131' }, 0],
  ['refused by the bank', { RESULTCD: 'E1' }, 0],
  ['a name written differently', { CUSNM: '김하늘님' }, 1],
  ['another customer with the same name', { MOBILENO: '01099998888' }, 0],
  ['a relative with the same phone number', { CUSNM: '김바다' }, 0],
  ['another amount', { PAYITEMAMT: 40_000 }, 0],
])('possible duplicate: %s', (_, fields, count) => {
  // The trailing space, the hyphens and the numeric amount differ from the stored row on purpose;
  // they must not hide a duplicate.
  const form = { ...issueFields({ name: '김하늘 ', phone: '010-1111-2222' }), payamt: 50_000 }
  expect(possibleDuplicates(form, [{ ...open, ...fields }], '2026-02-01')).toHaveLength(count)
})
