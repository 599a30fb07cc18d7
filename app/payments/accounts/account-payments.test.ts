/*
 * Checks which virtual account is matched to which payment, and what changes follow. The table
 * cases pass payments and bank rows through `changesByAccounts` and compare the changes as short
 * strings; the last test counts the matches of `matchAccounts` for rental entries. Payments under
 * test and the customer's other payments compete for the same rows, but results are given for the
 * former alone.
 */
import { expect, test } from 'vitest'
import type { OrderPayment, RentalHistoryEntry, VirtualAccountRecord } from '@bridge/server'
import {
  changesByAccounts,
  matchAccounts,
  orderAccountPayments,
  rentalAccountPayments,
} from './account-payments'

const payment = (id: number, memo: string, more: Partial<OrderPayment> = {}): OrderPayment => ({
  id,
  memo,
  paymentType: '가상계좌',
  paymentDate: '2026-03-02',
  paymentAmount: 50000,
  paymentStatus: '대기',
  ...more,
})
/**
 * Amount and date equal those of `payment`, so `mayPay` accepts the row unless a case changes them
 * or the memo names another number. With this REGDT and RESULTCD the account counts as paid.
 */
const row = (REGSEQ: number, VANO: string, more: VirtualAccountRecord = {}): VirtualAccountRecord => ({
  REGSEQ,
  VANO,
  PAYITEMAMT: '50000',
  PAYMASDT: '20260302',
  RESULTCD: 'D000',
  REGDT: '20260305',
  ...more,
})
const UNPAID = { REGDT: null }
const SETTLED = { paymentStatus: '납부' }
/**
 * Has no digits where the number goes, so an account of any number fits if amount and time do.
 */
const NEW = '가상계좌: 신규생성 (농협)'

/** Changes to the payments of an order, given the customer's other payments. */
const changes = (
  payments: OrderPayment[],
  rows: VirtualAccountRecord[],
  others: OrderPayment[] = [],
): string[] =>
  changesByAccounts(orderAccountPayments(payments), { rows, others: orderAccountPayments(others) }).map(
    ({ payment, status, memo }) => [payment.id, status, memo].filter(Boolean).join(' '),
  )

// Settled payments are matched before open ones, so the changes are sorted and expected strings
// must be in sorted order. One open payment facing rows 7 and 8 gets neither: 2 accounts exceed 1
// rival. An equal payment for another order makes 2 rivals, and then id 1 takes row 7 and id 2 row
// 8, whichever order is asked about.
test.each<[string, OrderPayment[], VirtualAccountRecord[], string[], OrderPayment[]?]>([
  [
    'paid by its account',
    [payment(1, '가상계좌: 123-45 (국민)')],
    [row(7, '12345')],
    ['1 납부 가상계좌: 12345 (국민) #7'],
  ],
  ['not paid by another account of its amount', [payment(1, '가상계좌: 999')], [row(7, '12345')], []],
  ['paid by a new account of its amount', [payment(1, NEW)], [row(7, '1')], ['1 납부 가상계좌: 1 (농협) #7']],
  [
    'paid once: a settled payment uses up its row',
    [payment(1, '가상계좌: 1', SETTLED), payment(2, NEW)],
    [row(7, '1')],
    ['1 가상계좌: 1 #7'],
  ],
  [
    'a settled payment uses up the deposit, not an open account of that day',
    [payment(2, '가상계좌: 1'), payment(1, '가상계좌: 1', SETTLED)],
    [row(7, '1', UNPAID), row(8, '1')],
    ['1 가상계좌: 1 #8', '2 미납 가상계좌: 1 #7'],
  ],
  ['two accounts of one amount decide nothing', [payment(1, NEW)], [row(7, '7'), row(8, '8')], []],
  [
    'of equal payments for two orders each has its own account: the first',
    [payment(1, NEW)],
    [row(8, '8', UNPAID), row(7, '7')],
    ['1 납부 가상계좌: 7 (농협) #7'],
    [payment(2, NEW)],
  ],
  [
    'of equal payments for two orders each has its own account: the second',
    [payment(2, NEW)],
    [row(8, '8', UNPAID), row(7, '7')],
    ['2 미납 가상계좌: 8 (농협) #8'],
    [payment(1, NEW)],
  ],
  [
    'not paid by the account of another order, while its own is not listed',
    [payment(2, '가상계좌: 1')],
    [row(7, '1')],
    [],
    [payment(1, '가상계좌: 1 (농협) #7')],
  ],
  [
    'not paid by the last deposit into the same number',
    [payment(1, '가상계좌: 1')],
    [row(7, '1', { PAYMASDT: '20260202' })],
    [],
  ],
  [
    'not paid by the next deposit into the same number, once its own account is deleted',
    [payment(1, '가상계좌: 1')],
    [row(9, '1', { PAYMASDT: '20260402' })],
    [],
  ],
  ['an identified payment takes no other account', [payment(1, '가상계좌: 1 #7')], [row(8, '1')], []],
  [
    'an identified payment takes over the new number of its account',
    [payment(1, '가상계좌: 1 (농협) #7 전화함', { paymentStatus: '미납' })],
    [row(7, '2')],
    ['1 납부 가상계좌: 2 (농협) #7 전화함'],
  ],
  ['opened, not paid yet', [payment(1, '가상계좌: 1 #7')], [row(7, '1', UNPAID)], ['1 미납']],
  ['no result from the bank yet', [payment(1, '가상계좌: 1 #7')], [row(7, '1', { RESULTCD: null })], []],
  [
    'refused: the payment waits for another number',
    [payment(1, '가상계좌: 1 #7', { paymentStatus: '미납' })],
    [row(7, '1', { RESULTCD: 'E100' })],
    ['1 대기'],
  ],
  ['cash is ignored', [payment(1, '가상계좌: 1', { paymentType: '현금' })], [row(7, '1')], []],
])('%s', (_, payments, rows, expected, others) =>
  expect(changes(payments, rows, others).sort()).toEqual(expected),
)

test('two rentals of one patient with the same rent: the deposit belongs to one of them', () => {
  const entry = (num: number, memo: string): RentalHistoryEntry => ({
    num,
    memo,
    type: '연장',
    date: '2026-03-02T05:00:00.000Z',
    payment_type: '가상계좌',
    payment_amount: '50000',
    payment_status: '대기',
  })
  const extended = '대여 종료일이 1개월(30일) 연장되어 2026-04-01로 변경되었습니다.'
  // Two days before the payment. This fits because the memo `extended` names no account, so the
  // range starts at -7 days instead of 0.
  const rows = [row(7, '7', { PAYMASDT: '20260228' })]
  const accountsOf = (own: RentalHistoryEntry, other: RentalHistoryEntry) =>
    matchAccounts(rentalAccountPayments([own]), { rows, others: rentalAccountPayments([other]) }).size
  const [one, two] = [entry(1, extended), entry(2, extended)]
  // The lower num goes first, so entry 1 takes the row in both calls. In the second it is one of
  // the others, which uses up the row without adding to the result.
  expect([accountsOf(one, two), accountsOf(two, one)]).toEqual([1, 0])
  const sent = entry(2, '가상계좌 발송: 7 (농협) #7')
  // A key is matched before the payments without one, so entry 2 gets row 7 despite its higher
  // num.
  expect([accountsOf(one, sent), accountsOf(sent, one)]).toEqual([0, 1])
})
