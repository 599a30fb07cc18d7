/*
 * Checks without a browser or server how an order is filled in, compared, copied and sent. Drafts
 * start from `blankDraft` with a fixed day, so the expected dates can be written out; the test
 * that copies an order also fakes the clock. Sent records are compared with `toMatchObject`, which
 * ignores fields that a case does not name.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { $globalState } from '@/core'
import { addressesOf } from '../shared/addresses'
import { mixesTrades, tradeFaultOf, type OrderLine } from '@/core/order/line'
import { itemOfStock, lineOfItem, lineOfStored } from '@/core/order/line-sources'
import type { RentalType } from '@/core/order/order-record'
import { copyOrderFields } from './copied-order'
import { isSameCustomer } from './customer'
import { toDiabetesClaims, toOrderRecord } from './order-body'
import { blankDraft, moveProposedDays, type OrderDraft } from './order-draft'

// `toOrderRecord` reads the user and the company from this global state. `void` makes the hook
// return nothing, since Vitest takes a returned function for cleanup.
beforeAll(() => void Object.assign($globalState, { id: 'staff', company_key: 11 }))

/**
 * Both prices are equal, so results depend on `target` and not on which price is read.
 */
const line = (target: string, price = 1) => lineOfItem(itemOfStock({ target, price, price2: price }))

// A period ends one day before the same day of the next month or year. A day that the month lacks
// runs over: 2023-02-31 becomes 03-03, so the rental ends on 03-02. In the leap year 2024 it
// becomes 03-02, which gives 03-01.
test.each([
  ['2023-01-31', '2023-03-02', '2024-01-30'],
  ['2024-01-31', '2024-03-01', '2025-01-30'],
  ['2024-02-29', '2024-03-28', '2025-02-28'],
])('a form opened on %s proposes a rental until %s and prescriptions until %s', (today, rental, year) => {
  const { client_data_obj: client } = blankDraft(today, '한지우')
  expect([client.rental_end, client.oxygen_end, client.diabetes_end]).toEqual([rental, year, year])
})

describe('the order that is sent', () => {
  // The sale and rental cases get these results as well and must drop them: they expect
  // `diabetesClaimInfo` to be null.
  const results = {
    useCGM: true,
    diabetesSummary: { capTotal: 1 },
    cgmCalculationResult: null,
    diabetesTotals: null,
  }
  function draftWith(lines: OrderLine[]): OrderDraft {
    const draft = blankDraft('2024-03-01', '한지우')
    // Pushed into the existing array, because `store_products` must not be replaced by another
    // one.
    draft.store_products.push(...lines)
    // Each of these is sent in another form: the phone without hyphens, the tag as "AB", the
    // delivery label as code 2.
    Object.assign(draft.client_data_obj, { phone1: '010-1234-5678', name_tag: 'a b', deliveryMethod: '택배' })
    Object.assign(draft.diabetesCalc, { totalPeriodDays: '90', bloodTestCount: '' })
    return draft
  }
  const rental = line('대여')
  // The blank draft has a day in each of these periods, so the nulls prove that the record leaves
  // them out.
  const noPeriods = {
    rental_start: null,
    rental_end: null,
    oxygen_start: null,
    oxygen_end: null,
    oxygen_first_start: null,
    diabetes_start: null,
    diabetes_end: null,
    diabetesClaimInfo: null,
  }

  // All cases start on 2024-03-01: one month ends on 03-31, one year on 2025-02-28.
  test.each<[string, RentalType, OrderLine[], object]>([
    ['a sale has no periods', '', [line('구입')], noPeriods],
    [
      'a rental has a rental period',
      '',
      [rental],
      { ...noPeriods, rental_start: '2024-03-01', rental_end: '2024-03-31' },
    ],
    [
      'oxygen adds the prescription',
      'o',
      [rental],
      { oxygen_start: '2024-03-01', oxygen_end: '2025-02-28', oxygen_first_start: '2024-03-01' },
    ],
    [
      'diabetes adds prescription and support',
      'd',
      [line('구입')],
      {
        diabetes_start: '2024-03-01',
        oxygen_start: null,
        diabetesClaimInfo: {
          paymentDays: 90,
          bloodSugarCount: 0,
          useCGM: true,
          prescriptionDate: null,
          purchaseDate: '2024-03-01',
          diabetesSummary: { capTotal: 1 },
        },
      },
    ],
  ])('%s', (_, kind, lines, expected) => {
    // `expected` comes last, so a case can override the shared fields.
    expect(toOrderRecord(draftWith(lines), kind, results)).toMatchObject({
      rental_type: kind,
      orderdate: '2024-03-01',
      name_tag: 'AB',
      phone1: '01012345678',
      delivery_method: 2,
      delivery_status: 2,
      delivery_time: 0,
      payment: '현금',
      member_id: 'staff',
      companykey: 11,
      ...expected,
    })
  })

  test('on a new day, a draft keeps only the dates that the user changed', () => {
    const draft = blankDraft('2024-03-31', '')
    // Differs from the old proposal, 03-31, and therefore counts as the user's choice.
    draft.client_data_obj.oxygen_start = '2024-03-15'
    moveProposedDays(draft, '2024-04-01')
    // The fields are compared one by one: `oxygen_end` still had its proposed value and moves on,
    // although its start stays.
    const { oxygen_start, ...days } = blankDraft('2024-04-01', '').client_data_obj
    expect(draft.client_data_obj).toEqual({ ...days, oxygen_start: '2024-03-15' })
    // Makes sure that the kept day is not the new proposal by chance.
    expect(oxygen_start).toBe('2024-04-01')
  })

  // `toMatchObject` also compares the length of arrays, so a claim too many fails. The last case
  // shows that sensors without `useCGM` get none.
  test.each([
    ['needles', ['주사침'], true, [{ paymentDays: 90, continuousGlucose: 0 }]],
    ['sensors', ['센서'], true, [{ residentNumber: null, continuousGlucose: 1 }]],
    ['both', ['주사침', '센서'], true, [{ continuousGlucose: 0 }, { continuousGlucose: 1, forceNew: true }]],
    ['needles, and sensors that are not claimed', ['주사침', '센서'], false, [{ continuousGlucose: 0 }]],
  ])('claims of a new diabetes order for %s', (_, names, useCGM, claims) => {
    const lines = names.map((name3) => lineOfStored({ name0: '당뇨용품', name3, quantity: 1 }))
    expect(toDiabetesClaims(draftWith(lines), { useCGM })).toMatchObject(claims)
  })
})

test('an order cannot mix sale and rental, and rental-only items cannot be sold', () => {
  // Setting `trade` on a finished line stands for a choice that the item may not allow. An empty
  // text means no fault.
  expect(tradeFaultOf({ ...line('대여'), trade: '구입' })).toContain('대여 전용')
  expect(tradeFaultOf({ ...line('구입 또는 대여'), trade: '대여' })).toBe('')
  expect([mixesTrades(line('대여'), [line('구입')]), mixesTrades(line('구입'), [line('구입')])]).toEqual([
    true,
    false,
  ])
})

// Hyphens in the number make no difference, nor does a letter after the name. A missing number
// matches no given one, even if the names are equal.
test.each([
  [{ name: '김하늘', number: '520314-2000001' }, { name: '김하늘', number: '5203142000001' }, true],
  [{ name: '김하늘', number: '520314-2000001' }, { name: '김하늘', number: '' }, false],
  [{ name: '김하늘A', number: '1' }, { name: '김하늘', number: '1' }, true],
  [{ name: '김하늘', number: '1' }, { name: '이바다', number: '1' }, false],
])('%j and %j are one customer: %s', (one, other, same) => expect(isSameCustomer(one, other)).toBe(same))

test('every spelling of the address fields is read; an empty value counts', () => {
  // `addressnum2` is present but empty, so the "1" under the other spelling must not take its
  // place.
  const found = addressesOf({ address_num: '16429', address: '보기로 1', addressnum2: '', address_num2: '1' })
  expect(found).toMatchObject({ postcode1: '16429', address1: '보기로 1', postcode2: '', address2: '' })
  for (const name of ['address2detail', 'addressdetail2', 'address_detail2', 'address2Detail'])
    expect(addressesOf({ [name]: '2층' }).detailAddress2).toBe('2층')
})

test('a copied order keeps its periods, but not its order date or memo', () => {
  // At this moment it is still 05-19 in UTC, so a day taken from UTC would be one too early.
  vi.useFakeTimers({ now: new Date('2024-05-19T23:30:00Z') }) // 08:30 in Korea
  const draft = blankDraft('2024-05-20', '한지우')
  const order = {
    name: '김하늘',
    resident: '520314',
    orderdate: '2024-01-02',
    comment: '메모',
    payment: null,
    oxygen_start: '2024-03-01',
    oxygen_end: '2024-12-31',
    delivery_method: 3,
    delivery_time: 1,
    delivery_date: '2024-01-05',
    address2detail: '2층',
  }
  copyOrderFields(draft, order)
  expect(draft).toMatchObject({ orderComment: '', storePaymentMethod: '현금' })
  expect(draft.postcode_obj.detailAddress2).toBe('2층')
  // The source has no rental days, so `rental_end` stays as proposed: one month from 05-20 ends on
  // 06-19. The old delivery day is dropped, while method and time of day are kept.
  expect(draft.client_data_obj).toMatchObject({
    orderdate: '2024-05-20',
    name: '김하늘',
    regident: '520314',
    manager: '한지우',
    oxygen_start: '2024-03-01',
    oxygen_end: '2024-12-31',
    rental_end: '2024-06-19',
    deliveryMethod: '물류 (기관배송)',
    delivery_time: '1',
    delivery_date: '',
  })
  vi.useRealTimers()
})
