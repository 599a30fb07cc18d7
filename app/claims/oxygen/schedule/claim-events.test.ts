/*
 * Checks the schedule computed from oxygen claims: due dates, predicted next claims, expiring
 * prescriptions, filters and the reuse of cached events. Small builders make response rows,
 * `patientRow` converts them as for the board, and the table cases compare events as short texts.
 * The day is passed in explicitly, so the results do not depend on the clock.
 */
import { expect, test } from 'vitest'
import type { ListedOxygenClaim } from '@bridge/server'
import { patientRow } from '../board/patient-row'
import { claimEvents, matchesScheduleFilter, SCHEDULE_FILTERS, scheduleRowKind } from './claim-events'

const TODAY = '2024-04-02'
type Fields = Partial<ListedOxygenClaim>
/**
 * `num` becomes the row's id, as in `due-1`. Claims share order 7 and one person unless `fields`
 * says otherwise, so the rows of one case form one history.
 */
const claim = (num: number, fields: Fields = {}) =>
  patientRow({ num, order_id: 7, name: '김하늘', number: '5203141234567', receipt_type: '가정용', ...fields })
/**
 * Sets no receipt type and relies on the 가정용 of `claim`; cases with other devices must name
 * theirs.
 */
const home = (home_start_date: string, home_end_date: string, home_count = '3차'): Fields => ({
  home_start_date,
  home_end_date,
  home_count,
})
const mobile = (mobile_start_date: string, mobile_end_date: string, mobile_count = '3차'): Fields => ({
  mobile_start_date,
  mobile_end_date,
  mobile_count,
})
/**
 * Both values are needed: a period is cut short only if the claim is returned and has a return
 * date before its end.
 */
const back = (return_date: string): Fields => ({ is_returned: 1, return_date })
const march = home('2024-03-01', '2024-03-31')
const april = home('2024-04-01', '2024-04-30', '4차')

/** "2024-04-01 가정용 3차 03-01~03-31", with a "+" before future claims. */
const shown = (...rows: Fields[]) =>
  claimEvents(
    rows.map((fields, index) => claim(index + 1, fields)),
    TODAY,
  ).map(
    ({ date, countLabel, isFuture, periods }) =>
      `${isFuture ? '+' : ''}${date} ${countLabel} ${periods.map(({ start, end }) => `${start.slice(5)}~${end.slice(5)}`)}`,
  )

// March ends on 03-31, so it is due on 04-01, and its successor, 04-01 to 04-30, on 05-01. A
// return on 03-20 cuts the period and makes that same day the due date, with nothing to follow. A
// return on 04-15 leaves March alone but ends the next period, which is due the day after, on
// 04-16. With two devices the later end counts: 04-09 against 03-31 gives 04-10.
test.each<[string, Fields[], string[]]>([
  [
    'the next cycle follows',
    [march],
    ['2024-04-01 가정용 3차 03-01~03-31', '+2024-05-01 가정용 4차 04-01~04-30'],
  ],
  [
    'it exists already',
    [april, march],
    ['2024-04-01 가정용 3차 03-01~03-31', '2024-05-01 가정용 4차 04-01~04-30'],
  ],
  [
    'it exists under another count',
    [{ ...april, home_count: '' }, march],
    ['2024-04-01 가정용 3차 03-01~03-31', '2024-05-01 가정용 - 04-01~04-30'],
  ],
  [
    'predictions continue the count after the last cycle',
    [home('2024-03-01', '2024-03-31', '12차')],
    ['2024-04-01 가정용 12차 03-01~03-31', '+2024-05-01 가정용 13차 04-01~04-30'],
  ],
  [
    'but recognise the restarted count',
    [home('2024-05-01', '2024-05-31', '1차'), home('2024-03-01', '2024-03-31', '12차')],
    ['2024-04-01 가정용 12차 03-01~03-31', '2024-06-01 가정용 1차 05-01~05-31'],
  ],
  [
    'the device was returned within the month',
    [{ ...march, ...back('2024-03-20') }],
    ['2024-03-20 가정용 3차 03-01~03-20'],
  ],
  [
    'it was returned in the next month',
    [{ ...march, ...back('2024-04-15') }],
    ['2024-04-01 가정용 3차 03-01~03-31', '+2024-04-16 가정용 4차 04-01~04-15'],
  ],
  [
    'both devices, by the later end',
    [
      {
        receipt_type: '동시접수',
        ...home('2024-03-10', '2024-04-09'),
        ...mobile('2024-03-01', '2024-03-31', '5차'),
      },
    ],
    [
      '2024-04-10 동시접수 3차/5차 03-10~04-09,03-01~03-31',
      '+2024-05-10 동시접수 4차/6차 04-10~05-09,04-01~04-30',
    ],
  ],
  [
    'home and portable device have separate claims',
    [march, { receipt_type: '휴대용', ...mobile('2024-03-10', '2024-03-31', '1차') }],
    [
      '2024-04-01 가정용 3차 03-01~03-31',
      '2024-04-01 휴대용 1차 03-10~03-31',
      '+2024-05-01 가정용 4차 04-01~04-30',
      '+2024-05-01 휴대용 2차 04-01~04-30',
    ],
  ],
  [
    'the portable device of an earlier claim for both was returned',
    [
      april,
      { receipt_type: '동시접수', ...march, ...mobile('2024-03-01', '2024-03-20') },
      {
        receipt_type: '동시접수',
        ...home('2024-02-01', '2024-02-29', '2차'),
        ...mobile('2024-02-01', '2024-02-29'),
      },
    ],
    [
      '2024-03-01 동시접수 2차/3차 02-01~02-29,02-01~02-29',
      '2024-04-01 동시접수 3차/3차 03-01~03-31,03-01~03-20',
      '2024-05-01 가정용 4차 04-01~04-30',
    ],
  ],
  ['no days at all', [{}], []],
])('%s', (_, rows, expected) => expect(shown(...rows)).toEqual(expected))

// Claims 1 and 2 are one person with two orders, so only claim 1 yields an expiry. Claim 3 has the
// same name but another number and keeps its own. Claim 4 is returned, which rules out an expiry
// and moves its due date to 2024-02-01, off the day tested.
test('a prescription expires once per person, not per name, and is listed first on its day', () => {
  const prescribed = { start_date: '2023-04-02', end_date: '2024-04-01', ...march }
  const rows = [
    claim(1, prescribed),
    claim(2, { ...prescribed, order_id: 8 }),
    claim(3, { ...prescribed, order_id: 9, number: '6001011234567' }),
    claim(4, { ...prescribed, order_id: 10, name: '이바다', ...back('2024-02-01') }),
  ]
  const day = claimEvents(rows, TODAY).filter(({ date }) => date === '2024-04-01')
  expect(day.map(({ type, row }) => `${type} ${row.id}`)).toEqual([
    ...['expired 1', 'expired 3', 'oxygen 1', 'oxygen 2', 'oxygen 3'],
  ])
})

test('the filters select events by type, patient and suspension', () => {
  const prescribed = { start_date: '2023-05-02', end_date: '2024-05-01' }
  const rows = [
    claim(1, { ...march, ...prescribed }),
    claim(2, { ...march, ...prescribed, patient_type: '기초', order_id: 8, name: '이바다' }),
    claim(3, { ...march, patient_type: '의료급여', order_id: 9, suspension_action: '중지' }),
  ]
  const events = claimEvents(rows, TODAY)
  const taken = SCHEDULE_FILTERS.map(
    ({ value }) => events.filter((event) => matchesScheduleFilter(event, value)).length,
  )
  // In the order of `SCHEDULE_FILTERS`. The eight events are three due claims, three predictions
  // and two expiries, as claim 3 has no prescription dates. Claim 2 alone is 기초 and accounts for
  // three of them, one being a prediction.
  expect(taken).toEqual([8, 2, 3, 3, 1, 2, 2])
  // The second label belongs to a prediction, whose `row` is the claim before it; this is how the
  // suspension carries over.
  expect(events.filter(({ row }) => row.id === 3).map(scheduleRowKind)).toEqual([
    '가정용 3차 · 중지',
    '가정용 4차 · 중지',
  ])
})

test('a change of one claim keeps the event objects of other orders', () => {
  const rows = [claim(1, march), claim(2, { ...march, order_id: 8 }), claim(3, { ...april, order_id: 8 })]
  // Has to run first, because it fills the cache that the next call reuses.
  const before = claimEvents(rows, TODAY)
  // Only claim 1 is a new object. The others are passed on as they are, since due events are
  // remembered by row object and order 8 is compared by its claims.
  const after = claimEvents([claim(1, { ...march, status: '청구완료' }), ...rows.slice(1)], TODAY)
  const kept = after.filter((event) => before.includes(event))
  // The two new events are the due date of claim 1 and the prediction that follows it.
  expect(after.length - kept.length).toBe(2)
  expect(kept.every(({ row }) => row.orderId === 8)).toBe(true)
  expect(after.find(({ id }) => id === 'due-1')!.isCompleted).toBe(true)
  // A new day recomputes all events.
  expect(claimEvents(rows, '2024-06-01').find(({ isFuture }) => isFuture)?.date).toBe('2024-05-01')
})
