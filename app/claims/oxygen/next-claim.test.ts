/*
 * Checks how the claim after a given one is derived, together with the helpers for months, counts,
 * stages and stored records. Most cases are table rows that go through `after`, which fills
 * partial fields into complete claims and calls nextClaim. The small builders for home and
 * portable periods serve as both input and expected output, so their default count of 3차 normally
 * becomes 4차 in the expectation. Dates in 2024 are used on purpose for the leap day in the period
 * calculations.
 */
import { describe, expect, test } from 'vitest'
import { claimMonthOf, nextClaim, NO_DEVICES, type Devices, type OrderFacts } from './next-claim'
import { blankClaim, claimOfRow, sentClaim, type OxygenClaimForm } from './record'
import { nextCount } from './sides'
import { alignStage } from './stages'

/**
 * Cases state only the fields they need; blankClaim supplies the others.
 */
type Fields = Partial<OxygenClaimForm>
interface Facts extends Partial<OrderFacts> {
  /** Numbers of the devices. */
  devices?: Record<'home' | 'mobile', string[]>
  /** Other claims of the order. */
  others?: Fields[]
}
/**
 * Without `devices` the patient's devices count as unknown, so a claim for both is not narrowed.
 * Other facts override the defaults, which stand for an order with nothing returned and no known
 * patient type.
 */
const after = (source: Fields, { devices, others = [], ...facts }: Facts = {}) => {
  const named = (numbers: string[] = []) => numbers.map((number) => ({ number, name: '' }))
  const has: Devices = devices ? { home: named(devices.home), mobile: named(devices.mobile) } : NO_DEVICES
  const order = { returnedOn: { home: '', mobile: '' }, patientType: '', ...facts }
  return nextClaim(blankClaim(source), others.map(blankClaim), order, has)
}
/**
 * The default count lets most cases expect 4차 without stating the source count.
 */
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
/**
 * The receipt type comes last because each side brings its own, which would otherwise win. Merging
 * into a new object leaves the given sides unchanged.
 */
const both = (...sides: Fields[]): Fields => Object.assign({}, ...sides, { receiptType: '동시접수' })
/**
 * One argument returns both kinds on the same day; an empty first argument returns only the
 * portable one.
 */
const returnedOn = (home: string, mobile = home) => ({ returnedOn: { home, mobile } })
/**
 * Covers both devices in February, so the claim that follows it is the one for March.
 */
const march = both(home('2024-02-01', '2024-02-29'), mobile('2024-02-01', '2024-02-29'))

describe('the next claim', () => {
  // Expected fields are a subset, and null means that nothing is left to claim. For the case in
  // which one side still claims, the home period would begin on 2024-03-11, after the return on
  // 03-05, and is dropped; the portable one begins on 03-01 and is cut to 03-05. The counts
  // restart after 12 for home and after 24 for portable devices.
  test.each<[string, Fields, Facts, Fields | null]>([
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
      'narrows to the devices that are left',
      march,
      { devices: { home: ['H-1'], mobile: [] } },
      { ...home('2024-03-01', '2024-03-31', '4차'), mobileStartDate: '', mobileCount: '' },
    ],
    [
      'has the new device after an exchange',
      { ...home('2024-02-01', '2024-02-29'), homeOxygenNumber: 'H-1' },
      { devices: { home: ['H-2'], mobile: ['P-1'] } },
      { receiptType: '가정용', homeOxygenNumber: 'H-2', mobileOxygenNumber: '' },
    ],
    [
      'keeps its device if the patient has several',
      { ...home('2024-02-01', '2024-02-29'), homeOxygenNumber: 'H-1' },
      { devices: { home: ['H-2', 'H-1'], mobile: [] } },
      { homeOxygenNumber: 'H-1' },
    ],
    [
      'keeps its device if the order has no number',
      { ...home('2024-02-01', '2024-02-29'), homeOxygenNumber: 'H-1' },
      { devices: { home: [''], mobile: [] } },
      { homeOxygenNumber: 'H-1' },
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
      returnedOn('', '2024-02-20'),
      { ...home('2024-03-01', '2024-03-31', '4차'), mobileStartDate: '', mobileCount: '' },
    ],
    [
      'includes the last days of a device that was returned meanwhile',
      march,
      { devices: { home: ['H-1'], mobile: [] }, ...returnedOn('', '2024-03-20') },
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
    [
      'leaves out a device with its own claim',
      march,
      { others: [home('2024-03-05', '2024-04-04', '4차')] },
      { ...mobile('2024-03-01', '2024-03-31', '4차'), homeStartDate: '', homeCount: '' },
    ],
  ])('%s', (_, source, order, expected) => {
    const { claim } = after(source, order)
    if (expected === null) expect(claim).toBeNull()
    else expect(claim).toMatchObject(expected)
  })

  // The next claim here is 4차 for 2024-03-01 to 03-31. A claim that begins on 03-31 shares a day,
  // so its count of 9차 does not matter. After a gap, the same count matches if the other claim
  // ends no earlier: 2024-05-31 does, 2023-03-31 does not. Without days, the empty ends are equal
  // and the count alone decides.
  test.each<[string, Fields, Fields, boolean]>([
    ['a shared day', home('2024-02-01', '2024-02-29'), home('2024-03-31', '2024-04-29', '9차'), true],
    [
      'the count, after a gap',
      home('2024-02-01', '2024-02-29'),
      home('2024-05-01', '2024-05-31', '4차'),
      true,
    ],
    [
      'the count of a year ago',
      home('2024-02-01', '2024-02-29'),
      home('2023-03-01', '2023-03-31', '4차'),
      false,
    ],
    ['another device', home('2024-02-01', '2024-02-29'), mobile('2024-03-01', '2024-03-31', '4차'), false],
    [
      'claims without days',
      { receiptType: '가정용', homeCount: '3차' },
      { receiptType: '가정용', homeCount: '4차' },
      true,
    ],
  ])('exists already: %s', (_, source, other, exists) => {
    // Both values change together only because each source has one device. With two, a claim can
    // remain for the other device although an existing one was found.
    const { claim, existing } = after(source, { others: [other] })
    expect([claim === null, existing !== undefined]).toEqual([exists, exists])
  })
})

// An end on the last day of a month moves the claim to the next month, and 12-31 moves it to the
// next year. 02-28 is the last day in 2023 but not in 2024.
test.each([
  ['2024-01-31', 2, 2024],
  ['2024-12-31', 1, 2025],
  ['2024-02-28', 2, 2024],
  ['2023-02-28', 3, 2023],
  ['2024-01-30', 1, 2024],
])('a claim that ends on %s belongs to month %i of %i', (homeEndDate, claimMonth, claimYear) => {
  expect(claimMonthOf(blankClaim({ receiptType: '가정용', homeEndDate }))).toEqual({ claimMonth, claimYear })
})

test('a claim for both devices belongs to the month of its portable end, one without dates has no month', () => {
  const claim = blankClaim({
    receiptType: '동시접수',
    mobileEndDate: '2024-03-30',
    homeEndDate: '2024-05-01',
  })
  // 03-30 is not the end of March, so the month stays 3, and the later home end is ignored.
  expect(claimMonthOf(claim).claimMonth).toBe(3)
  expect(claimMonthOf(blankClaim())).toEqual({ claimMonth: null, claimYear: null })
})

test('edge cases of counts, devices and stages', () => {
  // A count without digits, whether empty or spelled out, is followed by 1차. The portable count
  // still reaches 24차 before it restarts.
  expect([nextCount('', 'home'), nextCount('23차', 'mobile'), nextCount('삼차', 'home')]).toEqual([
    '1차',
    '24차',
    '1차',
  ])
  // The first two stages are exchanged to suit the patient type, while a completed claim keeps its
  // stage.
  expect([
    alignStage('청구정보저장', '기초'),
    alignStage('서류준비', '일반'),
    alignStage('청구완료', '기초'),
  ]).toEqual(['서류준비', '청구정보저장', '청구완료'])
})

test('a stored record becomes a form and a request again', () => {
  // 15:00 UTC is midnight of the next day in Korea, so the start date must be read as 2024-02-01.
  // The null tests a column that the type declares as never null.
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
  // The way back turns flags into 1 and 0, an empty date into null, and removes the hyphens from
  // the phone number.
  expect(sentClaim({ ...claim, phone: '010-1111-2222' })).toMatchObject({
    phone: '01011112222',
    homeStartDate: '2024-02-01',
    homeEndDate: null,
    gasItem1: 1,
    gasItem2: 0,
  })
  // Of several phone numbers, only the first is sent.
  expect(sentClaim({ ...claim, phone: '010-1111-2222 / 02-333-4444' }).phone).toBe('01011112222')
})
