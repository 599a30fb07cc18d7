/*
 * Checks the functions for announcements with tables of input and expected output; the current
 * time is passed in, so no result depends on the clock.
 */
import { describe, expect, test } from 'vitest'
import {
  extensionOf,
  fileSizeText,
  hasVersion,
  isNew,
  longDate,
  noteLines,
  notesText,
  previewOf,
} from './announcement'

// Exactly three numbers count as a version. A full stop may follow them, but neither a fourth
// number nor a letter with a dot before them is accepted.
test.each([
  ['v2.3.8 업데이트 안내', true],
  ['버전V2.3.8.', true],
  ['2.3.8', true],
  ['v2.3 업데이트', false],
  ['1.2.3.4', false],
  ['a.2.5.3', false],
])('the title "%s" contains a version: %s', (title, names) => expect(hasVersion(title)).toBe(names))

test('a text becomes a list of changes, and text with their categories again', () => {
  const lines = noteLines('[신규] 달력\r\n\n- 속도 개선\n점검')
  expect(lines.map(({ category, text }) => [category, text])).toEqual([
    ['신규', '달력'],
    ['개선', '속도 개선'],
    ['개선', '점검'],
  ])
  expect(notesText(lines)).toBe('[신규] 달력\n[개선] 속도 개선\n[개선] 점검')
  // Blank text still gives one empty change.
  expect(noteLines(' \n')).toMatchObject([{ category: '신규', text: '' }])
})

describe('a row of the list', () => {
  // Midnight in Korea. The first row is one second short of 24 hours old, the second exactly 24
  // hours and no longer new. 15:30 UTC is already 6 March in Korea.
  const now = Date.parse('2026-03-06T00:00:00+09:00')
  test.each([
    ['2026-03-05 00:00:01', true, '2026년 3월 5일'],
    ['2026-03-05 00:00:00', false, '2026년 3월 5일'],
    ['2026-03-05T15:30:00.000Z', true, '2026년 3월 6일'],
    [null, false, '-'],
  ])('from %s', (time, fresh, date) => expect([isNew(time, now), longDate(time)]).toEqual([fresh, date]))

  test('shows the first line with text, and the file extension', () => {
    expect([previewOf('\n  \r\n  셋째 줄 \n넷째'), previewOf(' \n'), previewOf(undefined)]).toEqual([
      '셋째 줄',
      '',
      '',
    ])
    expect(['안내.v2.PDF', 'README'].map(extensionOf)).toEqual(['.pdf', '.readme'])
  })
})

test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [1048576, '1 MB'],
  [524288000, '500 MB'],
])('%i bytes are %s', (bytes, text) => expect(fileSizeText(bytes)).toBe(text))
