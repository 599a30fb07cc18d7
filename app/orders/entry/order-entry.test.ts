import { beforeAll, describe, expect, test, vi } from 'vitest'
import { $globalState } from '@/core'
import type { OrderLineDraft, RentalType } from '../shared/order-record'
import { copyLines, copyOrderFields } from './copied-order'
import { addressesOf, isSameCustomer } from './customer'
import { calculateTotalQuantity, calculateUnitPrice, getTotalPriceDifference } from './line-view'
import { toDiabetesClaim, toOrderRecord } from './order-body'
import { blankDraft, type OrderDraft } from './order-draft'
import { mixesTrades, toFormLine, tradeFaultOf } from './picked-line'
import { addUnit, lineOfCode, lineOfMatch } from './scanned-product'

beforeAll(() => void Object.assign($globalState, { id: 'staff', company_key: 11 }))

const line = (fields: Partial<OrderLineDraft> = {}): OrderLineDraft => ({
  num: 1_000_001,
  quantity: 1,
  barcodes: [''],
  colors: [],
  sizes: [],
  notes: [''],
  ...fields,
})

test.each([
  ['2023-01-31', '2023-03-02', '2024-01-30'],
  ['2024-01-31', '2024-03-01', '2025-01-30'],
  ['2024-02-29', '2024-03-28', '2025-02-28'],
])('a form opened on %s proposes a rental until %s and prescriptions until %s', (today, rental, year) => {
  const { client_data_obj: client } = blankDraft(today, '한지우')
  expect([client.rental_end, client.oxygen_end, client.diabetes_end]).toEqual([rental, year, year])
})

describe('the order that is sent', () => {
  const results = { diabetesSummary: { capTotal: 1 }, cgmCalculationResult: null, diabetesTotals: null }
  function draftWith(lines: OrderLineDraft[]): OrderDraft {
    const draft = blankDraft('2024-03-01', '한지우')
    draft.store_products.push(...lines)
    Object.assign(draft.client_data_obj, { phone1: '010-1234-5678', name_tag: 'a b', deliveryMethod: '택배' })
    Object.assign(draft.diabetesCalc, { totalPeriodDays: '90', bloodTestCount: '', useCGM: true })
    return draft
  }
  const rental = line({ target: '대여', unitprice: 120_000 })
  const noPeriods = {
    ...{ rental_start: null, rental_end: null, oxygen_start: null, oxygen_end: null },
    ...{ oxygen_first_start: null, diabetes_start: null, diabetes_end: null, diabetesClaimInfo: null },
  }

  test.each<[string, RentalType, OrderLineDraft[], object]>([
    ['a sale has no periods', '', [line({ target: '구입', unitprice: 1 })], noPeriods],
    [
      'a rental has its own',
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
      [line({ target: '구입' })],
      {
        diabetes_start: '2024-03-01',
        oxygen_start: null,
        diabetesClaimInfo: {
          ...{ paymentDays: 90, bloodSugarCount: 0, useCGM: true, prescriptionDate: null },
          ...{ purchaseDate: '2024-03-01', diabetesSummary: { capTotal: 1 } },
        },
      },
    ],
  ])('%s', (_, kind, lines, expected) => {
    expect(toOrderRecord(draftWith(lines), kind, results)).toMatchObject({
      ...{ rental_type: kind, orderdate: '2024-03-01', name_tag: 'AB', phone1: '01012345678' },
      ...{ delivery_method: 2, delivery_status: 2, delivery_time: 0, payment: '현금' },
      ...{ member_id: 'staff', companykey: 11 },
      ...expected,
    })
  })

  test('the claim of a new diabetes order says whether it is for sensors', () => {
    const claim = toDiabetesClaim(draftWith([]))
    expect(claim).toMatchObject({ residentNumber: null, paymentDays: 90, continuousGlucose: 1 })
  })
})

describe('a picked line', () => {
  test.each<[string, Partial<OrderLineDraft>, string]>([
    ['rental only, wanted as a sale', { target: '대여', selected_target: '구입' }, '대여 전용'],
    ['sale only, wanted as a rental', { target: '구입', selected_target: '대여' }, '구입 전용'],
    ['either way', { target: '구입 또는 대여', selected_target: '대여' }, ''],
  ])('%s', (_, picked, fault) => expect(tradeFaultOf(picked)).toContain(fault))

  test.each<[string, Partial<OrderLineDraft>, Partial<OrderLineDraft>, boolean]>([
    ['a rental beside a sale', { target: '대여' }, { selected_target: '구입' }, true],
    ['a sale beside a scanned rental', { target: '구입' }, { target: '대여' }, true],
    ['two sales', { target: '구입' }, { target: '구입' }, false],
  ])('%s mixes trades: %s', (_, picked, other, mixed) => expect(mixesTrades(picked, [other])).toBe(mixed))

  test('comes with its own barcode, first choices, and as often as its set holds it', () => {
    const picked = { num: 1_000_002, bcode: 'B-1', buyprice: 500, sizeOptions: ['S', 'M'], quantity: 4 }
    expect(toFormLine(picked)).toMatchObject({ quantity: 1, barcodes: ['B-1'], sizes: ['S'], notes: [''] })
    const item = toFormLine({ ...picked, num: 12, isSetItem: true })
    expect(item).toMatchObject({ quantity: 4, barcodes: ['', '', '', ''], setBuyprice: 2000 })
  })
})

describe('a scanned product', () => {
  const wheelchair = { num: 1_000_003, code: 'W', name2: '이동', name3: '휠체어', price: 9, price2: 4 }

  test.each<[string, object, object]>([
    ['a sale', { target: '구입' }, { name2: '휠체어', unitprice: 9, selected_target: undefined }],
    ['for rent only: at the rental price', { target: '대여' }, { unitprice: 4 }],
    ['either way: as a sale', { target: '구입 또는 대여' }, { unitprice: 9, selected_target: '구입' }],
    [
      'of the older shape',
      { name: '지팡이', name2: '', name3: '', buyprice: 7 },
      { name2: '지팡이', unitprice: 7 },
    ],
  ])('%s', (_, match, added) =>
    expect(lineOfMatch({ ...wheelchair, ...match }, '8801')).toMatchObject({ barcodes: ['8801'], ...added }),
  )

  test.each<[string, Partial<OrderLineDraft>, object, boolean]>([
    ['joins the line of its code', { code: 'W' }, wheelchair, true],
    ['without a code it joins none', {}, { ...wheelchair, code: undefined }, false],
    ['a concentrator stays alone', { code: 'W', name1: '산소발생기', bcode: 'other' }, wheelchair, false],
  ])('%s', (_, fields, match, joins) =>
    expect(lineOfCode([line(fields)], match, '8801') !== undefined).toBe(joins),
  )

  test('fills an empty barcode first, and then makes the line longer', () => {
    const two = line({ quantity: 2, barcodes: ['A', ''], notes: ['', ''] })
    addUnit(two, { size: 'L' }, 'B')
    expect(two).toMatchObject({ quantity: 2, barcodes: ['A', 'B'], sizes: ['', 'L'] })
    addUnit(two, {}, 'C')
    expect(two).toMatchObject({ quantity: 3, barcodes: ['A', 'B', 'C'], notes: ['', '', ''] })
  })
})

test.each<[string, Partial<OrderLineDraft>, [number, number, number]]>([
  [
    'a box',
    { type: '박스', buyprice: 10_001, pieces_per_box: 2, piece_quantity: 1, quantity: 3 },
    [5001, 7, 0],
  ],
  ['single pieces', { buyprice: 12_000, originalBuyPrice: 10_000, quantity: 3 }, [0, 3, 6000]],
  ['a rental', { selected_target: '대여', rentprice: 90, originalRentPrice: 100, quantity: 2 }, [0, 2, -20]],
  ['from a scan', { buyprice: 5 }, [0, 1, 0]],
])('figures of %s', (_, fields, figures) => {
  const one = line(fields)
  expect([calculateUnitPrice(one), calculateTotalQuantity(one), getTotalPriceDifference(one)]).toEqual(
    figures,
  )
})

test.each([
  [{ name: '김하늘', number: '520314-2000001' }, { name: '김하늘', number: '5203142000001' }, true],
  [{ name: '김하늘', number: '520314-2000001' }, { name: '김하늘', number: '' }, false],
  [{ name: '김하늘A', number: '1' }, { name: '김하늘', number: '1' }, true],
  [{ name: '김하늘', number: '1' }, { name: '이바다', number: '1' }, false],
])('%j and %j are one customer: %s', (one, other, same) => expect(isSameCustomer(one, other)).toBe(same))

test('addresses come in two spellings; an empty one counts', () => {
  const found = addressesOf({ address_num: '16429', address: '보기로 1', addressnum2: '', address_num2: '1' })
  expect(found).toMatchObject({ postcode1: '16429', address1: '보기로 1', postcode2: '', address2: '' })
})

test('a copied order keeps its periods and leaves its own day, memo and collected lines behind', () => {
  vi.useFakeTimers({ now: new Date('2024-05-19T23:30:00Z') }) // 08:30 in Korea
  const draft = blankDraft('2024-05-20', '한지우')
  const order = {
    ...{ name: '김하늘', resident: '520314', orderdate: '2024-01-02', comment: '메모', payment: null },
    ...{ oxygen_start: '2024-03-01', oxygen_end: '2024-12-31', delivery_method: '3', delivery_time: 1 },
    ...{ delivery_date: '2024-01-05', address2detail: '2층' },
  }
  copyOrderFields(draft, order)
  expect(draft).toMatchObject({ orderComment: '', storePaymentMethod: '현금' })
  expect(draft.postcode_obj.detailAddress2).toBe('2층')
  expect(draft.client_data_obj).toMatchObject({
    ...{ orderdate: '2024-05-20', name: '김하늘', regident: '520314', manager: '한지우' },
    ...{ oxygen_start: '2024-03-01', oxygen_end: '2024-12-31', rental_end: '2024-06-19' },
    ...{ deliveryMethod: '물류 (기관배송)', delivery_time: '1', delivery_date: '' },
  })
  const lines = copyLines([
    { num: 5, quantity: 3, options: { bcode: 'A,B' }, name: '당뇨용품', price: 7 },
    { num: 6, quantity: -1 },
  ])
  expect(lines).toMatchObject([
    { name0: '당뇨용품', barcodes: ['A', 'B', ''], unitprice: 7, setUnitprice: 21 },
  ])
  vi.useRealTimers()
})
