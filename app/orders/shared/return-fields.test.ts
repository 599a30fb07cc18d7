/*
 * Pins the messages for missing return fields and the facts built from a return's input. The cases
 * overwrite parts of one complete entry, so a reported gap comes from the overwritten fields
 * alone.
 */
import { expect, test } from 'vitest'
import { missingReturnField, newReturnEntry, returnFacts } from './return-fields'

/**
 * The fixed date replaces today's, which keeps the expected facts independent of the day of the
 * run.
 */
const complete = { ...newReturnEntry(['박도윤'], '박도윤'), date: '2026-01-05', reason: '고장' }

test.each([
  ['none', {}, ''],
  ['none if unassigned', { manager: '미지정' }, ''],
  ['the date is reported first', { date: '', manager: '직접입력', reason: '' }, '회수 날짜를 선택해주세요'],
  ['a blank name', { manager: '직접입력', typedManager: ' ' }, '회수 담당자를 입력해주세요'],
  ['no reason', { reason: '' }, '회수 사유를 선택해주세요'],
  ['another reason without a text', { reason: '기타', otherReason: ' ' }, '기타 사유를 입력해주세요'],
])('missing field of a return: %s', (_, change, missing) =>
  expect(missingReturnField({ ...complete, ...change })).toBe(missing),
)

test('a return uses typed names and reasons', () => {
  const typed = { ...complete, manager: '직접입력', typedManager: ' 박기사 ', reason: '기타' }
  expect(returnFacts({ ...typed, otherReason: '이사 ' })).toEqual({
    returnDate: '2026-01-05',
    returnManager: '박기사',
    returnReason: '이사 ',
  })
  // `typed` has an empty `otherReason`, so this passes only with `explainsOther` off.
  expect(missingReturnField(typed, { explainsOther: false })).toBe('')
  expect(returnFacts(typed).returnReason).toBe('기타')
  expect(newReturnEntry(['박도윤'], '김하늘').manager).toBe('미지정')
})
