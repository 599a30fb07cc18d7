/*
 * Follows a row of the bulk order table from input to sending and keeping: missing or reversed
 * dates, merged lines, the kind of order, the body for the server, new clients and the draft.
 * Small builders fill in a plain row, line or client, so each case names just the fields it is
 * about. The functions are called directly on these objects, and no order is sent.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { $globalState } from '@/core'
import type { OrderLine } from '@/core/order/line'
import { itemOfStock, linesOfSet, lineOfItem } from '@/core/order/line-sources'
import { kindOfLines } from '@/core/order/line-kinds'
import { newSubmission } from '../shared/store-new-order'
import { readDraft, toDraft } from './bulk-draft'
import { buildOrderData, newClientsOf } from './bulk-order-body'
import {
  addLine,
  backwardDays,
  createEmptyRow,
  fillFromClient,
  fillFromInstitution,
  validateRow,
  type BulkOrderRow,
} from './bulk-row'

// `buildOrderData` takes the member and company from this state. They reappear below as 'staff'
// and 11.
beforeAll(() => void Object.assign($globalState, { id: 'staff', company_key: 11 }))

/**
 * The number is the same unless a case sets its own, so two calls of `line()` stand for the same
 * product.
 */
const line = (sent: object = {}) => lineOfItem(itemOfStock({ num: 1_000_001, ...sent }))
/**
 * `fields` come last and replace the values of the empty row, including its id of 1.
 */
const row = (fields: Partial<BulkOrderRow> = {}): BulkOrderRow => ({ ...createEmptyRow(1), ...fields })
const client = (fields: object) =>
  ({ name: '김하늘', number: 'L0011112221', phone1: '010-1', guardname: '김바다', ...fields }) as any

/**
 * Has the same number as `line()` and differs only in the trade.
 */
const rental = line({ target: '대여' })
// The third case mixes a sale and a rental: a single rented line is enough to make both dates
// necessary.
test.each<[string, Partial<BulkOrderRow>, string[]]>([
  ['an untouched row', {}, ['고객명', '품목']],
  ['a sale without dates is complete', { name: '가', products: [line()] }, []],
  ['a rental needs its dates', { name: '가', products: [line(), rental] }, ['대여시작일', '대여종료일']],
])('%s', (_, fields, missing) => expect(validateRow(row(fields))).toEqual(missing))

// Empty prescription dates are not an error here. Each wrong pair is reported by the label of its
// end date only.
test.each<[string, Partial<BulkOrderRow>, string[]]>([
  ['without a prescription', {}, []],
  ['that ends before it begins', { rental_end: '2025-12-31' }, ['대여종료일']],
  [
    'whose prescription ends before it begins',
    { oxygen_start: '2026-01-02', oxygen_end: '2026-01-01' },
    ['처방종료일'],
  ],
])('a rental %s', (_, days, wrong) => {
  const products = [line({ target: '대여', name1: '산소발생기' })]
  const order = row({ rental_start: '2026-01-01', rental_end: '2026-02-01', products, ...days })
  expect(backwardDays(order)).toEqual(wrong)
})

// In the first case the concentrator wins with 'o' although a cane comes before it. In the second
// the bed has no kind, so the cane decides with 'a' before the diabetes socks are considered.
test.each<[string, object[], string]>([
  ['a rented concentrator decides', [{ name3: '지팡이' }, { name1: '산소발생기', target: '대여' }], 'o'],
  ['the first line of a kind decides', [{ name3: '침대' }, { name3: '지팡이' }, { name3: '당뇨 양말' }], 'a'],
  ['goods for a concentrator are a sale', [{ name1: '산소소모품', name3: '산소 콧줄' }], ''],
  ['diabetes by the item name', [{ name3: '당뇨 소모품' }], 'd'],
  ['no special kind', [{ name3: '침대' }], ''],
])('%s', (_, lines, kind) => expect(kindOfLines(lines.map((sent) => line(sent)))).toBe(kind))

test('the same product twice is one line of two; set items get their own lines and quantities', () => {
  const order = row()
  // Builds a new line on every call, so the two set items are equal in content but are separate
  // objects.
  const item = () => linesOfSet({ set_items: [{ id: 1, product_set_id: 4, quantity: 3 }] })[0]
  // The two sales merge into a quantity of 2. The rental stays apart despite its equal number, and
  // the set items remain two lines of 3 each.
  for (const picked of [line(), line(), rental, item(), item()]) addLine(order, picked)
  expect(order.products.map(({ quantity }) => quantity)).toEqual([2, 1, 3, 3])
})

describe('the order that is sent', () => {
  test('has fixed values for fields without a column', () => {
    // The phone number loses its hyphens, '010-2-3' becoming '01023', while the empty order date
    // is sent as it is.
    const order = row({ orderdate: '', name: '가', phone1: '010-2-3', products: [line()] })
    expect(buildOrderData(order)).toMatchObject({
      orderdate: '',
      name: '가',
      phone1: '01023',
      rental_type: '',
      rental_start: null,
      delivery_method: 0,
      delivery_status: 2,
      payment: '현금',
      member_id: 'staff',
      companykey: 11,
      products: [{ id: 1_000_001, quantity: 1 }],
    })
  })

  // The row has all these dates in every case, and the products decide which are sent. The
  // diabetes dates repeat the rental dates, and `oxygen_first_start` repeats `oxygen_start`.
  const dates = { rental_start: '2026-01-01', rental_end: '2026-02-01', oxygen_start: '2026-01-03' }
  const none = { rental_start: null, diabetes_end: null, oxygen_start: null, oxygen_first_start: null }
  test.each<[string, OrderLine[], object]>([
    ['dates of removed lines are not sent', [line()], none],
    ['a rental', [rental], { ...none, rental_start: '2026-01-01', diabetes_end: '2026-02-01' }],
    ['oxygen', [line({ target: '대여', name1: '산소발생기' })], { oxygen_first_start: '2026-01-03' }],
  ])('%s', (_, products, expected) =>
    expect(buildOrderData(row({ ...dates, products }))).toMatchObject(expected),
  )

  // Each edit is made after the client was picked. A changed name with the same number still
  // counts as that client, but a new name with a new number is another person, who must not get
  // the guardian. The institution replaces name and address, yet the number of the client stays.
  test.each<[string, (order: BulkOrderRow) => void, object]>([
    ['data of the picked client', () => {}, { guardname: '김바다', centername: '' }],
    [
      'data of the picked client after a corrected name',
      (order) => (order.name = '김하늘A'),
      { guardname: '김바다' },
    ],
    [
      'no data of a replaced client',
      (order) => Object.assign(order, { name: '이산', number: 'L0011112222' }),
      { guardname: '' },
    ],
    [
      'data of the institution',
      (order) => fillFromInstitution(order, { company: '한빛병원', phone2: '02', address2: '서울' }),
      { name: '한빛병원', number: 'L0011112221', centername: '한빛병원', address: '서울', addressdetail: '' },
    ],
  ])('contains %s', (_, edit, expected) => {
    const order = row()
    // Has to come before the edit, which would otherwise have no picked client to correct or
    // replace.
    fillFromClient(order, client({ address: '오산시 1', address_detail: '110동' }))
    edit(order)
    expect(buildOrderData(order)).toMatchObject(expected)
  })
})

// The product has no kind of its own, as the last two cases show. Only a sale to a client of 보장구
// makes it 'a'.
test.each([
  ['보장구', '구입', 'a'],
  ['보장구', '대여', ''],
  ['일반', '구입', ''],
])('an assistive device for a client of %s, trade %s', (customer_type, target, kind) => {
  const order = row({ products: [line({ name0: '보조기기', name1: '이동', name3: '휠체어', target })] })
  fillFromClient(order, client({ customer_type }))
  expect(buildOrderData(order).rental_type).toBe(kind)
})

test('customers with a number are checked once each', () => {
  // The second has the same name and number as the first and is dropped with its address. The
  // third has no number and can't be registered.
  const [one, again, nameless] = [{ number: '1', addressnum: '04524' }, { number: '1', address: 'x' }, {}]
  const rows = [one, again, nameless].map((fields) => row({ name: '가', ...fields }))
  // The cane gives the first row the kind 'a', from which the expected customer type follows.
  rows[0].products.push(line({ name3: '지팡이' }))
  expect(newClientsOf(rows)).toMatchObject([
    { name: '가', number: '1', address: '', address_num: '04524', customer_type: '보장구' },
  ])
})

test('a draft keeps input and sent rows, but no errors or ticks', () => {
  // The first row was sent as order 7 and must stay marked as sent. The second failed and has to
  // come back as pending, ready for another try.
  const rows = [
    row({ name: '가', _status: 'success', _delivery: { ...newSubmission(), orderId: 7 } }),
    row({ id: 4, products: [line()], _status: 'error', _errorMsg: '품목 필수', _selected: true }),
  ]
  const text = JSON.stringify(toDraft(rows, 5))
  expect(readDraft(text)).toEqual({
    rows: [rows[0], { ...rows[1], _status: 'pending', _errorMsg: '', _selected: false }],
    nextRowId: 5,
  })
  // A kept row may have nothing but its id. The products become an empty list, and the next id is
  // the highest one plus 1, here 9.
  expect(readDraft('{"rows":[{"id":8}]}')).toMatchObject({ rows: [{ products: [] }], nextRowId: 9 })
  // Missing rows and an empty list both count as no draft.
  expect([readDraft('{}'), readDraft('{"rows":[]}')]).toEqual([null, null])
})
