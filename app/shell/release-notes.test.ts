/*
 * Checks how announcements are matched to a version and how release notes survive parsing and
 * writing. The cases call the functions directly with literal texts and share no state, so their
 * order does not matter.
 */
import { expect, test } from 'vitest'
import { findUpdateAnnouncement, parseReleaseNotes, serializeReleaseNotes } from './release-notes'

test.each([
  ['v1.2.3 업데이트 안내', true],
  ['업데이트 1.2.3', true],
  ['V1.2.3', true],
  ['(1.2.3)', true],
  ['새 버전은 1.2.3.', true],
  ['1.2.30', false],
  ['1.2.3.1', false],
  ['11.2.3', false],
  ['v1.2.35', false],
  ['1x2y3', false],
  [null, false],
])('the title %j names version 1.2.3: %s', (title, found) =>
  expect(findUpdateAnnouncement([{ title }], '1.2.3') !== undefined).toBe(found),
)

test('returns the first match, and none without a version or a list', () => {
  // Both titles name the version, so only the identity check shows that the first one wins.
  const both = [{ title: 'v1.0.0 안내' }, { title: '1.0.0' }]
  expect(findUpdateAnnouncement(both, '1.0.0')).toBe(both[0])
  expect(findUpdateAnnouncement(both, '')).toBeUndefined()
  expect(findUpdateAnnouncement({} as never, '1.0.0')).toBeUndefined()
})

test('parses lines with their category, without bullets and blanks', () => {
  // Trimming removes the "\r". "[기타]" is no known category and stays in the text, while "[수정]" and
  // "•" leave no text and are dropped.
  const text = '[신규] 자동 청구 추가\r\n\n  [개선]속도  \n- 작은 변경\n· 다른 변경\n[기타] 문구\n[수정]\n•'
  const notes = [
    { category: '신규', text: '자동 청구 추가' },
    { category: '개선', text: '속도' },
    { text: '작은 변경' },
    { text: '다른 변경' },
    { text: '[기타] 문구' },
  ]
  expect(parseReleaseNotes(text)).toEqual(notes)
  expect(parseReleaseNotes(serializeReleaseNotes(parseReleaseNotes(text)))).toEqual(notes)
  expect(parseReleaseNotes(null)).toEqual([])
})

test('omits empty notes', () => {
  expect(serializeReleaseNotes([{ category: '개선', text: '  속도 ' }, { text: ' ' }, {}])).toBe(
    '[개선] 속도',
  )
  expect(serializeReleaseNotes(undefined)).toBe('')
})
