/*
 * Checks how typed text is filtered for storage and formatted for display.
 */
import { expect, test } from 'vitest'
import { FIELD_FORMATS, type FieldKind } from './field-formats'

// Without a fourth value, `shown` is undefined, which matches kinds that have no `format`. Six
// resident digits get no hyphen, since the pattern needs a seventh.
test.each<[FieldKind, string, string, string?]>([
  ['decimal', '1.2.', '1.2'],
  ['decimal', '1.2.3.4', '1.234'],
  ['decimal', '7,5%', '75'],
  ['resident', '600101', '600101', '600101'],
  ['resident', '600101-1234567', '6001011234567', '600101-1234567'],
  ['phone', '01012345678', '01012345678', '010-1234-5678'],
  ['approval', '20260105-41000000-a1b2c3d4', '2026010541000000a1b2c3d4'],
  ['code', 'ab-12 한', 'AB12'],
])('%s: "%s" is stored as "%s"', (kind, typed, stored, shown) => {
  const { parse, format } = FIELD_FORMATS[kind]!
  expect(parse(typed)).toBe(stored)
  expect(format?.(stored)).toBe(shown)
})
