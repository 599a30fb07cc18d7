/*
 * Checks how server records become the rows of the board: grouping by person, removal of
 * duplicates, order, urgency and status. The tests call the conversion functions directly with
 * small records, and the current day is passed in where it matters, so results do not depend on
 * the clock. Most expectations use toMatchObject, which ignores additional fields of an object but
 * still requires arrays to have the same length.
 */
import type { InspectionTarget, OxygenDevice, RetrievalInspection, TerminatedOrder } from '@bridge/server'
import { expect, test } from 'vitest'
import { replacementPatients } from './export-documents'
import { isUrgent, retrievalsOf, targetsOf } from './inspections'
import { recipientOf } from './recipients'
import { terminatedPeople } from './terminated'
import { customersOf, rentedUnits, stockUnits } from './units'
import type { CareBoard } from './useCareBoard'

/**
 * Shared by all tests in the file, so each unit gets its own number; no expectation may rely on
 * its value.
 */
let num = 0
const unit = (fields: Partial<OxygenDevice>): OxygenDevice => ({
  num: ++num,
  oxy_number: '',
  oxy_name: '에버플로우',
  oxy_status: 1,
  oxy_rental_type: '1',
  ...fields,
})

test('a patient has one row with all units; namesakes with different numbers have separate rows', () => {
  const of = (oxy_number: string, ot_number: string, fields?: Partial<OxygenDevice>) =>
    unit({ oxy_rental_name: '김하늘', oxy_number, ot_number, ...fields })
  // The first and third unit belong together, although one resident number has a hyphen and the
  // other has none. H-2 has the same name but another number. H-3 and H-4 lack a number and share
  // a row, while H-5 with status "0" appears in none.
  const rows = customersOf([
    of('H-1', '280101-1234567', { home_oxygen_number: 'H-1', mobile_oxygen_number: 'M-1' }),
    of('H-2', '500101-1234567', { order_id: 7 }),
    of('M-1', '2801011234567', { oxy_rental_type: 0, oxy_name: '이노젠', order_id: 5, ot_phone2: '0101' }),
    of('H-3', ''),
    of('H-4', ''),
    of('H-5', '', { oxy_status: '0' }),
  ])
  // M-1 is listed once, although H-1 names it too, and each unit keeps its own order id. The last
  // row is "동시접수" with two units of rental type "1".
  expect(rows).toMatchObject([
    {
      units: [
        { orderId: null, number: 'H-1', type: 'home' },
        { orderId: 5, number: 'M-1', type: 'portable' },
      ],
      oxyNumber: 'H-1, M-1',
      oxyName: '에버플로우, 이노젠',
      rentalType: '동시접수',
      phone: '0101',
    },
    { units: [{ orderId: 7 }], oxyNumber: 'H-2', rentalType: '가정용' },
    { units: [{ orderId: null }, { orderId: null }], oxyNumber: 'H-3, H-4', rentalType: '동시접수' },
  ])
})

test('documents are for patients who have or had a unit, with the resident number that finds their signature', () => {
  const customer = customersOf([
    unit({ oxy_rental_name: '김하늘', oxy_number: 'H-1', ot_number: '2801011234567' }),
  ])
  const terminated = terminatedPeople([
    { num: 1, order_name: '김하늘', number: '280101-1234567', oxy_numbers: 'H-1' },
    { num: 2, order_name: '이바다', number: '500101-2234567', oxy_numbers: 'H-2' },
  ])
  const lists = { customer: { all: customer }, terminated: { all: terminated } }
  // The cast is enough because replacementPatients reads nothing but `all` of these two lists. The
  // first person is in both, and the number without a hyphen shows that the customer's row was
  // kept.
  const patients = replacementPatients({ lists } as unknown as CareBoard)
  expect(patients.map(({ name, residentNumber }) => [name, residentNumber])).toEqual([
    ['김하늘', '2801011234567'],
    ['이바다', '500101-2234567'],
  ])
})

test('a unit is listed by its renter, not by its status', () => {
  const units = [
    unit({ oxy_number: 'A', oxy_rental_name: '김하늘', oxy_status: 0 }),
    unit({ oxy_number: 'A', oxy_rental_name: '김하늘' }),
    unit({ oxy_number: 'B', oxy_rental_name: '매장' }),
    unit({ oxy_number: 'B', oxy_rental_name: ' ' }),
  ]
  // The two rented records of A become one, even though the first has status 0. Both records of B
  // count as stock, whether the renter is "매장" or blank, and stay separate.
  expect(rentedUnits(units).map(({ barcode }) => barcode)).toEqual(['A'])
  expect(stockUnits(units).map(({ barcode }) => barcode)).toEqual(['B', 'B'])
})

test('ended orders are grouped by person, newest first', () => {
  const order = (fields: Partial<TerminatedOrder>): TerminatedOrder => ({
    num: 1,
    order_name: '이바다',
    number: '500101-2234567',
    oxy_types: '가정용',
    is_partial: 1,
    ...fields,
  })
  // The first two orders share a person despite the hyphen; the third has no number and stays
  // apart despite the same name.
  const [person, ...others] = terminatedPeople([
    order({ oxy_numbers: 'H-1', orderdate: '2025-01-01', return_date: '2026-02-01' }),
    order({
      num: 2,
      number: '5001012234567',
      oxy_numbers: 'M-1, H-1',
      oxy_types: '휴대용',
      orderdate: '2025-06-01',
      is_partial: 0,
    }),
    order({ num: 3, number: '' }),
  ])
  // The person takes the id and order date from the newer order 2, but the return date from order
  // 1, as order 2 has none. H-1 occurs in both orders and is listed once. One order that is not
  // partial makes the person not partial.
  expect(person).toMatchObject({
    orderId: 2,
    regDate: '2025-06-01',
    expDate: '2026-02-01',
    oxyNumber: 'H-1, M-1',
    rentalType: '동시접수',
    ssn: '500101-2234567',
    isPartial: false,
    orders: [{ orderId: 2 }, { orderId: 1, oxyNumber: 'H-1', rentalType: '가정용' }],
  })
  expect(others).toMatchObject([{ orderId: 3, isPartial: true }])
})

// The limit is one month after today and still counts as urgent. From 2027-01-31 it is 2027-03-03,
// because February 31 runs over into March. An empty day is never urgent.
test.each([
  ['2027-02-15', '2027-01-15', true],
  ['2027-02-16', '2027-01-15', false],
  ['2026-05-01', '2027-01-15', true],
  ['2027-03-03', '2027-01-31', true],
  ['2027-03-04', '2027-01-31', false],
  ['', '2027-01-31', false],
])('%s is urgent on %s: %s', (day, today, urgent) => expect(isUrgent(day, today)).toBe(urgent))

test('urgent targets come first, the most overdue at the top', () => {
  const days = ['2028-01-01', '2027-01-20', null, '2026-01-01']
  const targets = targetsOf(
    days.map((replace_date, at): InspectionTarget => ({ num: at, replace_date })),
    '2027-01-15',
  )
  // With a limit of 2027-02-15, targets 3 and 1 are urgent and sorted by day. Targets 0 and 2, far
  // off and without a date, keep their given order.
  expect(targets.map((target) => target.num)).toEqual([3, 1, 0, 2])
})

// "점검완료" needs a judgment and at least one filled check; "-" and a blank count as not filled.
test.each([
  [{ noise: 'O', judgment: '합격' }, '점검완료'],
  [{ noise: 'O' }, '미점검'],
  [{ noise: '-', o2_concentration: ' ', judgment: '합격' }, '미점검'],
])('a returned unit with %o is %s', (checks, status) => {
  const record = (num: number, fields: object): RetrievalInspection => ({
    num,
    product_barcode: 'H-1',
    ...fields,
  })
  // Both records have the same barcode, so the last one stands for the unit and the empty first
  // one has no effect.
  expect(retrievalsOf([record(1, {}), record(2, checks)])).toMatchObject([{ num: 2, status }])
})

// In the third case the receipt names both units but one number is missing. No single kind
// applies, so the filled values of both are joined: "H" for the numbers and "HP, MP" for the
// products.
test.each([
  ['both, without a receipt', ['', 'H', 'M', 'HP', 'MP'], ['동시접수', 'H, M', 'HP, MP']],
  ['only the one at home', ['가정용', 'H', 'M', 'HP', 'MP'], ['가정용', 'H', 'HP']],
  ['both, one without a number', ['동시접수', 'H', '', 'HP', 'MP'], ['동시접수', 'H', 'HP, MP']],
  ['none', ['', '', '', '', ''], ['', '', '']],
])('the units of a recipient: %s', (_, given, shown) => {
  const [receipt_type, home_oxygen_number, mobile_oxygen_number, home_product_name, mobile_product_name] =
    given
  const { rentalType, oxyNumber, productName } = recipientOf({
    num: 1,
    receipt_type,
    home_oxygen_number,
    mobile_oxygen_number,
    home_product_name,
    mobile_product_name,
  })
  expect([rentalType, oxyNumber, productName]).toEqual(shown)
})
