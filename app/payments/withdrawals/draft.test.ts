/*
 * Checks the date, draft and remark rules of bank-days and draft on small invented withdrawals,
 * without a server or the current date. Most cases send a list through buildDraft and then
 * draftRows for March 2025, and read the outcome from the rows, the remarks or the notice. Each
 * test builds its own data, so the order of the tests doesn't matter.
 */
import { expect, test } from 'vitest'
import type { CmsWithdrawal } from '@bridge/server'
import { withdrawDateErrorFor, withdrawDateForDay } from './bank-days'
import {
  buildDraft,
  buildDraftNotice,
  draftQueryRange,
  draftRows,
  groupRemarks,
  isProposed,
  remarkOf,
  mostFrequentDate,
} from './draft'

/**
 * Pass the dates in ascending order: withdrawDateForDay takes the first match, or the last entry
 * as its fallback.
 */
const bankDays = (...dates: string[]) => dates.map((date) => ({ day: `2025-03-${date}`, until: '' }))
const member = (member_id: string) => ({ member_id, member_name: '김하늘', status: 1 })
/**
 * The date is in the bank's form, "YYYYMMDD", because months are matched by its first six digits.
 * Only status 4 keeps a withdrawal from counting as registered; 3 counts as registered but adds
 * nothing to the sum drawn.
 */
const drawn = (member_id: string, withdraw_date: string, status = 1, req_amt = 50_000): CmsWithdrawal => ({
  member_id,
  member_name: '김하늘',
  withdraw_date,
  message_no: withdraw_date,
  req_amt,
  status,
})

// Day 20 with nothing open after the 7th falls back to the 7th, so a row stays without a date only
// if the month has no open day at all.
test.each([
  ['the next bank day', 6, ['04', '05', '07', '31'], '2025-03-07'],
  ['the last one that is still possible', 20, ['04', '05', '07'], '2025-03-07'],
  ['the last one, if no date is known', 0, ['04', '31'], '2025-03-31'],
  ['none in a month that is over', 5, [], ''],
])('%s', (_, date, days, day) => expect(withdrawDateForDay(bankDays(...days), '2025-03', date)).toBe(day))

test("a day outside the bank's calendar is refused, but without a calendar every day is accepted", () => {
  expect(withdrawDateErrorFor(bankDays('04'), '2025-03-05')).toContain('신청할 수 없습니다')
  expect([
    withdrawDateErrorFor(bankDays('04'), '2025-03-04'),
    withdrawDateErrorFor([], '2025-03-05'),
  ]).toEqual(['', ''])
})

test('a draft is based on the three months before, also across a new year', () => {
  // The range runs to the end of the drafted month itself, since its withdrawals decide who is
  // already registered.
  expect(draftQueryRange('2025-01')).toEqual({ startDate: '20241001', endDate: '20250131' })
})

// 29 November 2024 and 31 January 2025 are Fridays with only a weekend left in the month at most,
// and 31 December is the last day, so all three count as 31. In the tie, 10 beats 25 as the
// smaller day, although it was drawn later.
test.each([
  ['the most frequent day', ['20250110', '20250210', '20241212'], 10],
  ['of two the earlier one', ['20250125', '20250210'], 10],
  ['the end of the month, if each is its last weekday', ['20241129', '20241231', '20250131'], 31],
  ['none', [], 0],
])('the usual day is %s', (_, dates, day) => {
  expect(mostFrequentDate(dates.map((date) => drawn('M', date)))).toBe(day)
})

test('without withdrawals, the day on the application is proposed, else the usual one of all members', () => {
  // For "paying", the 5th and the 10th tie and the 5th wins over the agreed 12th; the failed
  // withdrawal counts too. "new" has an agreed day of 0, which is skipped in favour of the usual
  // day of all members, again the 5th.
  const draft = buildDraft([drawn('paying', '20250205'), drawn('paying', '20250110', 2)], '2025-03')
  const members = ['paying', 'agreed', 'new'].map(member)
  const agreed = new Map(Object.entries({ paying: 12, agreed: 12, new: 0 }))
  const rows = draftRows(members, draft, '2025-03', bankDays('05', '12', '31'), agreed)
  expect(rows.map(({ withdrawDate }) => withdrawDate.slice(8))).toEqual(['05', '12', '05'])
})

test('each member without a withdrawal in the month has a row, selected unless the last one was cancelled', () => {
  const withdrawals = [
    drawn('end', '20250131', 1, 10_000),
    drawn('end', '20250228', 1, 70_000),
    drawn('done', '20250305', 0),
    drawn('failed', '20250305', 2),
    drawn('cancelled this month', '20250210'),
    drawn('cancelled this month', '20250305', 4),
    drawn('being cancelled', '20250210', 3),
    // Two people had registered it at once.
    drawn('duplicate', '20250210'),
    drawn('duplicate', '20250211', 4, 99_000),
  ]
  const draft = buildDraft(withdrawals, '2025-03')
  // The set leaves one entry per member in order of first appearance, which the rows keep.
  const members = [...new Set(withdrawals.map(({ member_id }) => member_id)), 'new'].map(member)
  const rows = draftRows(members, draft, '2025-03', bankDays('06', '12', '31'))
  // "done" and "failed" have no row, as even a failed withdrawal counts as registered. For
  // "duplicate", the cancelled 99,000 is dropped because February has another withdrawal. "new"
  // gets the usual day 10, moved to the next open day, the 12th.
  expect(rows.map((row) => [row.memberId, row.reqAmt, row.withdrawDate, isProposed(row)])).toEqual([
    ['end', 70_000, '2025-03-31', true],
    ['cancelled this month', 50_000, '2025-03-12', false],
    ['being cancelled', 50_000, '2025-03-12', false],
    ['duplicate', 50_000, '2025-03-12', true],
    ['new', null, '2025-03-12', false],
  ])
  expect(buildDraftNotice(draft, rows)).toBe(
    '4명의 금액을 지난 출금에서 가져왔습니다. 지난 출금이 없는 회원은 금액을 입력해주세요: 김하늘(new). 이번 달에 이미 등록된 2명은 목록에서 뺐습니다. 지난 출금을 취소한 2명은 체크를 꺼 두었습니다. 출금일은 회원이 지난번에 걷던 날로 각각 채웠습니다(2개 날짜).',
  )
  expect(buildDraftNotice(draft, [])).toBe('이번 달에 이미 등록된 2명은 목록에서 뺐습니다.')
  // A missing draft excludes nobody, so all seven members appear, and the date stays empty
  // although the 6th is open.
  const bare = draftRows(members, null, '2025-03', bankDays('06'))
  expect([bare.length, bare[0].reqAmt, bare[0].withdrawDate]).toEqual([7, null, ''])
  // Without the bank's calendar, it is unknown whether a day is left.
  expect(
    [true, false].map((knowsDays) => /남아 있지/.test(buildDraftNotice(draft, bare, knowsDays))),
  ).toEqual([true, false])
})

// Months are compared with the typed amount: at 100,000, the double February disappears and
// December and the failed January remain. Months before the first withdrawal are left out, later
// gaps are named.
test.each<[string, CmsWithdrawal[], typed: number, remark: string]>([
  [
    'nothing, if each month was the same',
    ['20241210', '20250110', '20250210'].map((day) => drawn('M', day)),
    50_000,
    '',
  ],
  [
    'all months, if another amount is typed',
    ['20241210', '20250110', '20250210'].map((day) => drawn('M', day)),
    60_000,
    '12·1·2월 50,000원',
  ],
  [
    'a failure, from the first withdrawal on',
    [drawn('M', '20250110', 2), drawn('M', '20250210')],
    50_000,
    '1월 실패',
  ],
  [
    'the months around a double amount',
    [drawn('M', '20241210'), drawn('M', '20250110', 2), drawn('M', '20250210', 1, 100_000)],
    100_000,
    '12월 50,000원, 1월 실패',
  ],
  [
    'a month without a withdrawal',
    [drawn('M', '20241210'), drawn('M', '20250110', 4)],
    50_000,
    '1월 취소, 2월 없음',
  ],
  [
    'the sum of a month',
    [drawn('M', '20250205', 2), drawn('M', '20250210'), drawn('M', '20250218')],
    50_000,
    '2월 100,000원',
  ],
  ['nothing without an amount', [drawn('M', '20250110', 2)], 0, ''],
])('a row names %s', (_, withdrawals, reqAmt, remark) => {
  const [row] = draftRows([member('M')], buildDraft(withdrawals, '2025-03'), '2025-03', [])
  // Replacing the amount imitates typing in the row; the remark is worked out anew from it.
  expect(remarkOf({ ...row, reqAmt })).toBe(remark)
})

test('members are grouped by remark, small groups first, and counted from six on', () => {
  const failed = ['1', '2', '3', '4', '5', '6'].flatMap((id) => [
    drawn(id, '20250110'),
    drawn(id, '20250210', 2),
  ])
  const withdrawals = [...failed, drawn('returned', '20250210'), drawn('fine', '20250210')]
  const draft = buildDraft(withdrawals, '2025-03')
  const collected = new Map([['returned', ['2025-02-19 회수']]])
  // The undefined argument keeps the default for agreed days, so that the collected texts can
  // follow.
  const rows = draftRows(
    [...draft.withdrawals.keys()].map(member),
    draft,
    '2025-03',
    [],
    undefined,
    collected,
  )
  // Six names exceed the limit of five and become a count. "fine" has an empty remark and is left
  // out.
  expect(groupRemarks(rows, ({ memberId }) => memberId)).toEqual([
    '2025-02-19 회수: returned',
    '2월 실패: 6명',
  ])
})

// A failed 100,000 in February plus the lowest amount, 50,000, makes 150,000 owed: drawing 150,000
// in March is enough, 100,000 is not. If the newest February withdrawal did not fail, any amount
// drawn in March suffices.
test.each<[string, CmsWithdrawal[], isUnderpaid: boolean]>([
  ['paid as usual', [drawn('M', '20250210'), drawn('M', '20250310')], false],
  ['failed this month', [drawn('M', '20250210'), drawn('M', '20250310', 2)], true],
  ['failed this month and repeated', [drawn('M', '20250310', 2), drawn('M', '20250317', 0)], false],
  ['being cancelled', [drawn('M', '20250310', 3)], true],
  ['last month failed, one month drawn', [drawn('M', '20250210', 2), drawn('M', '20250305')], true],
  [
    'last month failed, two months drawn at once',
    [drawn('M', '20250210', 2), drawn('M', '20250310', 0, 100_000)],
    false,
  ],
  [
    'two months failed, three drawn at once',
    [drawn('M', '20250110', 2), drawn('M', '20250210', 2, 100_000), drawn('M', '20250310', 0, 150_000)],
    false,
  ],
  [
    'two months failed, two drawn',
    [drawn('M', '20250110', 2), drawn('M', '20250210', 2, 100_000), drawn('M', '20250310', 0, 100_000)],
    true,
  ],
  [
    'last month failed, and its repetition was cancelled',
    [drawn('M', '20250210', 2), drawn('M', '20250217', 4), drawn('M', '20250310')],
    true,
  ],
  [
    'last month failed and was repeated there',
    [drawn('M', '20250210', 2), drawn('M', '20250217'), drawn('M', '20250310')],
    false,
  ],
])('a registered member may pay too little: %s', (_, withdrawals, isUnderpaid) => {
  const draft = buildDraft(withdrawals, '2025-03')
  // Registration is checked as well, because a member who isn't registered would never be listed
  // as underpaid.
  expect([draft.registered.has('M'), draft.underpaid.includes('M')]).toEqual([true, isUnderpaid])
})
