import { expect, test } from 'vitest'
import type { CmsWithdrawal } from '@bridge/server'
import { withdrawDateErrorFor, withdrawDateForDay } from './bank-days'
import { agreedDayOf } from './agreed-days'
import {
  buildDraft,
  buildDraftNotice,
  draftQueryRange,
  draftRows,
  isProposed,
  mostUsedWithdrawDay,
} from './draft'

const bankDays = (...dates: string[]) => dates.map((date) => ({ day: `2025-03-${date}`, until: '' }))
const drawn = (member_id: string, withdraw_date: string, status = 1, req_amt = 50_000): CmsWithdrawal => ({
  member_id,
  member_name: '김하늘',
  withdraw_date,
  message_no: withdraw_date,
  req_amt,
  status,
})

test.each([
  ['the next bank day', 6, false, ['04', '05', '07', '31'], '2025-03-07'],
  ['the last one, if the member pays at month end', 28, true, ['04', '05', '07', '31'], '2025-03-31'],
  ['the last one that is still possible', 20, false, ['04', '05', '07'], '2025-03-07'],
  ['the last one, if no date is known', 0, false, ['04', '31'], '2025-03-31'],
  ['none in a month that is over', 5, false, [], ''],
])('%s', (_, date, isLast, days, day) =>
  expect(withdrawDateForDay(bankDays(...days), '2025-03', date, isLast)).toBe(day),
)

test("a day outside the bank's calendar is refused, but without a calendar every day is accepted", () => {
  expect(withdrawDateErrorFor(bankDays('04'), '2025-03-05')).toContain('신청할 수 없습니다')
  expect([
    withdrawDateErrorFor(bankDays('04'), '2025-03-04'),
    withdrawDateErrorFor([], '2025-03-05'),
  ]).toEqual(['', ''])
})

test('a draft is based on the three months before, also across a new year', () => {
  expect(draftQueryRange('2025-01')).toEqual({ startDate: '20241001', endDate: '20250131' })
})

test('the most common date is used, of two the earlier one', () => {
  const dates = ['20250225', '20250125', '20250210', '20250110']
  const draft = buildDraft(
    dates.map((date, index) => drawn(`M${index}`, date)),
    '2025-03',
  )
  expect(mostUsedWithdrawDay(draft)).toBe(10)
})

test('the agreed day is proposed in each month, although the last withdrawal was moved past a weekend', () => {
  const agreed = { mid: '15', end: '말', thirtieth: '30', open: '' }
  const members = Object.keys(agreed).map((member_id) => ({ member_id, member_name: '김하늘', status: 1 }))
  const draft = buildDraft(
    [drawn('mid', '20250217'), drawn('end', '20250226'), drawn('open', '20250217')],
    '2025-03',
  )
  const days = new Map(Object.entries(agreed).map(([id, written]) => [id, agreedDayOf(written)]))
  const rows = draftRows(members, draft, '2025-03', bankDays('14', '17', '28', '31'), days)
  expect(rows.map(({ withdrawDate }) => withdrawDate.slice(8))).toEqual(['17', '31', '31', '17'])
  const [mid] = draftRows(members, draft, '2025-03', bankDays('15', '17'), days)
  expect(mid.withdrawDate).toBe('2025-03-15')
})

test('a draft considers registered and cancelled withdrawals, and members who pay at the end of the month', () => {
  const members = ['end', 'done', 'failed', 'back', 'left', 'hidden', 'new'].map((member_id) => ({
    member_id,
    member_name: '김하늘',
    status: 1,
  }))
  const withdrawals = [
    drawn('end', '20250131', 1, 10_000),
    drawn('end', '20250228', 1, 70_000),
    drawn('done', '20250210'),
    drawn('done', '20250305', 0),
    drawn('failed', '20250305', 2),
    drawn('back', '20250210'),
    drawn('back', '20250305', 4),
    drawn('left', '20250210', 3),
    // Deleted records: one of this month counts, an older one does not.
    { ...drawn('hidden', '20250305'), is_deleted: 1 },
    { ...drawn('new', '20250210'), is_deleted: 1 },
  ]
  const draft = buildDraft(withdrawals, '2025-03')
  const rows = draftRows(members, draft, '2025-03', bankDays('06', '12', '31'))
  expect(
    rows.map((row) => [row.memberId, row.reqAmt, row.withdrawDate, row.accountDesc, isProposed(row)]),
  ).toEqual([
    ['end', 70_000, '2025-03-31', '03', true],
    ['back', 50_000, '2025-03-12', '03', false],
    ['left', 50_000, '2025-03-12', '03', false],
    ['new', null, '2025-03-12', '03', false],
  ])
  expect(buildDraftNotice(draft, rows)).toBe(
    '3명의 금액을 지난 출금에서 가져왔습니다. 이번 달에 이미 등록된 3명은 목록에서 뺐습니다. 지난 출금을 취소한 2명은 체크를 꺼 두었습니다. 그 전 출금과 금액이 다른 1명은 금액을 확인해주세요. 출금일은 회원이 지난번에 걷던 날로 각각 채웠습니다(2개 날짜).',
  )
  expect(buildDraftNotice(draft, [])).toBe('이번 달에 이미 등록된 3명은 목록에서 뺐습니다.')
  expect(buildDraftNotice(draft, rows, { hasAgreedDays: true })).toContain('신청서에 지정한 날이나 지난번에')
  const bare = draftRows(members, null, '2025-03', bankDays('06'))
  expect([bare.length, bare[0].reqAmt, bare[0].withdrawDate]).toEqual([7, null, ''])
  // Without the bank's calendar, it is unknown whether a day is left.
  expect(
    [true, false].map((knowsDays) => /남아 있지/.test(buildDraftNotice(draft, bare, { knowsDays }))),
  ).toEqual([true, false])
})

test('without an agreed day, the proposed day does not drift when weekends move withdrawals', () => {
  const member = { member_id: 'M', member_name: '김하늘', status: 1 }
  const withdrawals: CmsWithdrawal[] = [drawn('M', '20250110')]
  for (let number = 1; number < 24; number++) {
    const month = new Date(Date.UTC(2025, number)).toISOString().slice(0, 7)
    const workdays = Array.from({ length: 28 }, (_, date) => `${month}-${String(date + 1).padStart(2, '0')}`)
      .filter((day) => new Date(day).getUTCDay() % 6)
      .map((day) => ({ day, until: '' }))
    const [{ withdrawDate }] = draftRows([member], buildDraft(withdrawals.slice(-3), month), month, workdays)
    withdrawals.push(drawn('M', withdrawDate.replaceAll('-', '')))
  }
  const dates = withdrawals.map(({ withdraw_date }) => withdraw_date.slice(6))
  expect([...new Set(dates)].sort()).toEqual(['10', '11', '12'])
})

test('a day that was changed on purpose is proposed from the next month on', () => {
  const member = { member_id: 'M', member_name: '김하늘', status: 1 }
  const draft = buildDraft([drawn('M', '20250115'), drawn('M', '20250220')], '2025-03')
  const [{ withdrawDate }] = draftRows([member], draft, '2025-03', bankDays('14', '17', '20'))
  expect(withdrawDate).toBe('2025-03-20')
})

test.each<[string, CmsWithdrawal[], missed: boolean]>([
  ['paid as usual', [drawn('M', '20250210'), drawn('M', '20250310')], false],
  ['failed this month', [drawn('M', '20250210'), drawn('M', '20250310', 2)], true],
  ['failed this month and repeated', [drawn('M', '20250310', 2), drawn('M', '20250317', 0)], false],
  ['last month failed, repeated this month', [drawn('M', '20250210', 2), drawn('M', '20250305')], true],
  [
    'last month failed, repeated this month next to its own',
    [drawn('M', '20250210', 2), drawn('M', '20250305'), drawn('M', '20250310', 0)],
    false,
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
])('a registered member may lack a month: %s', (_, withdrawals, missed) => {
  const draft = buildDraft(withdrawals, '2025-03')
  expect([draft.registered.has('M'), draft.missed.has('M')]).toEqual([true, missed])
})

test('members without a rental are not proposed, and an amount that differs from the one before is marked', () => {
  const members = ['double', 'corrected', 'left'].map((member_id) => ({
    member_id,
    member_name: '김하늘',
    status: 1,
  }))
  const withdrawals = [
    drawn('double', '20250110', 1, 26_000),
    drawn('double', '20250210', 1, 52_000),
    drawn('corrected', '20250209', 4, 520_000),
    drawn('corrected', '20250210', 1, 52_000),
    drawn('left', '20250210', 1, 52_000),
  ]
  const draft = buildDraft(withdrawals, '2025-03')
  const rows = draftRows(members, draft, '2025-03', bankDays('10'), new Map(), new Set(['left']))
  expect(rows.map((row) => [row.reqAmt, row.otherAmount, isProposed(row)])).toEqual([
    [52_000, 26_000, true],
    [52_000, null, true],
    [52_000, null, false],
  ])
  expect(buildDraftNotice(draft, rows)).toContain(
    '대여가 남아 있지 않은 1명은 체크를 꺼 두었습니다. 그 전 출금과 금액이 다른 1명은 금액을 확인해주세요.',
  )
})
