/*
 * Checks that stored bank names become short names, and that unknown ones are only trimmed.
 */
import { expect, test } from 'vitest'
import { normalizeBankName } from './banks'

test.each([
  ['KB국민은행', '국민'],
  ['국민 은행', '국민'],
  ['NH 농협', '농협'],
  ['iM뱅크', '대구'],
  ['카카오', '카카오뱅크'],
  [' 토스 뱅크 ', '토스 뱅크'],
  [null, ''],
])('%s becomes %s', (stored, name) => expect(normalizeBankName(stored)).toBe(name))
