/*
 * Runs the routes for units, rentals, inspections and care against one test server. The tests
 * share its database and the four units registered at the start, so they depend on their order,
 * and an order left open would keep its units from later tests. `rent` places orders directly,
 * without a request, and `ask` sends requests as the admin. `unit`, `item` and `events` read the
 * records themselves, to check what a request left behind besides its reply.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addClient } from '../clients/client'
import { dayText, type Row } from '../engine'
import { registerUnit } from '../effects'
import { placeOrder } from '../orders/order'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
/**
 * The first letter decides the kind: H for home units, M for a portable one.
 */
const numbers = ['H-1', 'H-2', 'H-3', 'M-1']

beforeAll(async () => {
  server = await startForTest()
  for (const number of numbers) {
    const kind = number.startsWith('H') ? '가정용' : '휴대용'
    registerUnit(server.as(), { number, name: `${kind} 발생기`, kind })
  }
})
afterAll(() => server.close())

/**
 * Puts the HTTP status beside the fields of the reply, so that one object can be checked. A field
 * named `status` in the body would replace it.
 */
const ask = async (on: string, fields: Row = {}) => {
  const { status, body } = await server.ask(on, fields, 'admin')
  return { status, ...body }
}
/**
 * Reads the row anew on each call, so a test has to call it again after a request to see the
 * change.
 */
const unit = (number: string) => server.as().records.first('oxygen_devices', { oxy_number: number })!
/**
 * A unit and its stock item are linked by the number, which the item has as its `bcode`.
 */
const item = (number: string) => server.as().records.first('stock_items', { bcode: number })!
/**
 * An order line that rents exactly this unit: `id` names the stock item and `bcode` the unit.
 */
const line = (number: string) => ({
  id: item(number).num,
  quantity: 1,
  selected_target: '대여',
  options: { bcode: [number] },
})
/**
 * `fields` comes after the defaults and can replace them, as with a `rental_end` of null. Without
 * units the order has no lines.
 */
const rent = (name: string, fields: Row, ...units: string[]) =>
  placeOrder(
    server.as(),
    { name, rental_type: 'o', rental_start: '2026-01-01', rental_end: '2026-01-31', ...fields },
    units.map(line),
  ).order.num as number
/**
 * Oldest first, in contrast to `rentalEvents`, which has the newest first.
 */
const events = (number: string) =>
  server
    .as()
    .records.list('oxygen_history', { oxy_number: number })
    .map((event) => event.history_type)
const rentalEvents = async (num: number) =>
  (await ask(`GET /getRentalHistory/${num}`)).data.map((event: Row) => event.type)

test('a rental can be paused and resumed, and ends with the data of a return', async () => {
  const num = rent('김하늘', {}, 'H-1', 'M-1')
  const status = () => server.as().records.get('orders', num)!.rental_status
  // Each step has the request, its fields, and the expected status, message and `rental_status`.
  // The second request of each pair repeats the first and is refused, leaving the state as it was.
  const steps: [string, Row, number, string, number][] = [
    ['POST /stopRental', { orderId: num }, 200, '대여가 중지되었습니다.', 2],
    ['POST /stopRental', { orderId: num }, 400, '이미 중지된 대여입니다.', 2],
    [`POST /cancelStopRental/${num}`, {}, 200, '대여 중지가 취소되었습니다.', 0],
    [`POST /cancelStopRental/${num}`, {}, 400, '중지된 대여가 아닙니다.', 0],
  ]
  for (const [on, fields, ...expected] of steps) {
    const reply = await ask(on, fields)
    expect([reply.status, reply.message, status()]).toEqual(expected)
  }
  // During a pause the unit stays with its customer, and the pause and its end are both in the
  // history.
  expect([unit('H-1').oxy_rental_name, events('H-1')]).toEqual(['김하늘', ['등록', '대여', '중지', '재개']])

  const back = { rentalId: unit('M-1').rental_id, returnDate: '2026-01-15', returnReason: '고장' }
  await ask('POST /partialStopRental', { ...back, oxygenNums: [unit('M-1').num] })
  // Only the portable unit is back, so the rental itself goes on.
  expect([status(), unit('M-1').oxy_status, unit('H-1').oxy_status]).toEqual([0, '0', '1'])
  // `orderId` is null, so the order has to be found by `rentalId`. With the last unit returned,
  // the rental ends.
  await ask('POST /stopRental', { ...back, orderId: null })
  expect([status(), unit('H-1').oxy_status]).toEqual([2, '0'])
  expect(await rentalEvents(num)).toEqual(['회수', '회수', '중지취소', '중지'])
  // Once the units are returned, the end can no longer be undone as a pause: the answer is 409,
  // not the 400 for a rental that was not paused.
  expect((await ask(`POST /cancelStopRental/${num}`)).status).toBe(409)
  expect((await ask('POST /stopRental', { rentalId: 99999 })).message).toBe('연결된 대여 주문이 없습니다.')
})

test('an extension changes the end of the rental and of its units, also across a short month', async () => {
  const num = rent('연장', {}, 'H-1')
  await ask('POST /extendRental', { rental_id: num, extend_months: 1 })
  // A month after January 31 would be February 31. February 2026 has 28 days, so the surplus of
  // three days leads to March 3.
  expect([unit('H-1').oxy_rental_end, await rentalEvents(num)]).toEqual(['2026-03-03', ['연장']])
  await ask(`POST /updateRental/${num}`, { rental_end: '2026-04-01', delivery_status: 1 })
  // A new end entered on the rental reaches the unit as well.
  expect(unit('H-1').oxy_rental_end).toBe('2026-04-01')
  await ask(`DELETE /order/${num}`)
})

test('the rental lists show the rentals of a period', async () => {
  // One rental that ends, one without an end, one plain order and one diabetes rental, so that
  // each list has something to leave out.
  const nums = [
    rent('일월', {}, 'H-1'),
    rent('끝없이', { rental_end: null, oxygen_end: null }, 'H-2'),
    rent('일반', { rental_type: '', orderdate: '2026-01-05' }),
    rent('당뇨', { rental_type: 'd', diabetes_start: '2026-02-01', diabetes_end: '2026-04-30' }),
  ]
  const names = async (type: string, startDate = '', endDate = '', more: Row = {}) => {
    const { rentals, totalItems } = await ask('POST /getRentalList', {
      params: { type, startDate, endDate, contentsSize: 10, page: 1, ...more },
    })
    // Holds because all results fit on one page of ten.
    expect(totalItems).toBe(rentals.length)
    return rentals.map((row: Row) => row.name)
  }
  const sorted = { sort_key: 'name', sort_dir: 'asc', rental_status: 0 }
  // The January rental ends on the 31st and so overlaps a period from January 20.
  expect(await names('oxygen', '2026-01-20', '2026-02-20', sorted)).toEqual(['끝없이', '일월'])
  // This period starts a day after the January rental ended, which leaves only the one without an
  // end.
  expect(await names('oxygen', '2026-02-01', '2026-02-20', sorted)).toEqual(['끝없이'])
  // Diabetes rentals are found by their own dates: February to April covers March, whereas the
  // default rental dates lie in January.
  expect(await names('diabetes', '2026-03-01', '2026-03-31')).toEqual(['당뇨'])
  expect(await names('basic')).toEqual([])
  expect(await names('oxygen', '', '', { rentalSearch: '일월' })).toEqual(['일월'])
  for (const num of nums) await ask(`DELETE /order/${num}`)
})

test('a unit is replaced by a free one of its kind, and the order shows the new one', async () => {
  const num = rent('교체', {}, 'H-1')
  const other = rent('다른 고객', {}, 'H-2')
  const offered = async (includeRented: number) =>
    (await ask('GET /getReplaceableOxygens', { kind: '가정용', includeRented, excludeRentalId: num })).data
  // With `includeRented`, a unit of another customer is offered too, along with the name of that
  // customer.
  expect((await offered(1)).find((row: Row) => row.oxy_number === 'H-2')).toMatchObject({
    is_rented: true,
    oxy_rental_name: '다른 고객',
    rental_device_count: 1,
    product_id: item('H-2').num,
  })
  // H-1 belongs to this rental, H-2 is rented and M-1 is portable. OXY-H-0001 is not registered
  // here; it comes with the test server.
  expect((await offered(0)).map((row: Row) => row.oxy_number)).toEqual(['H-3', 'OXY-H-0001'])

  const swap = { rental_id: num, order_id: num, old_barcode: 'H-1', reason: '소음' }
  // Offering a rented unit in the list does not mean that it can be taken: the replacement itself
  // is refused.
  const refused = await ask('POST /replaceOxygenItem', { ...swap, new_barcode: 'H-2' })
  expect([refused.status, refused.message]).toEqual([
    409,
    '산소발생기(H-2)는 이미 다른 고객님이 대여 중입니다. (대여기간: 2026-01-01 ~ 2026-01-31)',
  ])
  await ask('POST /replaceOxygenItem', { ...swap, new_barcode: 'H-3' })
  // The new unit gets '교체' in its history and not '대여'.
  expect([unit('H-1').oxy_status, unit('H-3').order_id, events('H-3')]).toEqual(['0', num, ['등록', '교체']])
  await ask('POST /stopRental', { orderId: num, returnDate: dayText() })
  const toInspect = async () =>
    (await ask('GET /getRetrievalInspections')).data
      .filter(({ order_id }: Row) => order_id === num)
      .map((row: Row) => row.product_barcode)
  // Both units came back from the patient, H-1 through the replacement and H-3 through the return.
  expect(await toInspect()).toEqual(['H-1', 'H-3'])
  await ask('POST /cancelReturnRental', { orderId: num })
  // Undoing the return takes back only the inspection of H-3; the replaced H-1 still waits for its
  // own.
  expect(await toInspect()).toEqual(['H-1'])
  // The stock agrees: H-1 is in store and H-3 is out again.
  expect([item('H-1').quantity, item('H-3').quantity]).toEqual([1, 0])
  const [product] = (await ask(`GET /orderDetail/${num}`)).products
  expect(product).toMatchObject({ b_product_id: item('H-3').num, options: { bcode: ['H-3'] } })

  const { records } = server.as()
  // A claim that names H-3, to show that a replacement changes the claim too.
  const claim = records.add('oxygen_claims', { order_id: num, home_oxygen_number: 'H-3' })
  const pair = (oxygenNum: string, newOxygenNum: string) => ({
    oxygenNum: unit(oxygenNum).num,
    newOxygenNum: unit(newOxygenNum).num,
  })
  // Both pairs ask for H-1. The first gets it, so the second has to fail without undoing the
  // first.
  const { results } = await ask('POST /bulkReplaceOxygenItems', {
    replaceItems: [pair('H-3', 'H-1'), pair('H-2', 'H-1')],
  })
  expect([results.success.length, results.failed]).toMatchObject([1, [{ oldOxyNumber: 'H-2' }]])
  expect(records.get('oxygen_claims', claim.num)).toMatchObject({
    home_oxygen_number: 'H-1',
    device_replaced: 1,
  })
  // The failed pair leaves H-2 with its customer, and the replaced H-3 is free.
  expect([unit('H-2').order_id, unit('H-3').oxy_status]).toEqual([other, '0'])
  await ask('POST /cancelOrder', { orderId: num })
  // H-3 is free at this point, so the refusal is due to the cancelled order.
  const late = await ask('POST /replaceOxygenItem', { ...swap, old_barcode: 'H-1', new_barcode: 'H-3' })
  expect(late.status).toBe(409)
  for (const order of [num, other]) await ask(`DELETE /order/${order}`)
})

test('a sold unit is not offered until it is returned', async () => {
  // The line has no barcode and is a purchase, not a rental, so the unit has to be recognised by
  // its stock item.
  const sale = { name: '구매자', products: [{ id: item('H-3').num, quantity: 1, selected_target: '구입' }] }
  const offered = async () => {
    const lists = [
      await ask('GET /getOxygenList'),
      await ask('GET /getReplaceableOxygens', { kind: '가정용' }),
    ]
    return lists.map(({ data }) => data.some((row: Row) => row.oxy_number === 'H-3'))
  }
  // Compared with the count before the sale, because the server has other units as well.
  const { available } = (await ask('GET /getOxygenStatusSummary')).data
  const { orderId } = await ask('POST /order', sale)
  expect(await offered()).toEqual([false, false])
  expect((await ask('GET /getOxygenStatusSummary')).data.available).toBe(available - 1)
  await ask('POST /cancelOrder', { orderId })
  // Cancelling the sale brings the unit back into both lists.
  expect(await offered()).toEqual([true, true])
})

test('an entry for several units is in the history of each, and in no other', async () => {
  // One entry names both units in a single text.
  await ask('POST /createOxygenHistory', { oxy_number: 'H-1, M-1', history_type: '점검', notes: '함께' })
  const isIn = async (oxy_number: string) =>
    (await ask('GET /getOxygenHistory', { oxy_number })).data.some((entry: Row) => entry.notes === '함께')
  // '1' is part of both numbers but not a unit, so finding nothing for it shows that whole numbers
  // are compared.
  expect([await isIn('H-1'), await isIn('M-1'), await isIn('H-2'), await isIn('1')]).toEqual([
    ...[true, true, false, false],
  ])
})

test('a unit and its stock item are registered together, once', async () => {
  // One new unit, one that exists already and one without a number; only the first can be
  // registered.
  const products = [
    { productNumber: 'N-1', productName: '새 발생기', oxygenType: '휴대용' },
    { productNumber: 'H-1', productName: '있는 발생기' },
    { productName: '번호 없음' },
  ]
  const { data } = await ask('POST /bulkRegisterOxygen', { products })
  expect(data).toEqual({ total: 3, inserted: 1, productInserted: 1, skipped: 2 })
  // The price is not part of the request, so registering has to supply it.
  expect(item('N-1')).toMatchObject({ name1: '산소발생기', name2: '휴대용', price2: 200_000 })
  expect((await ask('POST /registerOxygen', { oxy_number: 'N-1', oxy_name: '또' })).status).toBe(409)

  const num = rent('임차인', { phone1: '0101', addressdetail: '2층' }, 'N-1')
  const row = (await ask('GET /getOxygenList', { search: 'N-1' })).data[0]
  expect(row).toMatchObject({ order_id: num, ot_phone1: '0101', ot_addressdetail: '2층' })
  // A rented unit cannot be deleted.
  expect((await ask('DELETE /deleteOxygen', { num: row.num })).status).toBe(409)
  // Releases the unit by hand while its order still exists. The type null is stored as '0', and
  // the link to the order is removed.
  await ask('POST /updateOxygen', {
    num: row.num,
    oxy_status: '0',
    oxy_rental_type: null,
    oxy_rental_name: null,
  })
  expect(unit('N-1')).toMatchObject({ oxy_status: '0', oxy_rental_type: '0', order_id: null })
  // A unit that was released manually stays free when the order is saved again.
  await ask(`PUT /order/${num}`, { name: '임차인', products: [line('N-1')] })
  expect([unit('N-1').oxy_status, item('N-1').quantity]).toEqual(['0', 1])
  // The next customer can rent it, and both orders can still be saved.
  const next = rent('다음 임차인', {}, 'N-1')
  expect((await ask(`PUT /order/${num}`, { name: '임차인', products: [line('N-1')] })).status).toBe(200)
  await ask(`DELETE /order/${num}`)
  // Deleting the old order must not free the unit, which belongs to the next customer by now.
  expect([unit('N-1').order_id, item('N-1').quantity]).toEqual([next, 0])
  await ask(`DELETE /order/${next}`)
  expect([unit('N-1').oxy_status, item('N-1').quantity]).toEqual(['0', 1])
  // The same request was refused above; it succeeds now that no order holds the unit.
  expect((await ask('DELETE /deleteOxygen', { num: row.num })).status).toBe(200)
})

test('a finished inspection is due again after its cycle, and stays finished without one', async () => {
  const target = {
    oxy_number: 'H-1',
    inspection_type: '정기점검',
    visit_cycle: '3개월',
    replace_date: '2026-01-31',
  }
  // The second target differs in its type and has no cycle.
  const targets = [target, { ...target, inspection_type: '필터교체', visit_cycle: null }]
  // The third target repeats the first and is not added, so only two rows count.
  expect((await ask('POST /addInspectionTargets', { targets: [...targets, target] })).affectedRows).toBe(2)
  const [first, second] = (await ask('GET /getInspectionList')).data
  const finish = (num: number) => ask('PUT /updateInspectionStatus', { num, status: '완료' })
  // Three months after January 31 would be April 31, which runs over to May 1. The target waits
  // for its next visit.
  expect(await finish(first.num)).toMatchObject({ newReplaceDate: '2026-05-01', newStatus: '대기' })
  expect(await finish(second.num)).not.toHaveProperty('newStatus')
  const { sheetNum } = await ask(`GET /findOrCreateInspectionSheet/${first.num}`)
  await ask('PUT /updateInspectionSheet', { num: sheetNum, visit_cycle: '1개월', rows: [] })
  // The cycle entered on the sheet also becomes that of the target in the list.
  expect((await ask('GET /getInspectionList')).data[0].visit_cycle).toBe('1개월')
  // Later tests expect lists without these targets.
  for (const { num } of [first, second]) await ask(`DELETE /deleteInspectionTarget/${num}`)
})

test('inspections and discounts follow the patient to another unit and address, not the unit to another patient', async () => {
  const person = { patient_name: '방문', patient_ssn: '480902-1000003', address: '옛집' }
  const num = rent('방문', { number: person.patient_ssn, address: '옛집' }, 'H-1')
  // `order_id` ties the target to the rental; through it the lists can find the present unit and
  // address.
  const targets = [{ ...person, oxy_number: 'H-1', inspection_type: '정기점검', order_id: num }]
  await ask('POST /addInspectionTargets', { targets })
  await ask('POST /addElectricDiscounts', { targets })
  await ask('POST /replaceOxygenItem', { order_id: num, old_barcode: 'H-1', new_barcode: 'H-3' })
  // Changes the order directly, so the target keeps the old address and the list has to take the
  // new one from the order.
  server.as().records.change('orders', num, { address: '새집', addressdetail: '2층' })
  // Makes one function for each list, which fetches it again and keeps only name, unit and
  // address.
  const [visits, discounts] = ['GET /getInspectionList', 'GET /getElectricDiscounts'].map(
    (list) => async () =>
      (await ask(list)).data.map((row: Row) => [row.patient_name, row.oxy_number, row.address]),
  )
  // The targets were added with H-1 and the old address, yet both lists show the present ones.
  expect([await visits(), await discounts()]).toEqual(Array(2).fill([['방문', 'H-3', '새집 2층']]))

  await ask(`PUT /order/${num}`, { name: '옳은 환자', number: '510101-1000077' })
  // Correcting the patient on the order corrects both lists, while the address, which was not
  // sent, stays.
  expect([await visits(), await discounts()]).toEqual(Array(2).fill([['옳은 환자', 'H-3', '새집 2층']]))
  expect((await ask('GET /getElectricDiscounts')).data[0].patient_ssn).toBe('510101-1000077')

  await ask('POST /stopRental', { orderId: num, returnDate: dayText(), returnReason: '사망' })
  // After the return there is nothing left to inspect, but the discount stays in its list.
  expect([await visits(), await discounts()]).toEqual([[], [['옳은 환자', 'H-3', '새집 2층']]])
  const next = rent('다음 환자', {}, 'H-3')
  const other = { ...targets[0], oxy_number: 'H-3', patient_name: '다음 환자', order_id: next }
  // Unit and type are those of the former patient's target, but it must not count as a repetition.
  expect(await ask('POST /addInspectionTargets', { targets: [other] })).toMatchObject({ affectedRows: 1 })
  // The address is empty because the new order has none; the one sent with the target is not
  // shown.
  expect(await visits()).toEqual([['다음 환자', 'H-3', '']])
  for (const order of [num, next]) await ask(`DELETE /order/${order}`)
})

test('a scrapped unit does not bring back its last patient', async () => {
  // Uses a unit of its own, since it is deleted in the course of the test.
  await ask('POST /bulkRegisterOxygen', { products: [{ productNumber: 'S-1', productName: '낡은 발생기' }] })
  const order_id = rent('새봄', {}, 'S-1')
  const target = { oxy_number: 'S-1', patient_name: '새봄', inspection_type: '정기점검', order_id }
  await ask('POST /addInspectionTargets', { targets: [target] })
  const isListed = async () =>
    (await ask('GET /getInspectionList')).data.some((row: Row) => row.patient_name === '새봄')
  const states = [await isListed()]
  await ask('POST /stopRental', { orderId: order_id, returnDate: dayText(), returnReason: '완쾌' })
  states.push(await isListed())
  expect((await ask('DELETE /deleteOxygen', { num: unit('S-1').num })).status).toBe(200)
  // The target is listed during the rental and hidden after the return. It must stay hidden when
  // the unit is gone as well.
  expect([...states, await isListed()]).toEqual([true, false, false])
})

test('care cards, basic recipients and electricity discounts follow the units', async () => {
  // The visit is sent with the short field names and read back below with the stored ones.
  const visit_rows = [{ date: '2026-01-02', oxygenConc: '93', alarmStatus: '정상' }]
  const cards = [{ num: null, patient_id: 5, device_number: 'H-1', visit_rows }]
  const { data } = await ask('POST /saveOxygenCareList', { records: cards })
  // With its number, the same card is changed and no second one is added.
  await ask('POST /saveOxygenCareList', { records: [{ ...cards[0], num: data[0].num }] })
  // Without the number it would be a second card for the same patient and unit, so it is refused.
  expect(await ask('POST /saveOxygenCareList', { records: cards })).toMatchObject({ status: 409 })
  // M-1 has no card, so asking for both units returns one.
  const read = (await ask('POST /getOxygenCareByDevices', { patientId: 5, deviceNumbers: 'H-1,M-1' })).data
  expect(read).toMatchObject([
    { num: data[0].num, visit_rows: [{ visit_date: '2026-01-02', oxygen_concentration: '93' }] },
  ])

  // The client was listed before the order existed.
  const num = rent('이바다', { number: '480902-1000002' }, 'H-1', 'M-1')
  // Takes the first recipient in the list, so it relies on this patient being listed first.
  const recipient = () => ask('GET /getBasicRecipients').then((reply) => reply.data[0])
  expect(await recipient()).toMatchObject({
    order_id: num,
    receipt_type: '동시접수',
    home_oxygen_number: 'H-1',
  })
  // A namesake's order does not count.
  const { records } = server.as()
  // Has the same name but no number, so only the name could link this client to the order below.
  // Adding the client is enough to appear among the recipients.
  const nameless = addClient(records, { name: '노을', customer_type: '산소', sub_type: '기초' })
  addClient(records, { name: '노을', number: '480902-1000004' })
  const theirs = rent('노을', { number: '480902-1000004' }, 'H-2')
  const list = (await ask('GET /getBasicRecipients')).data
  expect(list.find((row: Row) => row.client_id === nameless.id)).toMatchObject({ order_id: null })
  await ask(`DELETE /order/${theirs}`)

  const about = { num: (await recipient()).num, guarantee_institution: '수원시' }
  await ask('PUT /updateBasicRecipient', about)
  await ask('PUT /updateBasicRecipient', { ...about, guarantee_institution: '용인시' })
  await ask('PUT /updateBasicRecipient', about)
  const history = (await ask('GET /getBasicRecipientInstitutionHistory', { num: about.num })).data
  // Three saves with two different values leave two rows. They are sorted here because saves
  // within the same second have the same time.
  expect(history.map((row: Row) => row.guarantee_institution).sort()).toEqual(['수원시', '용인시'])

  await ask('POST /addElectricDiscounts', {
    targets: [{ oxy_number: 'H-1', patient_name: '이바다', order_id: num }],
  })
  const returned = async () => (await ask('GET /getElectricDiscounts', { search: '' })).data[0].return_date
  expect(await returned()).toBeNull()
  await ask('POST /stopRental', { orderId: num, returnDate: dayText(), returnReason: '사망' })
  // The return date comes from the history of the unit, not from the discount itself.
  expect(await returned()).toBe(dayText())
  await ask('POST /cancelReturnRental', { orderId: num })
  expect(await returned()).toBeNull()
  await ask('POST /cancelOrder', { orderId: num })
  // Cancelling the order releases the unit, which counts as a return here.
  expect(await returned()).toBe(dayText())
})

test('a renumbered unit keeps rental and history, and a number in use is refused', async () => {
  const num = rent('번호', {}, 'H-2')
  // The row number stays the same while the unit's number changes, so the later requests use it.
  const { num: device } = unit('H-2')
  // Sends the status as rented unless a test gives another.
  const change = (fields: Row) => ask('POST /updateOxygen', { num: device, oxy_status: '1', ...fields })
  expect((await change({ oxy_number: 'H-3' })).status).toBe(409)
  expect((await change({ oxy_number: 'H-2B' })).status).toBe(200)
  expect(unit('H-2B')).toMatchObject({ num: device, oxy_status: '1', oxy_rental_name: '번호', order_id: num })
  // The earlier events move to the new number, and none remain under the old one.
  expect([events('H-2').length, events('H-2B').at(-1)]).toEqual([0, '대여'])
  // Hides the helper `line` within this test. The order line has to carry the new number as well.
  const [line] = (await ask(`GET /orderDetail/${num}`)).products
  expect([line.options.bcode, item('H-2B').num]).toEqual([['H-2B'], line.b_product_id])

  await change({ oxy_number: 'H-2', oxy_rental_name: '이웃' })
  await ask(`DELETE /order/${num}`)
  // Without an order, staff can still mark the unit as rented and enter a name.
  await change({ oxy_status: '1', oxy_rental_name: '직접 대여' })
  expect(unit('H-2')).toMatchObject({ oxy_status: '1', oxy_rental_name: '직접 대여' })
  await change({ oxy_status: '0' })
  expect(item('H-2').quantity).toBe(1)
  // Releasing the unit replaces the entered name with that of the store.
  expect(unit('H-2')).toMatchObject({ oxy_status: '0', oxy_rental_name: '매장' })
})

test('a history event keeps the day that staff enter', async () => {
  const event = { oxy_number: 'H-1', history_type: '점검', created_at: '2026-01-05' }
  const { insertId: num } = await ask('POST /createOxygenHistory', event)
  const day = () => server.as().records.get('oxygen_history', num)!.created_at
  // The entered day is stored as it is, not the time of the request.
  expect(day()).toBe('2026-01-05')
  await ask('POST /updateOxygenHistory', { ...event, num, created_at: '2026-01-06' })
  expect(day()).toBe('2026-01-06')
})
