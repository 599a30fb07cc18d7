/*
 * Checks the first withdrawal date and the registration cutoff of scheduleOf at four moments in
 * Korean time, before and after 17:00 and around a weekend.
 */
import { expect, test } from 'vitest'
import { scheduleOf } from './transfer-schedule'

test.each([
  ['Wednesday noon: tomorrow is still open', '2026-03-04T12:00:00+09:00', '20260305', '20260304', true],
  ['Wednesday evening: tomorrow is closed', '2026-03-04T17:00:00+09:00', '20260306', '20260305', false],
  ['Friday evening: Monday is closed', '2026-03-06T18:00:00+09:00', '20260310', '20260309', false],
  ['Sunday: Monday was due on Friday', '2026-03-08T09:00:00+09:00', '20260310', '20260309', false],
])('%s', (_, now, date, deadlineDate, beforeCutoff) => {
  const { withdraw, memberRegister } = scheduleOf(new Date(now))
  // Skipped days do not shorten the list, because scheduleOf counts only accepted dates.
  expect(withdraw.dates).toHaveLength(20)
  expect(withdraw.dates[0]).toEqual({ date, deadlineDate, deadlineHour: 17 })
  expect(memberRegister.beforeCutoff).toBe(beforeCutoff)
})
