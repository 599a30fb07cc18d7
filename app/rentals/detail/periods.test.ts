/*
 * Checks how `rentalPeriods` turns history entries into numbered periods, which payment each
 * period gets and which status it shows. The small builders at the top make entries with defaults,
 * and `shown` flattens each period to one line, so that a table row can state its expected result
 * as strings. The last tests add virtual account records, whose matching decides the status of a
 * payment that is still waiting.
 */
import { expect, test } from 'vitest'
import type { RentalHistoryEntry, VirtualAccountRecord } from '@bridge/server'
import { extendedDays, rentalPeriods } from './periods'

/**
 * Numbers rise in the order in which entries are built, which settles the order of entries with
 * the same moment. A case that needs another order passes its own `num`.
 */
let num = 0
const entry = (type: string, date: string, more: Partial<RentalHistoryEntry> = {}): RentalHistoryEntry => ({
  num: ++num,
  type,
  date,
  ...more,
})
const paid = (date: string, more: Partial<RentalHistoryEntry> = {}) =>
  entry('결제', date, { payment_type: '현금', payment_amount: '50000', payment_status: '납부', ...more })
const rental = { start: '2024-01-01', end: '2024-01-31' }
/**
 * Each string holds number, start, end, index of the payment in `entries`, and status. `join`
 * writes null as nothing, so a period without a payment ends in two spaces, and a payment without
 * a period has two spaces after its start.
 */
const shown = (entries: RentalHistoryEntry[], about = rental, accounts: VirtualAccountRecord[] = []) =>
  rentalPeriods(entries, about, { rows: accounts, others: [] }).map(
    ({ number, start, end, payment, status }) =>
      [number, start, end, payment && entries.indexOf(payment), status].join(' '),
  )

// In the third case the text before 연장되어 has no days, so the default of 30 applies and the 5 after
// it is ignored. Without that word the first number of days counts.
test.each([
  ['대여 종료일이 1개월(30일) 연장되어 2024-03-01로 변경되었습니다.', 30],
  ['대여 종료일이 45일 연장되어 2024-03-01로 변경되었습니다.', 45],
  ['대여 종료일이 1개월 연장되어 2024-03-01로 변경되었습니다. 5일 입금', 30],
  ['10일 더', 10],
  [null, 30],
])('"%s" is %i days', (memo, days) => expect(extendedDays(memo)).toBe(days))

// Without a named end, an extension starts where the period before it ends: 30 days from
// 2024-01-25 give 2024-02-24, and the 15 days of the next one run from there to 2024-03-10,
// although it was entered on 2024-02-20. With a named end, the start is counted back from it: 30
// days before 2024-03-01 is 2024-01-31.
test.each<[string, RentalHistoryEntry[], string[], { start: string; end: string }?]>([
  ['nothing has happened', [], []],
  [
    'the first period alone takes its oldest payment, and the other follows without a period',
    [paid('2024-02-20'), paid('2024-01-01 00:00:00')],
    ['1 2024-01-01 2024-01-31 1 납부', '2 2024-02-20  0 납부'],
  ],
  [
    'every extension opens a period, the newest first',
    [entry('연장', '2024-01-25', { memo: '1개월(30일)' }), entry('연장', '2024-02-20', { memo: '15일' })],
    ['3 2024-02-24 2024-03-10  ', '2 2024-01-25 2024-02-24  ', '1 2024-01-01 2024-01-25  '],
  ],
  [
    'without a rental period the first extension begins it',
    [entry('연장', '2024-01-25T20:00:00.000Z', { memo: '10일' })],
    ['1 2024-01-26 2024-02-05  '],
    { start: '', end: '' },
  ],
  [
    'a payment belongs to one period: inside it, else the nearest within a week',
    [
      entry('연장', '2024-02-10', { memo: '10일' }),
      paid('2024-01-02'),
      paid('2024-02-07', { payment_status: '미납' }),
      entry('연장', '2024-02-19', { memo: '10일' }),
    ],
    ['3 2024-02-20 2024-03-01  ', '2 2024-02-10 2024-02-20 2 미납', '1 2024-01-01 2024-02-10 1 납부'],
  ],
  [
    'a payment with the date of an extension belongs to it, although it lies in the period before',
    [
      entry('연장', '2024-02-01 10:00:00'),
      entry('연장', '2024-02-25 10:00:00'),
      paid('2024-02-25T01:00:00.000Z'),
    ],
    ['3 2024-03-02 2024-04-01 2 납부', '2 2024-02-01 2024-03-02  ', '1 2024-01-01 2024-02-01  '],
  ],
  [
    'extensions that name their new end keep it, also those of an order that was merged into this one',
    [
      entry('연장', '2024-01-25', {
        memo: '대여 종료일이 1개월(30일) 연장되어 2024-03-01로 변경되었습니다.',
      }),
      entry('연장', '2024-01-26', { memo: '대여 종료일이 1개월 연장되어 2024-02-29로 변경되었습니다.' }),
    ],
    ['3 2024-01-31 2024-02-29  ', '2 2024-01-31 2024-03-01  ', '1 2024-01-01 2024-01-31  '],
  ],
  [
    'extensions of one moment are numbered as they were entered; the server lists the newest first',
    [
      entry('연장', '2024-01-25', {
        num: 1002,
        memo: '대여 종료일이 10일 연장되어 2024-02-20로 변경되었습니다.',
      }),
      entry('연장', '2024-01-25', {
        num: 1001,
        memo: '대여 종료일이 10일 연장되어 2024-02-10로 변경되었습니다.',
      }),
    ],
    ['3 2024-02-10 2024-02-20  ', '2 2024-01-31 2024-02-10  ', '1 2024-01-01 2024-01-31  '],
  ],
])('%s', (_, entries, expected, about) => expect(shown(entries, about)).toEqual(expected))

// 대기 stands where no account matches the payment, and 미납 where one matches but has no `REGDT`. A
// stored 미납 is kept even though its account has a `REGDT`.
test.each<[string, Partial<RentalHistoryEntry>, VirtualAccountRecord, string]>([
  ['not paid', {}, { REGDT: null }, '미납'],
  ['paid', {}, { REGDT: '20240105' }, '납부'],
  ['the account is not open yet', {}, { RESULTCD: null }, '대기'],
  ['the account is of another amount', {}, { PAYITEMAMT: 40000 }, '대기'],
  ['the account is of another month', {}, { RCPSTARTDT: '20240115', REGDT: '20240116' }, '대기'],
  ['the status was set by staff', { payment_status: '미납' }, { REGDT: '20240105' }, '미납'],
  ['the memo names it', { memo: '가상계좌 발송: 79-01 (농협)' }, { VANO: '7901', REGDT: '20240105' }, '납부'],
  [
    'an earlier payment into the same number',
    { memo: '가상계좌 발송: 79-01 (농협)' },
    { VANO: '7901', RCPSTARTDT: '20231230', REGDT: '20231231' },
    '대기',
  ],
])('a payment into a virtual account: %s', (_, more, row, status) => {
  const payment = paid('2024-01-02', { payment_type: '가상계좌', payment_status: '대기', ...more })
  // `row` comes last, so each case changes just the fields it names in an account that otherwise
  // fits the payment.
  const account = { PAYITEMAMT: '50000', RCPSTARTDT: '20240103', RESULTCD: 'D000', REGDT: null, ...row }
  expect(shown([payment], rental, [account])).toEqual([`1 2024-01-01 2024-01-31 0 ${status}`])
})

test('equal rents paid into one account number are assigned by date', () => {
  const sent = { payment_type: '가상계좌', payment_status: '대기', memo: '가상계좌 발송: 7901 (농협)' }
  // The extension carries its own type and amount, so it serves as its own payment.
  const entries = [
    paid('2024-01-02', sent),
    entry('연장', '2024-02-02', { payment_amount: '50000', ...sent }),
  ]
  const account = { VANO: '7901', PAYITEMAMT: '50000', RESULTCD: 'D000' }
  // The later account stands first and both share number and amount, so matching in list order
  // would swap the two statuses.
  const rows = [
    { ...account, RCPSTARTDT: '20240202', REGDT: null },
    { ...account, RCPSTARTDT: '20240102', REGDT: '20240105' },
  ]
  // Periods come newest first: the February extension is unpaid, the January rent paid.
  expect(rentalPeriods(entries, rental, { rows, others: [] }).map(({ status }) => status)).toEqual([
    '미납',
    '납부',
  ])
})
