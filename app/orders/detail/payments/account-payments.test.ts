/*
 * Checks which bank rows settle which payments of an order, and which cases are left undecided.
 * The table compares pairs of payment id and new status; a separate test follows the account
 * number that is written into the memo.
 */
import { expect, test } from 'vitest'
import type { OrderPayment, VirtualAccountRecord } from '@bridge/server'
import { changesByAccounts } from './account-payments'

/**
 * By default a waiting payment that matches row() in amount and day, so a case names just what
 * matters to it.
 */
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
 * By default an opened account with money in it: RESULTCD 'D000' with a REGDT gives '납부', and
 * without REGDT '미납'.
 */
const row = (VANO: string, more: VirtualAccountRecord = {}): VirtualAccountRecord => ({
  VANO,
  PAYITEMAMT: '50000',
  PAYMASDT: '20260302',
  RESULTCD: 'D000',
  REGDT: '20260305',
  ...more,
})

// Two rows of one day with different results decide nothing for a single payment, as one may be
// for another order. With two such payments in the order the numbers match: the settled one keeps
// the paid row, and the other gets '미납' from the open one. An empty list means no change, while a
// null status means that the account was never opened.
test.each<[string, OrderPayment[], VirtualAccountRecord[], [number, string | null][]]>([
  ['paid by its account', [payment(1, '가상계좌: 123-45 (국민)')], [row('12345')], [[1, '납부']]],
  ['not paid by another account of its amount', [payment(1, '가상계좌: 999')], [row('12345')], []],
  [
    'paid once: a settled payment uses up its row',
    [payment(1, '가상계좌: 1', { paymentStatus: '납부' }), payment(2, '가상계좌: 신규생성')],
    [row('1')],
    [],
  ],
  ['a new account by its amount', [payment(1, '신규생성')], [row('7')], [[1, '납부']]],
  ['two accounts of one amount decide nothing', [payment(1, '신규생성')], [row('7'), row('8')], []],
  [
    'an account from before the payment is none of it',
    [payment(1, '신규생성')],
    [row('7', { PAYMASDT: '20260228' })],
    [],
  ],
  [
    'not paid by what the customer owed for another order, of another day',
    [payment(1, '가상계좌: 1', { paymentStatus: '미납' })],
    [row('1', { PAYMASDT: '20260201' }), row('1', { REGDT: null })],
    [],
  ],
  [
    'not paid by what may be for another order of that day',
    [payment(1, '가상계좌: 1', { paymentStatus: '미납' })],
    [row('1'), row('1', { REGDT: null })],
    [],
  ],
  [
    'paid with the other order of that day',
    [payment(1, '가상계좌: 1', { paymentStatus: '미납' })],
    [row('1'), row('1')],
    [[1, '납부']],
  ],
  [
    'one of two in this order',
    [payment(2, '가상계좌: 1'), payment(1, '가상계좌: 1', { paymentStatus: '납부' })],
    [row('1'), row('1', { REGDT: null })],
    [[2, '미납']],
  ],
  ['opened, not paid yet', [payment(1, '가상계좌: 1')], [row('1', { REGDT: null })], [[1, '미납']]],
  ['not answered yet', [payment(1, '가상계좌: 1')], [row('1', { RESULTCD: null })], []],
  ['never opened', [payment(1, '가상계좌: 1')], [row('1', { RESULTCD: 'E100' })], [[1, null]]],
  ['cash is no matter of the bank', [payment(1, '가상계좌: 1', { paymentType: '현금' })], [row('1')], []],
])('%s', (_, payments, rows, expected) => {
  expect(changesByAccounts(payments, rows).map(({ id, status }) => [id, status])).toEqual(expected)
})

test('a new account is known by its number from then on: equal instalments are told apart', () => {
  const first = payment(1, '가상계좌: 신규생성 (농협)', { paymentStatus: '미납' })
  const [open, paid] = [row('7', { REGDT: null }), row('8')]
  // The payment was '미납' already, so the change carries the memo and no status.
  const [{ memo, ...change }] = changesByAccounts([first], [open])
  expect([memo, change]).toEqual(['가상계좌: 7 (농협)', { id: 1 }])
  const second = payment(2, '가상계좌: 신규생성 (농협)')
  // The payment that names account 7 takes its row first, although it comes second in the list.
  // That leaves one row of 50000 for the new payment; with both rows free it would stay undecided.
  expect(changesByAccounts([second, { ...first, memo }], [paid, open])).toEqual([
    { id: 2, status: '납부', memo: '가상계좌: 8 (농협)' },
  ])
})
