/*
 * Checks the board's rules with small literal orders and claims: which claim of an order is
 * current, how orders fall into stages and counts, who counts as the same patient, and what a
 * claim lacks before a run. Many cases build rows through diabetesRow, so they cover the step from
 * raw claims to a row together with the rule that reads it.
 */
import { expect, test } from 'vitest'
import { daysAround, progressOf, searchRows } from '../../board/board-row'
import { productSummary } from '../../board/product-summary'
import type { DiabetesClaim, RentalListRow } from '@bridge/server'
import { groupRows, hintsOf, listRows, periodsOf, filterRows } from './board-rules'
import { checkDiabetesClaim } from './check'
import { kindOfProduct } from './products'
import { currentClaim, diabetesRow, isSamePatient } from './rows'

const claim = (num: number, status: string, more: Partial<DiabetesClaim> = {}): DiabetesClaim => ({
  num,
  status,
  ...more,
})
/**
 * `null` means that the claims have not been read, unlike `[]`: an order read without claims lands
 * in the tab 미입력, an unread one in no tab. With the empty set no claim counts as sent.
 */
const row = (num: number, claims: DiabetesClaim[] | null, order: Partial<RentalListRow> = {}, type = '') =>
  diabetesRow({ num, ...order }, claims ? { claims, patientType: type } : undefined, new Set())

const filled = { diabetes_type: '제1형당뇨' }
test.each([
  ['filled in before empty', [claim(3, ''), claim(2, '청구등록', filled)], 2],
  ['open before completed', [claim(3, ''), claim(2, '청구완료', filled)], 3],
  ['unsent before sent', [claim(9, '청구등록', filled), claim(1, '청구등록', filled)], 1],
  ['the newest if all are completed', [claim(5, '청구완료', filled), claim(4, '청구완료', filled)], 5],
  ['none', [], undefined],
])('the current claim of an order: %s', (_, claims, num) => {
  // Claim 9 alone counts as sent, so of the filled-in open claims 9 and 1 the older one wins.
  expect(currentClaim(claims, ({ num }) => num === 9)?.num).toBe(num)
})

test('an order with two open claims shows how many were sent', () => {
  const claims = [claim(1, '청구등록'), claim(2, '청구등록'), claim(3, '청구완료')]
  const sent = (...ids: number[]) => diabetesRow({ num: 1 }, { claims, patientType: '' }, new Set(ids)).sent
  // Claim 3 is completed, so sending it counts for nothing. Of the open claims 1 and 2, one sent
  // leaves one; with both sent the numbers are dropped.
  expect([sent(3), sent(1, 3), sent(1, 2)]).toEqual(['', '1건 보냄 · 1건 남음', '공단에 보냄'])
})

test('orders are grouped and counted by stage', () => {
  const rows = [
    row(1, [claim(1, '청구완료')]),
    row(2, [claim(2, '')], { name: '김하늘' }, '기초'),
    row(3, [], { product_name: '센서, 채혈침,,' }, '차상위'),
    row(4, null),
    row(5, [claim(5, '보류')]),
    row(6, [claim(6, '서류전송')], {}, '의료급여'),
  ]
  const ids = (found: readonly { id: number }[]) => found.map(({ id }) => id)
  const groups = groupRows(rows)
  // Order 3 has no claims, 2 is saved, 6 pending, 1 done, and the unread 4 comes last. Order 5 is
  // absent because no tab has the stage 보류.
  expect(ids(listRows(groups, ''))).toEqual([3, 2, 6, 1, 4])
  expect(ids(listRows(groups, 'saved'))).toEqual([2])
  expect(progressOf(rows)).toEqual({ total: 5, done: 1, pending: 4, rate: 20 })
  expect([ids(filterRows(rows, 'basic')), ids(filterRows(rows, 'normal'))]).toEqual([
    [2, 6],
    [1, 3, 4, 5],
  ])
  expect([ids(searchRows(rows, ' 하늘 ')), ids(searchRows(rows, '채혈'))]).toEqual([[2], [3]])
  expect([rows[2], rows[3]].map(({ products }) => productSummary(products))).toEqual(['센서 외 1개', '-'])
})

test('prescriptions that end within a week include today and the seventh day', () => {
  const ends = ['2026-02-27', '2026-02-28', '2026-03-07', '2026-03-08', null]
  const rows = ends.map((rental_end, num) => row(num, [], { rental_end, rental_start: '2026-02-01' }))
  // The week runs from 2026-02-28 to 2026-03-07, both included. The two March dates make up
  // `ended`; the order without an end is in neither count.
  expect(periodsOf(rows, '2026-02-28', '2026-03')).toEqual({ endingSoon: 2, started: 0, ended: 2 })
})

test('hints name at most two tasks', () => {
  const none = { failed: 0, pending: 0, saved: 0, wait: 0 }
  // Failed comes first, pending is 0 and drops out, saved takes the second place, and the 5
  // waiting orders no longer fit.
  expect(hintsOf(3, { failed: 1, pending: 0, saved: 2, wait: 5 }).map(({ count }) => count)).toEqual([1, 2])
  expect(hintsOf(3, none)).toMatchObject([{ count: 3, after: '이 모두 청구완료입니다. ' }])
  expect(hintsOf(0, none)).toEqual([])
})

test('a patient is identified by the number, not by the name alone', () => {
  const of = (number: string, name = '김하늘', num = 1) => row(num, [], { number, name })
  expect(isSamePatient(of('600101-1234567'), of('6001011234567', '김 하늘', 2))).toBe(true)
  // Without a number an order matches only itself: both rows have num 1. The same name on order 2
  // is not enough.
  expect(isSamePatient(of(''), of(''))).toBe(true)
  expect(isSamePatient(of(''), of('', '김하늘', 2))).toBe(false)
  expect(isSamePatient(of(''), of('6001011234567', '김하늘', 2))).toBe(false)
})

test.each([
  ['missing tax documents', {}, ['세금계산서', '현금영수증']],
  ['a number with a hyphen passes', { number: '600101-1234567', tax_invoice: '1', cash_receipt: '2' }, []],
  [
    'blank values are missing',
    { name: ' ', number: '60010', tax_invoice: '1', cash_receipt: '2' },
    ['환자명', '주민등록번호'],
  ],
])('checked before the run: %s', (_, fields, found) => {
  const whole = {
    num: 1,
    name: '김하늘',
    number: '6001011234567',
    diabetes_date: '2026-01-02',
    diabetes_type: '제1형당뇨',
    insulin_type: '투여' as const,
    disease_code: 'E10',
    doctor_number: '1',
    specialist_number: '2',
    payment_days: 90,
  }
  expect(checkDiabetesClaim({ ...whole, ...fields }, {}).map(({ field }) => field)).toEqual(found)
})

test.each([
  ['인슐린 주사바늘 센서', 'cgm'],
  ['펜 니들 32G', 'needle'],
  ['혈당 측정기', 'etc'],
])('%s is a product of the kind %s', (name3, kind) => expect(kindOfProduct({ name3 })).toBe(kind))

test('a calendar includes days of the adjacent months', () => {
  const days = ['2026-12-25', '2026-12-27', '2027-01-31', '2027-02-06', '2027-02-12', '']
  // The calendar of January 2027 has whole weeks, from Sunday 2026-12-27 to Saturday 2027-02-06.
  // An empty date lies outside.
  expect(days.map(daysAround('2027-01'))).toEqual([false, true, true, true, false, false])
})
