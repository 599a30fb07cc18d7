import { expect, test } from 'vitest'
import { cleanPart, cleanText } from './clean-text'

test.each([
  ['letters of a Mac', '김하늘'.normalize('NFD'), '김하늘'],
  ['invisible marks', '\ufeff010\u200b-1234\u202c', '010-1234'],
  ['no-break and wide blanks', '\u00a0김\u00a0하늘\u3000', '김 하늘'],
  ['dashes between digits', '611111–1234567', '611111-1234567'],
  ['a vowel as a dash', '010ㅡ1234 — 5678', '010-1234 - 5678'],
  ['full-width digits', '０１０－１２３４－５６７８', '010-1234-5678'],
  ['other dashes', '김하늘 — 010', '김하늘 — 010'],
  ['lines', ' 가\r\n나\t다\n', '가\r\n나\t다'],
  ['emoji', '👩‍⚕️ 방문', '👩‍⚕️ 방문'],
])('%s', (_, text, clean) => expect(cleanText(text)).toBe(clean))

test('a part of a text keeps its outer blanks', () => expect(cleanPart('\u00a0외 2명 ')).toBe(' 외 2명 '))
