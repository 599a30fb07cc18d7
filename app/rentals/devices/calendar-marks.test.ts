/*
 * Checks how a rental and its schedules become strips and rings on a calendar. Periods are built
 * once, with today passed in as a fixed date, and then asked for day by day. Rings mark single
 * events and come from both schedules and device history.
 */
import { expect, test } from 'vitest'
import { periodsOf, ringsOf, stripsOn } from './calendar-marks'

const none = { start: '', end: '' }
const stay = (schedule_type: string, start_date: string, end_date: string | null = null) => ({
  schedule_type,
  start_date,
  end_date,
})

// In the last case the UTC moment is already 2026-02-21 in Korea. That stay ends on 02-28 and
// touches the one from 03-01, so they merge up to 03-04. The admission on 03-06 stays apart
// because 03-05 lies between.
test.each([
  ['an open admission lasts until today', [stay('입원', '2026-03-05')], ['입원 2026-03-05 2026-03-10']],
  ['one that begins tomorrow is not shown yet', [stay('입원', '2026-03-11')], []],
  [
    'anything else without an end is one day',
    [stay('기타', '2026-03-05', '')],
    ['기타 2026-03-05 2026-03-05'],
  ],
  ['an end before the start is ignored', [stay('기타', '2026-03-05', '2026-03-01')], []],
  ['collections and deaths have no strip', [stay('회수', '2026-03-05'), stay('사망', '2026-03-05')], []],
  [
    'touching and overlapping stays are one, in any order, over months and moments',
    [
      stay('입원', '2026-03-01', '2026-03-04'),
      stay('입원', '2026-02-20T15:00:00.000Z', '2026-02-28'),
      stay('입원', '2026-03-02', '2026-03-03'),
      stay('기타', '2026-03-05', '2026-03-05'),
      stay('입원', '2026-03-06', '2026-03-06'),
    ],
    ['입원 2026-02-21 2026-03-04', '기타 2026-03-05 2026-03-05', '입원 2026-03-06 2026-03-06'],
  ],
])('%s', (_, schedules, expected) =>
  expect(periodsOf(none, schedules, '2026-03-10').map((one) => Object.values(one).join(' '))).toEqual(
    expected,
  ),
)

test('a day shows its strips from the rental down, with their ends', () => {
  const schedules = [
    stay('기타', '2026-03-01'),
    stay('점검', '2026-03-01'),
    stay('입원', '2026-02-27', '2026-03-01'),
  ]
  const periods = periodsOf({ start: '2026-01-30', end: '2026-03-02' }, schedules, '2026-03-10')
  const shown = (day: string) =>
    stripsOn(day, periods).map(({ kind, lane, isStart, isEnd }) => [kind, lane, isStart, isEnd])
  // Lane 0 is the rental and lane 1 the admission, while the other kinds share lane 2.
  expect(shown('2026-03-01')).toEqual([
    ['대여기간', 0, false, false],
    ['입원', 1, false, true],
    ['기타', 2, true, true],
    ['점검', 2, true, true],
  ])
  // The end day still belongs to the rental, and the day after has no strip.
  expect(shown('2026-03-02')).toEqual([['대여기간', 0, false, true]])
  expect(shown('2026-03-03')).toEqual([])
})

test('a day has one ring for each kind of event', () => {
  const schedules = [stay('회수', '2026-03-05'), stay('사망', '2026-03-05'), stay('입원', '2026-03-05')]
  const history = ['재개', '회수', '점검'].map((history_type, num) => ({
    num,
    history_type,
    created_at: '2026-03-05 11:00:00',
  }))
  // The collection occurs in both sources but gives one ring. The admission, the inspection and
  // the entry without a date give none.
  expect([...ringsOf(schedules, [...history, { num: 9, history_type: '재개' }])]).toEqual([
    ['2026-03-05', ['회수', '사망', '재개']],
  ])
})
