/*
 * Checks the choice of a shop's option for a catalogue text, and the search for an option as a
 * whole word.
 */
import { expect, test } from 'vitest'
import { matchHaimediOptionIndex, namesOption } from './option-match'

// "블루 A" and "블루 B" both score 500 - 2 = 498, and only a higher score replaces the best, so index
// 0 stays.
test.each([
  ['the value after the label wins over a longer one', '색상: 블루', ['블루그레이', '블루 (+1,000원)'], 1],
  ['a full-width colon and surcharge count too', '사이즈：대형', ['소형', '대형（+500원）'], 1],
  ['the shorter of two longer options', '블루', ['블루그레이', '블루진'], 1],
  ['an option that is part of the wanted text', '블루 특대', ['레드', '블루'], 1],
  ['equal scores: the first', '블루', ['블루 A', '블루 B'], 0],
  ['nothing similar', '블루', ['레드', '(+1,000원)', ''], -1],
  ['no wanted text', '  ', ['레드'], -1],
])('%s', (_, wanted, options, index) => expect(matchHaimediOptionIndex(wanted, options)).toBe(index))

// The last option has parentheses, which must be matched literally.
test.each([
  ['색상: 블루', '센서 패치 색상 : 블루 (+1,000원) 2개', true],
  ['블루', '센서 패치 블루그레이 2개', false],
  ['100-A (대)', '밴드 100-A (대) 1개', true],
])('the option "%s" is contained in "%s": %s', (option, text, answer) =>
  expect(namesOption(text, option)).toBe(answer),
)
