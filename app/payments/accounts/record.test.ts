/*
 * Checks how a virtual account record is read: its state, its owner, its key, its bank and its
 * text form. Four sample rows, one per state, serve the tests on state, warnings, grouping and
 * text, so a change to one of them affects several expectations. Rows mix strings and numbers, and
 * phone numbers with and without hyphens.
 */
import type { VirtualAccountRecord } from '@bridge/server'
import { expect, test } from 'vitest'
import {
  accountText,
  filterByState,
  formatBankName,
  groupByCustomer,
  isAccountOf,
  resendWarning,
  stateNote,
  stateOf,
  sumsByState,
  uniqueAccounts,
  type StateFilter,
} from './record'

/**
 * `REGDT` is set here and in `refused`, yet neither is paid: the bank's result code is considered
 * first. The amounts 1000, 200, 30 and 4 make a wrongly mixed sum easy to recognise.
 */
const waiting = { CUSNM: '김하늘', PAYITEMAMT: '1000', RESULTCD: null, REGDT: '20260105' }
const refused = {
  CUSNM: '김하늘',
  PAYITEMAMT: 200,
  RESULTCD: 'E211',
  RESULTMSG: '사용 중',
  REGDT: '20260105',
}
const unpaid = { CUSNM: '김하늘', PAYITEMAMT: '30', RESULTCD: 'D000', REGDT: null }
const paid = { CUSNM: '김하늘', PAYITEMAMT: 4, RESULTCD: 'D000', REGDT: '20260105', PAYDAY: '20260105143007' }
const all = [waiting, refused, unpaid, paid]

test('lists, notes and totals agree on the state of an account', () => {
  expect(all.map(stateOf)).toEqual(['등록대기', '등록실패', '미납', '납부'])
  expect(all.map(stateNote)).toEqual(['', '[E211] 사용 중', '', '2026-01-05 14:30:07'])
  expect(sumsByState(all)).toEqual({ 등록대기: 1000, 등록실패: 200, 미납: 30, 납부: 4 })
  // '전체' leaves out refused accounts; they appear under their own filter.
  const listed = (filter: StateFilter) => filterByState(all, filter)
  expect([listed('전체'), listed('미납'), listed('등록실패')]).toEqual([
    [waiting, unpaid, paid],
    [unpaid],
    [refused],
  ])
})

test('a warning precedes a message about an account that accepts no payment', () => {
  const late = { ...unpaid, RCPENDDT: '20260105' }
  const doubts = [unpaid, late, paid, refused].map((row) => resendWarning(row, '2026-01-06'))
  expect(doubts).toEqual([
    '',
    expect.stringContaining('기간이 지난'),
    expect.stringContaining('이미 납부'),
    expect.stringContaining('등록되지 않은'),
  ])
  // The last day still counts: an account that ends on 5 January is late from the 6th.
  expect(resendWarning(late, '2026-01-05')).toBe('')
})

test('lists of 15 accounts or more have one row per customer, also for customers with the same name', () => {
  const ofPhone = (MOBILENO: string, REGSEQ: number) => ({ ...paid, MOBILENO, REGSEQ })
  // Positions 0, 5 and 10 get the second phone number, the other 12 the first. Each group gives
  // its first row and the number of further ones, so 2 and 11. With 14 rows nothing is grouped.
  const rows = Array.from({ length: 15 }, (_, at) => ofPhone(at % 5 ? '010-1111-2222' : '01033334444', at))
  expect(groupByCustomer(rows.slice(1))).toHaveLength(14)
  expect([...groupByCustomer(rows)]).toEqual([
    [rows[0], 2],
    [rows[1], 11],
  ])
})

// A name alone is enough if nothing contradicts it, but a different phone number does. A matching
// resident number outweighs the phone number, and a shared phone number does not outweigh a
// different name.
test.each<[string, VirtualAccountRecord, boolean]>([
  ['another customer with the same name', { CUSNM: '김하늘', MOBILENO: '010-9999-8888' }, false],
  ['the same phone number', { CUSNM: '김하늘A', MOBILENO: '01011112222' }, true],
  ['a relative with the same phone number', { CUSNM: '김바다', MOBILENO: '01011112222' }, false],
  [
    'a customer with a new phone number',
    { CUSNM: '김하늘', RESIDNO: '500101-1234567', MOBILENO: '010' },
    true,
  ],
  ['a row with only a name', { CUSNM: '김하늘' }, true],
  ['an empty row', {}, false],
])('does it belong to the customer: %s', (_, account, expected) => {
  const customer = { name: '김하늘', phone1: '010-1111-2222', number: '5001011234567' }
  expect(isAccountOf(account, customer)).toBe(expected)
})

test('an account is listed once, if it has a key', () => {
  // 1 and '1' are the same key, and `TRNO` serves if `REGSEQ` is absent. Rows without a key cannot
  // be compared, so both stay.
  const rows = [{ REGSEQ: 1 }, { REGSEQ: '1' }, { TRNO: 'T2' }, {}, {}]
  expect(uniqueAccounts(rows)).toEqual([rows[0], rows[2], {}, {}])
})

// `VANOBNKCD` wins over `BNKCD`, the number 11 is read like '011', an unknown code is shown as it
// is, and no code means 농협.
test.each([
  [{ VANOBNKCD: '088', BNKCD: '011' }, '신한은행'],
  [{ BNKCD: 11 }, '농협'],
  [{ BNKCD: '999' }, '999'],
  [{}, '농협'],
])('the bank of %o', (row, name) => expect(formatBankName(row)).toBe(name))

test('the copied text contains the facts of the page', () => {
  // Missing fields keep their label with an empty value, so the text has the same lines for every
  // account.
  const text = accountText({ ...refused, PAYMASDT: '20260102', VANO: '79012345', txt: '1월분' })
  expect(text.split('\n')).toEqual([
    '등록일: 20260102',
    '고객명: 김하늘',
    '인정번호: ',
    '연락처: ',
    '가상계좌은행: 농협',
    '가상계좌번호: 79012345',
    '입금가능기간:  ~ ',
    '항목명: ',
    '입금금액: 200원',
    '입금여부: 등록실패',
    '비고: 1월분',
  ])
})
