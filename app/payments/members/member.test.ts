/*
 * Checks the texts and calculations about members without a browser or server. The cases cover the
 * edges: unsorted withdrawals, empty or reversed periods, statuses that arrive as text or not at
 * all, and a registration after the cutoff. Expected texts are written out in full, so a change of
 * wording fails here too.
 */
import { expect, test } from 'vitest'
import type { CmsWithdrawal } from '@bridge/server'
import {
  cmsChangeRangeDays,
  cmsChangeRangeText,
  cmsFormatYmd,
  cmsWithdrawalSummary,
  memberStatusLabel,
  registrationNotice,
  stateOfResponse,
} from './member'

/**
 * The cast allows records with just these four fields.
 */
const drawn = (withdraw_date: string, message_no: string, status: number, member_id = 'A') =>
  ({ member_id, withdraw_date, message_no, status }) as CmsWithdrawal

test('the latest withdrawal of a member has the latest day, then the highest number; pending ones are listed', () => {
  const [early, first, second, other] = [
    drawn('20260301', '9', 0),
    drawn('20260305', '00000001', 3),
    drawn('20260305', '00000002', 1),
    drawn('20260401', '1', 2, 'B'),
  ]
  // The order is mixed, so the latest cannot simply be the last one given. The record without a
  // member ID must be left out, although its day is the latest of them.
  const summary = cmsWithdrawalSummary([first, second, early, other, drawn('20270101', '1', 0, '')])
  // The pending list follows the input order. The second withdrawal has status 1, so it is not in
  // that list.
  expect(summary.get('A')).toEqual({ latest: second, pending: [first, early] })
  expect(summary.get('B')).toEqual({ latest: other, pending: [] })
  expect(summary.size).toBe(2)
})

test.each([
  ['2026-03-01', '2026-03-31', 31],
  ['2026-03-01', '2026-04-01', 32],
  ['2026-03-05', '', 1],
  ['2026-03-05', '2026-03-04', 0],
  ['', '2026-03-04', 0],
])('from %s to %s are %i days', (start, end, days) => expect(cmsChangeRangeDays(start, end)).toBe(days))

test('days and states are shown in Korean', () => {
  expect(['20261105', '', '202611', undefined].map(cmsFormatYmd)).toEqual(['11월 5일', '-', '202611', '-'])
  // Number('') and Number(null) are 0, so these two cases show that a missing status does not pass
  // for the first label.
  expect([0, '3', '', null, 7].map(memberStatusLabel)).toEqual([
    '등록대기',
    '해지',
    '알 수 없음',
    '알 수 없음',
    '알 수 없음',
  ])
  const range = { rows: [], summary: { total: 0, applied: 0, needsReview: 0 } }
  expect(cmsChangeRangeText({ ...range, searchDt: '20260305', endDt: '20260305', days: 1 })).toBe('3월 5일')
  expect(cmsChangeRangeText({ ...range, searchDt: '20260305', endDt: '20260404', days: 31 })).toBe(
    '3월 5일 ~ 4월 4일 (31일)',
  )
})

// The nested status wins over the outer one, and "1" becomes a number. A null status leaves no key
// at all.
test.each([
  [
    { memberInfo: { status: '1' }, status: 0, statusText: '정상' },
    { status: 1, statusText: '정상' },
  ],
  [{ status: 2, statusText: '' }, { status: 2 }],
  [{ status: null }, {}],
])('the status response %o gives %o', (said, state) => expect(stateOfResponse(said)).toEqual(state))

test('the notice names the day on which a registration reaches the bank', () => {
  const times = { cutoffHour: 17, bankSendDate: '20260309', resultDate: '20260310', resultHour: 13 }
  expect(registrationNotice({ memberRegister: { beforeCutoff: false, ...times } })).toBe(
    '17시 마감이 지났거나 영업일이 아니어서 3월 9일에 은행으로 전송됩니다. 등록 결과는 3월 10일 13시 이후 상태확인으로 조회할 수 있습니다.',
  )
  expect(registrationNotice({})).toBe('')
})
