/*
 * Checks which devices are offered as rented units, and what the inspection and discount targets
 * made from them contain.
 */
import type { OxygenDevice } from '@bridge/server'
import { expect, test } from 'vitest'
import { discountTarget, inspectionTarget, rentedUnits } from './rented-unit'

/**
 * Counts as rented out as it stands, so each case overrides only what it is about.
 */
const device = (fields: Partial<OxygenDevice>): OxygenDevice => ({
  num: 1,
  oxy_number: 'A1',
  oxy_status: 1,
  oxy_rental_name: '김하늘',
  oxy_rental_type: '0',
  oxy_rental_start: '2024-01-31',
  order_id: 7,
  ...fields,
})

// Each device is passed twice, so a count of 1 also shows that duplicates are dropped. "A1, A2" is
// listed by "A2,A1" whatever the order and spacing, while "A1, B7" is still offered because B7 is
// not listed.
test.each([
  ['a rented unit', device({}), [], 1],
  ['no unit in the shop', device({ oxy_rental_name: '매장' }), [], 0],
  ['no unit in stock', device({ oxy_status: '0' }), [], 0],
  ['no listed unit', device({ oxy_number: 'A1, A2' }), ['A2,A1'], 0],
  ['a partly listed unit', device({ oxy_number: 'A1, B7' }), ['A1', 'A2'], 1],
  ['a unit without a number', device({ oxy_number: '' }), ['A1'], 1],
])('offered: %s', (_, one, listed, count) => expect(rentedUnits([one, one], listed)).toHaveLength(count))

test('the first visit is due one cycle after the start of the rental; a discount has no unit id', () => {
  const [unit] = rentedUnits([device({ ot_address: '수원시', ot_addressdetail: ' 2층 ' })])
  // One month after 31 January would be 31 February. In 2024 that month has 29 days, so the date
  // runs over to 2 March.
  expect(inspectionTarget(unit, '정기점검', '1개월')).toMatchObject({
    replace_date: '2024-03-02',
    oxygen_id: 1,
  })
  // Without a start there is no due date, and it is sent as null, not "".
  expect(inspectionTarget({ ...unit, rentalStart: '' }, '정기점검', '1개월').replace_date).toBeNull()
  expect(discountTarget(unit)).toMatchObject({
    rental_type: '휴대용',
    address: '수원시 2층',
    rental_end: null,
  })
  expect(discountTarget(unit)).not.toHaveProperty('oxygen_id')
})
