/*
 * Feeds small response records through `readValues` and compares the results by content, then
 * checks that a record needing no change comes back as the same object. The field names in the
 * rows matter, because the conversion is looked up by name in `FIELD_KINDS`.
 */
import { expect, test } from 'vitest'
import { readValues } from './read-values'

/**
 * Turns each UTF-8 byte into one character, so a Korean syllable becomes three.
 */
const misread = (text: string) => String.fromCharCode(...new TextEncoder().encode(text))

// `numberIn` rejects a leading zero and more than 15 digits, so "007" and the 16-digit `orderId`
// stay texts even where the field is declared as a number.
test.each([
  ['empty lists', { members: null, memo: null }, { members: [], memo: null }],
  [
    'numbers as texts',
    { num: '12', price: '1200.50', quantity: '-3' },
    { num: 12, price: 1200.5, quantity: -3 },
  ],
  ['lists of numbers', { status_cnt: ['4', 0] }, { status_cnt: [4, 0] }],
  [
    'no character is lost',
    { id: '007', orderId: '1234567890123456' },
    { id: '007', orderId: '1234567890123456' },
  ],
  [
    'a name that is a number elsewhere',
    { status: '청구등록', id: 'admin' },
    { status: '청구등록', id: 'admin' },
  ],
  [
    'flags',
    { hasMore: '0', exists: 1, isSet: '1', ok: true },
    { hasMore: false, exists: true, isSet: true, ok: true },
  ],
  [
    'flags that are declared as numbers',
    { renewal_home: true, temporary: '0' },
    { renewal_home: 1, temporary: 0 },
  ],
  [
    'digits as numbers',
    { account_number: 12345678901, name: 119 },
    { account_number: '12345678901', name: '119' },
  ],
  [
    'texts of fixed width',
    { rental_type: '대여  ', memo: '  첫 줄\n둘째 ' },
    { rental_type: '대여', memo: '  첫 줄\n둘째' },
  ],
  [
    'misread Korean',
    [{ products: [{ name: misread('산소발생기') }] }],
    [{ products: [{ name: '산소발생기' }] }],
  ],
])('%s', (_, value, expected) => expect(readValues(value)).toEqual(expected))

test('a response without such values is not copied', () => {
  const reply = { data: [{ num: 1, name: '홍길동', memo: null, when: new Date(), extra: '5' }] }
  // `toBe` compares identity, so even an equal copy would fail.
  expect(readValues(reply)).toBe(reply)
})
