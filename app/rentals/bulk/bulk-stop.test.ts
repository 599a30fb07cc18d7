/*
 * Runs `stopDevices` against a fake server whose device list shrinks as rentals are stopped, then
 * checks the requests sent, the counts and the failure texts.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { OxygenDevice } from '@bridge/server'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { stopDevices } from './bulk-stop'

afterEach(() => vi.restoreAllMocks())

const device = (num: number, rental_id: number | null, oxy_number = `H-${num}`): OxygenDevice => ({
  num,
  rental_id,
  order_id: rental_id,
  oxy_number,
  oxy_name: '발생기',
  oxy_status: '1',
  oxy_rental_name: `고객${rental_id}`,
})

test('devices are collected rental by rental, and each failure is reported', async () => {
  let out = [
    ...[device(1, 7), device(2, 7), device(3, 8), device(4, 9, ''), device(5, 9, '')],
    ...[device(6, null), device(7, 10), device(8, 11)],
  ]
  // Device 9 is in what the user saw but not in the server's list, so it must be reported without
  // a request.
  const seen = [...out, device(9, 12)]
  const asked = fakeServer({
    'GET /getOxygenList': () => ({ data: out }),
    'POST /stopRental': ({ rentalId }) => {
      if (rentalId === 10) throw refusal(200, '이미 회수된 대여입니다.')
      out = out.filter((one) => one.rental_id !== rentalId)
      // The list has already lost rental 11 when the answer fails, and the test expects it to
      // count as stopped.
      if (rentalId === 11) throw networkError()
    },
    'POST /partialStopRental': () => {},
  })
  const chosen = [1, 3, 4, 6, 7, 8, 9].map((num) => seen.find((one) => one.num === num)!)
  const facts = { returnDate: '2026-01-05', returnManager: '한지우', returnReason: '고장' }
  const { done, failures, ended } = await stopDevices(chosen, facts)

  const sent = asked.filter(([on]) => on.startsWith('POST'))
  // Rental 7 also holds device 2, which was not chosen, so its stop is partial. Device 3 is all of
  // rental 8.
  expect(sent.map(([on, { rentalId, oxygenNums }]) => [on, rentalId, oxygenNums])).toEqual([
    ['POST /partialStopRental', 7, [1]],
    ['POST /stopRental', 8, undefined],
    ['POST /partialStopRental', 9, [4]],
    ['POST /stopRental', 10, undefined],
    ['POST /stopRental', 11, undefined],
  ])
  // Done are devices 1, 3, 4 and 8; rentals 7 and 9 go on.
  expect([done, ended]).toEqual([4, [8, 11]])
  expect(failures).toEqual([
    '고객null (H-6): 연결된 대여 주문이 없습니다.',
    '고객12 (H-9): 이미 회수되었거나 다른 대여로 바뀌었습니다.',
    '고객10 (H-7): 이미 회수된 대여입니다.',
  ])
})
