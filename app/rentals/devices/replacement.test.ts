/*
 * Checks the rules for collecting and replacing several devices: which ones count as rented, when
 * a whole rental ends, and which swaps are possible. The functions that send requests run against
 * a fake server, whose device list decides what was really done when a response is lost or a
 * colleague was faster. The small builders below give each case just the fields that it depends
 * on.
 */
import { expect, test } from 'vitest'
import type { OrderLine } from '@/core/order/line'
import { fakeServer, networkError } from '@/testing/fake-server'
import {
  changesKind,
  doubledDevices,
  heldDevices,
  isLastOfRental,
  rentedDevices,
  replaceDevices,
  returnCandidate,
  returnsOf,
} from './replacement'

/**
 * A rental makes the device rented, with a text as status, while a free one has the number 0. The
 * last argument overrides any of this.
 */
const device = (num: number, oxy_number: string, rental_id: number | null = null, more: object = {}) => ({
  num,
  oxy_number,
  oxy_name: '발생기',
  rental_id,
  oxy_status: rental_id ? '1' : 0,
  oxy_rental_type: 1,
  ...more,
})
const numbers = (devices: { num: number }[]) => devices.map(({ num }) => num)

test('a rented device is listed once, and devices without a number are each their own', () => {
  const all = [device(1, 'A', 7), device(2, 'A', 7), device(3, '', 7), device(4, ' ', 7), device(5, 'B')]
  // The second A is a duplicate and B has no rental. An empty and a blank number identify nothing,
  // so devices 3 and 4 both stay.
  expect(numbers(rentedDevices(all))).toEqual([1, 3, 4])
})

test('a rental ends only when none of its devices stays with the patient', () => {
  const [a, b, c] = [device(1, 'A', 7), device(2, '', 7), device(3, 'C', 8)]
  // Rented by its status but linked to no rental, so there is nothing to end and it is listed
  // apart.
  const loose = device(4, 'D', null, { oxy_status: 1 })
  const plan = (...chosen: (typeof a)[]) => {
    const { returns, unlinked } = returnsOf(chosen, [a, b, c, loose])
    return [returns.map(({ rentalId, devices }) => [rentalId, devices]), numbers(unlinked)]
  }
  // Device 1 stays with the patient, so rental 7 gives back only device 2. Device 3 is the only
  // one of rental 8, which therefore ends as a whole.
  expect(plan(b, c, loose)).toEqual([
    [
      [7, [2]],
      [8, 'all'],
    ],
    [4],
  ])
  expect(plan(a, b)).toEqual([[[7, 'all']], []])
})

test("one free device can't go to two patients, and a change of kind is detected", () => {
  const [from, to, portable] = [
    device(1, 'A', 7),
    device(2, 'B'),
    device(3, 'C', null, { oxy_rental_type: 0 }),
  ]
  const swaps = [
    { from, to },
    { from: device(4, 'D', 8), to },
    { from, to: portable },
  ]
  // Only the device given out twice counts; device 1 being replaced twice is not reported here.
  expect(numbers(doubledDevices(swaps))).toEqual([2])
  expect(swaps.map(changesKind)).toEqual([false, false, true])
})

test('after a lost response, the devices on the server show which replacements were made', async () => {
  const swaps = [
    { from: device(1, 'A', 7), to: device(2, 'B') },
    { from: device(3, 'C', 8), to: device(4, 'D') },
  ]
  let now = swaps.flatMap(({ from, to }) => [from, to])
  // The first swap was made, as B is now in rental 7; the second was not, as C is still in rental
  // 8.
  let after = [device(1, 'A'), device(2, 'B', 7), device(3, 'C', 8), device(4, 'D')]
  fakeServer({
    'POST /bulkReplaceOxygenItems': () => {
      // The list changes before the error, as if the server had finished and the answer got lost.
      now = after
      throw networkError()
    },
    'GET /getOxygenList': () => ({ data: now }),
  })
  expect(await replaceDevices(swaps)).toMatchObject({ done: 1, failures: [expect.stringContaining('C')] })
  // No replacement was made.
  after = now
  // If the list shows no swap as made, the caller gets the network error itself instead of a
  // result.
  await expect(replaceDevices(swaps)).rejects.toThrow('Network Error')
})

test('a replacement that a colleague has made impossible is reported and not sent', async () => {
  const swaps = [
    { from: device(1, 'A', 7), to: device(2, 'B') },
    { from: device(3, 'C', 8), to: device(4, 'D') },
    { from: device(5, 'E', 9), to: device(6, 'F') },
  ]
  // B went to rental 10, so A has no free replacement, and C moved from rental 8 to 11. Only E and
  // F are as they were chosen.
  const now = [
    ...[device(1, 'A', 7), device(2, 'B', 10), device(3, 'C', 11)],
    ...[device(4, 'D'), device(5, 'E', 9), device(6, 'F')],
  ]
  const asked = fakeServer({
    'POST /bulkReplaceOxygenItems': () => ({ results: { success: [{}], failed: [] } }),
    'GET /getOxygenList': () => ({ data: now }),
  })
  // The total includes the two swaps that were not sent, so it still matches the user's choice.
  expect(await replaceDevices(swaps)).toMatchObject({
    total: 3,
    done: 1,
    failures: ['A: 교체 제품 B이(가) 이미 대여 중입니다.', 'C: 이미 회수되었거나 다른 대여로 바뀌었습니다.'],
  })
  const sent = asked.filter(([on]) => on.startsWith('POST')).map(([, { replaceItems }]) => replaceItems)
  expect(sent).toEqual([[{ oxygenNum: 5, newOxygenNum: 6 }]])
})

const line = (names: object, more: object = {}) =>
  ({
    item: { category: '', subcategory: '산소발생기', kind: '', name: '', barcode: 'OWN', ...names },
    trade: '대여',
    quantity: 1,
    units: [{ barcode: 'H-1' }],
    ...more,
  }) as unknown as OrderLine

// A given kind wins over the name, so "휴대용 5L" can be at home; without one, the name decides. An
// empty unit number falls back to that of the item, and a negative quantity means the device is no
// longer held.
test.each([
  ['at home', line({ kind: '가정용', name: '휴대용 5L' }), ['H-1', '휴대용 5L', '가정용']],
  ['portable', line({ name: '휴대 발생기' }), ['H-1', '휴대 발생기', '휴대용']],
  ['without a kind or a number of its own', line({}, { units: [{ barcode: '' }] }), ['OWN', '-', '']],
  ['collected', line({ kind: '가정용' }, { quantity: -1 }), undefined],
  ['something else', line({ subcategory: '콧줄' }), undefined],
])('a device of an order: %s', (_, held, expected) => {
  const [found] = heldDevices([held])
  expect(found && [found.number, found.name, found.kind]).toEqual(expected)
})

const candidate = {
  oxy_num: 5,
  oxy_number: 'H-2',
  product_id: 9,
  is_rented: true,
  order_id: 8,
  rental_id: 8,
  rental_device_count: 1 as number | string | null,
}
const facts = { returnDate: '2026-01-05', returnManager: '한지우', returnReason: '고장' }

test('the last device of a rental brings the whole rental back, any other one comes alone', async () => {
  const counts = [1, '1', 0, 2, null, undefined]
  // Counts sent as text work like numbers, and 0 is treated like 1. An unknown count never ends
  // the whole rental, since other devices might still be in it.
  expect(counts.map((rental_device_count) => isLastOfRental({ ...candidate, rental_device_count }))).toEqual([
    ...[true, true, true],
    ...[false, false, false],
  ])
  const asked = fakeServer({ 'POST /stopRental': () => ({}), 'POST /partialStopRental': () => ({}) })
  await returnCandidate(candidate, facts)
  await returnCandidate({ ...candidate, rental_device_count: 2 }, facts)
  // With a count of 1, order and rental are stopped together; with 2, only device 5 leaves rental
  // 8.
  expect(asked.filter(([on]) => on.startsWith('POST'))).toMatchObject([
    ['POST /stopRental', { ...facts, orderId: 8, rentalId: 8 }],
    ['POST /partialStopRental', { ...facts, rentalId: 8, oxygenNums: [5] }],
  ])
})
