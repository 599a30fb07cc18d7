/*
 * Checks on which day the home and the portable concentrators count as returned, given order
 * lines, a final collection and earlier partial returns.
 */
import { expect, test } from 'vitest'
import { lineOfStored } from '@/core/order/line-sources'
import { returnedOn } from './returns'

const JANUARY = '2027-01-02'
// Each case lists quantities of home and portable lines, the final day, the portable days and both
// results. One portable line with one partial day takes that day; two lines with one day mean that
// a device was left, so the final day counts.
test.each<[string, number[], number[], string | null, string[], string, string]>([
  ['all devices', [-1], [-1], JANUARY, [], JANUARY, JANUARY],
  ['one after the other', [-1], [-1], JANUARY, ['2026-12-10'], JANUARY, '2026-12-10'],
  ['only the portable device', [1], [-1], null, ['2026-12-10'], '', '2026-12-10'],
  ['a device that was replaced', [1], [-1, 1], null, ['2026-12-10'], '', ''],
  ['a broken device, later its replacement', [-1], [-1, -1], JANUARY, ['2026-12-10'], JANUARY, JANUARY],
  [
    'both portable devices, later the home device',
    [-1],
    [-1, -1],
    JANUARY,
    ['2026-12-20', '2026-12-10'],
    JANUARY,
    '2026-12-20',
  ],
])('return dates: %s', (_, homes, mobiles, day, portable, home, mobile) => {
  const device = (name2: string) => (quantity: number) =>
    lineOfStored({ name1: '산소발생기', name2, quantity, selected_target: '대여' })
  const partial = portable.map((returnDate) => ({ productKind: '휴대용', returnDate }))
  const lines = [...homes.map(device('가정용')), ...mobiles.map(device('휴대용'))]
  expect(returnedOn(lines, { whole: day ? { returnDate: day } : null, partial })).toEqual({ home, mobile })
})
