/*
 * Pins how mapped values are brought into the form that the imports expect, and what becomes of
 * those that fit none. Phone numbers and eligibility are tested directly; invoices, clients and
 * dates go through `tidyRecords`, as in the converter.
 */
import { expect, test } from 'vitest'
import { DOUBTS, eligibilityFromText, normalizeMigrationPhone, tidyRecords } from './tidy'

// A number cell has lost its leading zero and gets it back, +82 turns into 0, and the first of two
// numbers counts. Numbers like 1588-1234 have no leading zero and are refused.
test.each([
  ['010-1234-5678', '01012345678'],
  [1012345678, '01012345678'],
  ['(02) 123-4567', '021234567'],
  ['+82 10-1234-5678', '01012345678'],
  ['010-1234-5678 / 010-9999-0000', '01012345678'],
  ['12345', ''],
  ['1588-1234', ''],
  ['15881234', ''],
  [null, ''],
])('%s', (written, phone) => expect(normalizeMigrationPhone(written)).toBe(phone))

// Spaces inside a word don't matter. The same text gives another result under the category "산소",
// and a missing text falls back to "일반".
test.each([
  ['기초 수급자', '', '기초'],
  ['차 상위', '', '차상위'],
  ['의료급여', '일반', '의료급여'],
  ['의료급여', '산소', '일반'],
  [undefined, '', '일반'],
])('%s of %s', (written, category, type) => expect(eligibilityFromText(written, category)).toBe(type))

test('an invoice gets category and eligibility from its amount, and keeps a fitting eligibility', () => {
  const invoice = (amount: string, type = '') =>
    tidyRecords('세금계산서', [{ 합계금액: amount, 자격유형: type, 작성일자: 20240115 }]).records[0]
  // This amount settles the eligibility by itself. 120,000 is shared by several reduced classes,
  // so a fitting one is kept and a blank one raises a doubt. 150,000 is not in the table, so the
  // class stays blank.
  expect(invoice('108,000')).toMatchObject({
    구분: '가정용',
    자격유형: '일반',
    카테고리: '산소',
    작성일자: '2024-01-15',
  })
  expect(invoice('120,000', '기초')).toMatchObject({ 구분: '가정용', 자격유형: '기초' })
  expect(invoice('120,000')).toMatchObject({ 자격유형: '', [DOUBTS]: expect.any(String) })
  expect(invoice('150,000', '기초')).toMatchObject({
    구분: '',
    자격유형: '기초',
    [DOUBTS]: expect.any(String),
  })
})

test('a value that cannot be converted stays and is named in its row', () => {
  const { records, doubtful } = tidyRecords('고객', [
    { 고객명: '김하늘', 연락처1: '1588-1234' },
    { 고객명: '이바다', 연락처1: '1012345678', 연락처2: '010-1111-0001 / (031) 111-0002' },
  ])
  expect(doubtful).toBe(1)
  expect(records[0]).toMatchObject({ 연락처1: '1588-1234', [DOUBTS]: expect.stringContaining('연락처1') })
  expect(records[1]).not.toHaveProperty(DOUBTS)
  // The missing eligibility stays blank here, although `eligibilityFromText` alone would answer
  // "일반".
  expect(records[1]).toMatchObject({
    연락처1: '01012345678',
    연락처2: '01011110001 / 0311110002',
    자격유형: '',
  })
  const order = tidyRecords('주문서', [{ 주문일자: '작년 봄' }]).records[0]
  expect(order).toMatchObject({ 주문일자: '작년 봄', [DOUBTS]: expect.stringContaining('주문일자') })
})
