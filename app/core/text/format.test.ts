/*
 * Checks how phone numbers, registration numbers, counts, money and days are written for display.
 * Texts that don't fit a known form must come back unchanged rather than be forced into one. The
 * day tests also pin down that server times give the day in Korea, whatever zone the computer is
 * in.
 */
import { expect, test, vi } from 'vitest'
import { $format, formatBnum, todayInKorea } from './format'
import * as labels from './status-labels'

// "031234567" has only six digits after its area code, too few to split again. "02-123-4567-8"
// stays as typed because it doesn't end in four digits, though its ten digits would otherwise pass
// for one number. In "021234567~8" only the unbroken run of nine digits gets hyphens.
test.each([
  ['0212345678', '02-1234-5678'],
  ['021234567', '02-123-4567'],
  ['010 1234 5678', '010-1234-5678'],
  ['0311234567', '031-123-4567'],
  ['15881234', '1588-1234'],
  ['031-1234567', '031-123-4567'],
  ['031234567', '031-234567'],
  ['02', '02'],
  ['010123', '010-123'],
  ['010-1234-5678 (아들)', '010-1234-5678 (아들)'],
  ['01012345678 아들', '010-1234-5678 아들'],
  ['01012345678 01022223333', '010-1234-5678 010-2222-3333'],
  ['02-123-4567~8', '02-123-4567~8'],
  ['02-123-4567-8', '02-123-4567-8'],
  ['021234567~8', '02-123-4567~8'],
  ['010-****-5678', '010-****-5678'],
  ['+82 10-1234-5678', '+82 10-1234-5678'],
  ['+1 212 555 0100', '+1 212 555 0100'],
  ['2345-6789', '2345-6789'],
  ['050712345678', '0507-1234-5678'],
  ['', ''],
  [null, ''],
])('phone %s is written %s', (typed, written) => expect($format.phone(typed)).toBe(written))

test.each([
  ['5001011234567', '500101-1234567'],
  ['500101 1234567', '500101-1234567'],
  ['500101-1234567', '500101-1234567'],
  ['L123456789', 'L123456789'],
  [null, ''],
])('resident number %s is written %s', (number, text) => expect($format.residentNumber(number)).toBe(text))

test.each([
  ['1234567890', '123-45-67890'],
  ['123456789', '123456789'],
  [null, ''],
])('business number %s is written %s', (typed, written) => expect(formatBnum(typed)).toBe(written))

// 0 is a count and is shown; only null and undefined become "-".
test.each([
  [12345, '12,345'],
  [0, '0'],
  ['979 / 5,146', '979 / 5,146'],
  [undefined, '-'],
  [null, '-'],
])('the count %s is written %s', (count, written) => expect($format.count(count)).toBe(written))

test.each(['Asia/Seoul', 'America/New_York'])('a day stays the same on a computer in %s', (zone) => {
  vi.stubEnv('TZ', zone)
  // The last two are the same moment, 00:10 in Korea, when it is still 8 March in New York. The
  // first two have no zone and must keep the day they name.
  const days = ['2026-03-09', '2026-03-09 00:10:00', '2026-03-08T15:10:00Z', '2026-03-09T00:10:00+09:00']
  expect(days.map($format.dateString)).toEqual(days.map(() => '2026-03-09'))
  vi.unstubAllEnvs()
})

test('money is whole won with separators, days are local', () => {
  expect($format.price(1234567.6)).toBe('1,234,568')
  expect($format.price('5000')).toBe('5,000')
  expect($format.dateString('2026-03-09T10:00:00')).toBe('2026-03-09')
  expect($format.dateString(null)).toBe('')
})

test.each([
  ['2026-12-20', '2027-01-19', '2026-12-20 ~ 2027-01-19'],
  ['2026-11-20', '', '2026-11-20 ~ -'],
  ['', null, '-'],
])('the period from %s to %s is written %s', (start, end, written) =>
  expect($format.period(start, end)).toBe(written),
)

// Korea is nine hours ahead: 14:59 UTC is 23:59 there, and one minute later the next day begins.
test('the day in Korea begins at 15:00 UTC', () => {
  expect(todayInKorea(new Date('2026-03-08T14:59:00Z'))).toBe('2026-03-08')
  expect(todayInKorea(new Date('2026-03-08T15:00:00Z'))).toBe('2026-03-09')
})

// The labels are computed while this table is built, so `%#` titles each case by its index.
test.each([
  [labels.deliveryMethodLabel(1), '내방'],
  [labels.deliveryMethodLabel('3'), '물류 (기관배송)'],
  [labels.deliveryMethodLabel(9), ''],
  [labels.deliveryStatusLabel(7), ''],
  [labels.deliveryStatusStyle(6), { color: '#991b1b' }],
  [labels.deliveryStatusStyle(null), {}],
  [labels.rentalStatusLabel(0), '대여중'],
  [labels.rentalStatusStyle(9), 'color: #666666'],
  [labels.orderStatusLabel(3), '출고'],
  [labels.orderStatusLabel(undefined), ''],
])('label %#', (label, expected) => expect(label).toEqual(expected))
