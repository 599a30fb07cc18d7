/*
 * Passes stored lines through lineOfStored and concentratorsOf and compares each line that remains
 * as its name, a space and its deviceKindOf. An unknown kind leaves a trailing space, as in
 * "HC-500 ".
 */
import { expect, test } from 'vitest'
import { lineOfStored } from './line-sources'
import { concentratorsOf, deviceKindOf } from './oxygen-items'

/**
 * Counts as registered only if `name2` is 가정용 or 휴대용. `more` is spread last, so `sold` turns the
 * rental into a purchase.
 */
const device = (name2: string, name3 = 'HC-500', more = {}) => ({
  name0: '호흡(석션용품)',
  name1: '산소발생기',
  name2,
  name3,
  selected_target: '대여',
  ...more,
})
/**
 * Has no categories, so `name3` alone decides unless a row adds more.
 */
const rented = (name3: string, more = {}) => ({ name3, selected_target: '대여', ...more })
const sold = { selected_target: '구입' }

// "산소발생기 카트" would pass by its category, but drops out because the home device beside it is
// registered. The suction device fails because its subcategory 석션 is tested in place of the broad
// 산소·호흡.
test.each<[string, object[], string[]]>([
  ['a home and a portable device', [device('가정용'), device('휴대용')], ['HC-500 가정용', 'HC-500 휴대용']],
  [
    'one named after its battery',
    [device('휴대용', '산소발생기 G5 더블배터리')],
    ['산소발생기 G5 더블배터리 휴대용'],
  ],
  ['one that was collected', [device('가정용', 'HC-500', { quantity: -1 })], ['HC-500 가정용']],
  ['one with its category first', [rented('P2', { name0: '산소발생기', name2: '휴대용' })], ['P2 휴대용']],
  [
    'one whose kind is the second category, without the cart rented with it',
    [rented('EverFlo', { name0: '산소발생기', name1: '가정용' }), rented('산소통 카트')],
    ['EverFlo 가정용'],
  ],
  ['no sold device', [device('가정용', 'HC-500', sold)], []],
  [
    'no sold filter of that category',
    [device('가정용'), device('가정용', '흡입 필터', sold)],
    ['HC-500 가정용'],
  ],
  ['no cart rented with it', [device('가정용'), device('', '산소발생기 카트')], ['HC-500 가정용']],
  ['no cannula', [rented('산소 콧줄', sold)], []],
  // Without a registered device, names count.
  ['one without a kind', [device('', 'HC-500')], ['HC-500 ']],
  [
    'one under another category',
    [rented('가정용 산소 발생기', { name1: '호흡기' })],
    ['가정용 산소 발생기 가정용'],
  ],
  [
    'one of a company with makers below the category',
    [rented('P2', { name0: '산소발생기', name1: '옥시고' })],
    ['P2 '],
  ],
  ['one with an English name', [rented('OxyGo Portable oxygen 5L')], ['OxyGo Portable oxygen 5L 휴대용']],
  ['one that a list names by its class', [{ name: '산소발생기', ...rented('EverFlo') }], ['EverFlo ']],
  ['no oximeter', [rented('휴대용 산소포화도 측정기')], []],
  ['no suction device', [rented('석션기', { name0: '산소·호흡', name1: '석션' })], []],
])('the concentrators of an order: %s', (_, lines, devices) =>
  expect(
    concentratorsOf(lines.map(lineOfStored)).map(({ item }) => `${item.name} ${deviceKindOf(item)}`),
  ).toEqual(devices),
)
