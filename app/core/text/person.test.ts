/*
 * Checks the helpers that derive a birth date, a resident number and a short or joined address
 * from order data, mostly as tables of input and expected result. Bad input must give an empty
 * string, not an error.
 */
import { expect, test } from 'vitest'
import { birthDateFromResidentNumber, joinAddress, residentNumberOf, shortAddress } from './person'

// The 7th digit 9 means the 1800s, hence 1899. Without a 7th digit the fixed year 2026 decides: 27
// is greater than 26 and gives 1927, 26 gives 2026.
test.each([
  ['500307-1234567', '1950.03.07'],
  ['5003073234567', '2050.03.07'],
  ['9912319', '1899.12.31'],
  ['270101', '1927.01.01'],
  ['260101', '2026.01.01'],
  ['500230-1234567', ''],
  ['501301', ''],
  ['50030', ''],
  ['L0011113333-101', ''],
  [null, ''],
])('%s was born on %s', (number, born) => expect(birthDateFromResidentNumber(number, 2026)).toBe(born))

// A word starting with a digit ends the address, so "12 강남구" leaves nothing.
test.each([
  ['서울특별시 강남구 테헤란로 123', '서울 강남구 테헤란로'],
  ['경기도 성남시 분당구 정자동 1', '경기 성남시 분당구 정자동'],
  ['(06134) 부산광역시 해운대구 (우동) 센텀중앙로 9', '부산 해운대구 센텀중앙로'],
  ['정자동 1', '정자동'],
  ['12 강남구', ''],
  [undefined, ''],
])('%s is short for %s', (address, short) => expect(shortAddress(address)).toBe(short))

test('an address is joined from its non-empty parts', () =>
  expect([joinAddress(' 서울 ', null, '101호 '), joinAddress('', undefined)]).toEqual(['서울 101호', '']))

test.each([
  [{ number: '550505-1234567', resident: '680602-2182282' }, '5505051234567'],
  [{ number: 'L0049731319', resident: '680602-2182282' }, '6806022182282'],
  [{ number: 'L0049731319' }, ''],
  [null, ''],
])('the resident number of %j is %s', (order, number) => expect(residentNumberOf(order)).toBe(number))
