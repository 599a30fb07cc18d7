import { describe, expect, test } from 'vitest'
import { claimMonthOf, isRetrievalComplete, nextClaim, type OrderFacts } from './next-claim'
import { blankClaim, claimOfRow, sentClaim, type OxygenClaimForm } from './record'
import { narrowReceiptType, nextCount } from './sides'
import { alignStage } from './stages'

type Fields = Partial<OxygenClaimForm>
const BOTH = ['가정용', '휴대용']
const facts = (more: Partial<OrderFacts> = {}): OrderFacts => ({
  collectedOn: '',
  held: BOTH,
  returnedOn: { home: '', mobile: '' },
  patientType: '',
  ...more,
})
const home = (homeStartDate: string, homeEndDate: string, homeCount = '3차'): Fields => ({
  receiptType: '가정용',
  homeStartDate,
  homeEndDate,
  homeCount,
})
const mobile = (mobileStartDate: string, mobileEndDate: string, mobileCount = '3차'): Fields => ({
  receiptType: '휴대용',
  mobileStartDate,
  mobileEndDate,
  mobileCount,
})
const both = (...sides: Fields[]): Fields => Object.assign({}, ...sides, { receiptType: '동시접수' })
const returnedOn = (home: string, mobile = home) => ({ returnedOn: { home, mobile } })
const march = both(home('2024-02-01', '2024-02-29'), mobile('2024-02-01', '2024-02-29'))

describe('the next claim', () => {
  test.each<[string, Fields, Partial<OrderFacts>, Fields | null]>([
    [
      'goes from month end to month end',
      home('2024-02-01', '2024-02-29'),
      {},
      home('2024-03-01', '2024-03-31', '4차'),
    ],
    ['keeps its day', home('2024-01-15', '2024-02-14'), {}, home('2024-02-15', '2024-03-14', '4차')],
    [
      'loses no day of a long month',
      home('2024-01-01', '2024-01-31'),
      {},
      home('2024-02-01', '2024-02-29', '4차'),
    ],
    ['ends in a short month', home('2023-12-31', '2024-01-30'), {}, home('2024-01-31', '2024-02-29', '4차')],
    ['restarts the home count', home('2024-01-01', '2024-01-31', '12차'), {}, { homeCount: '1차' }],
    [
      'restarts the portable count',
      mobile('2024-12-10', '2024-12-31', '24차'),
      {},
      mobile('2025-01-01', '2025-01-31', '1차'),
    ],
    [
      'narrows to what the order holds',
      march,
      { held: ['가정용'] },
      { ...home('2024-03-01', '2024-03-31', '4차'), mobileStartDate: '', mobileCount: '' },
    ],
    [
      'ends with the collection',
      home('2024-02-15', '2024-03-14'),
      returnedOn('2024-03-20'),
      home('2024-03-15', '2024-03-20', '4차'),
    ],
    ['is none after the collection', home('2024-02-20', '2024-03-20'), returnedOn('2024-03-20'), null],
    [
      'ends one side with its device',
      march,
      { held: ['가정용'], ...returnedOn('', '2024-02-20') },
      { ...home('2024-03-01', '2024-03-31', '4차'), mobileStartDate: '', mobileCount: '' },
    ],
    [
      'includes the last days of a device that was returned meanwhile',
      march,
      { held: ['가정용'], ...returnedOn('', '2024-03-20') },
      both(home('2024-03-01', '2024-03-31', '4차'), mobile('2024-03-01', '2024-03-20', '4차')),
    ],
    [
      'keeps what one side still claims',
      { ...march, homeEndDate: '2024-03-10' },
      returnedOn('2024-03-05'),
      { receiptType: '휴대용', mobileEndDate: '2024-03-05' },
    ],
    [
      'of a basic recipient begins with its documents',
      { ...home('2024-02-01', '2024-02-29'), status: '청구완료' },
      { patientType: '기초' },
      { patientType: '기초', status: '서류준비' },
    ],
    [
      'has no documents yet',
      { ...home('2024-02-01', '2024-02-29'), taxInvoice: '1', cashReceipt2: '2', renewalHome: true },
      {},
      { taxInvoice: '', cashReceipt2: '', renewalHome: false, status: '청구등록' },
    ],
  ])('%s', (_, source, order, expected) => {
    const next = nextClaim(blankClaim(source), facts(order))
    if (expected === null) expect(next).toBeNull()
    else expect(next).toMatchObject(expected)
  })

  const [marchHome, february] = [home('2024-03-01', '2024-03-31'), mobile('2024-02-01', '2024-02-29')]
  test.each([
    ['they reach it', [marchHome], '2024-03-20', true],
    ['they end before it', [home('2024-02-01', '2024-02-29')], '2024-03-20', false],
    ['one side ends before it', [both(marchHome, february)], '2024-03-20', false],
    ['the other device has its own claim, which ends before it', [marchHome, february], '2024-03-20', false],
    ['there was none', [marchHome], '', false],
  ])('claims are complete if they reach the collection: %s', (_, claims, collectedOn, expected) => {
    const order = { collectedOn, ...returnedOn(collectedOn) }
    expect(isRetrievalComplete(claims.map(blankClaim), order)).toBe(expected)
  })
})

test.each([
  ['2024-01-31', 2, 2024],
  ['2024-12-31', 1, 2025],
  ['2024-02-28', 2, 2024],
  ['2023-02-28', 3, 2023],
  ['2024-01-30', 1, 2024],
])('a claim that ends on %s is filed under month %i of %i', (homeEndDate, claimMonth, claimYear) => {
  expect(claimMonthOf(blankClaim({ receiptType: '가정용', homeEndDate }))).toEqual({ claimMonth, claimYear })
})

test('a claim for both devices is filed by its portable end, one without dates has no month', () => {
  const claim = blankClaim({
    receiptType: '동시접수',
    mobileEndDate: '2024-03-30',
    homeEndDate: '2024-05-01',
  })
  expect(claimMonthOf(claim).claimMonth).toBe(3)
  expect(claimMonthOf(blankClaim())).toEqual({ claimMonth: null, claimYear: null })
})

test('edge cases of counts, devices and stages', () => {
  expect([nextCount('', 'home'), nextCount('23차', 'mobile'), nextCount('삼차', 'home')]).toEqual([
    '1차',
    '24차',
    '1차',
  ])
  expect([['가정용'], BOTH, []].map((held) => narrowReceiptType('동시접수', held))).toEqual([
    '가정용',
    '동시접수',
    '동시접수',
  ])
  expect(narrowReceiptType('가정용', ['휴대용'])).toBe('가정용')
  expect([
    alignStage('청구정보저장', '기초'),
    alignStage('서류준비', '일반'),
    alignStage('청구완료', '기초'),
  ]).toEqual(['서류준비', '청구정보저장', '청구완료'])
})

test('a stored record becomes a form and a request again', () => {
  const row = {
    num: 3,
    number: '5001011234567',
    home_start_date: '2024-01-31T15:00:00.000Z',
    home_count: '3차',
    gas_item1: 1,
    temporary: 0,
    disease_name: null as never,
  }
  const claim = claimOfRow(row)
  expect(claim).toMatchObject({
    residentNumber: '5001011234567',
    homeStartDate: '2024-02-01',
    gasItem1: true,
    temporary: false,
    diseaseName: '',
    patientType: '일반',
  })
  expect(sentClaim({ ...claim, phone: '010-1111-2222' })).toMatchObject({
    phone: '01011112222',
    homeStartDate: '2024-02-01',
    homeEndDate: null,
    gasItem1: 1,
    gasItem2: 0,
  })
  expect(sentClaim({ ...claim, phone: '010-1111-2222 / 02-333-4444' }).phone).toBe('01011112222')
})
