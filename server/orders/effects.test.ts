/*
 * Checks through real requests how orders, cancellations, collections, returns and repairs affect
 * stock, devices and their history. All tests share one server with ten packs of strips and three
 * devices, so they clean up by deleting their orders, and later tests count on the restored stock.
 * Requests make the changes, while the helpers read the records directly to see the result. Most
 * expectations compare short texts that combine a device, its stock and its holder.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { registerUnit } from '../effects'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
let strips = 0
const units: Record<string, number> = {}

beforeAll(async () => {
  server = await startForTest()
  const scope = server.as()
  strips = scope.records.add('stock_items', { name0: '당뇨용품', name3: '검사지', quantity: 10 }).num
  for (const [number, kind] of [
    ['H-1', '가정용'],
    ['H-2', '가정용'],
    ['M-1', '휴대용'],
  ] as const) {
    // Registering a unit also creates its stock item, which is found by barcode. Order lines need
    // that item's number, while the tests speak of serial numbers.
    registerUnit(scope, { number, name: `${kind} 발생기`, kind })
    units[number] = scope.records.first('stock_items', { bcode: number })!.num
  }
})
afterAll(() => server.close())

/**
 * Puts the HTTP status beside the fields of the reply, so a test can read both from one object.
 */
const ask = async (on: string, fields: Row = {}) => {
  const { status, body } = await server.ask(on, fields, 'admin')
  return { status, ...body }
}

/**
 * The id names the stock item and the barcode names the device. A later test lets the two differ.
 */
const unitLine = (number: string) => ({
  id: units[number],
  quantity: 1,
  selected_target: '대여',
  rentprice: 100_000,
  options: { bcode: [number] },
})
const stripLine = (quantity: number) => ({ id: strips, quantity, selected_target: '구입', buyprice: 1000 })

/**
 * Returns the order number. The fixed rental period appears again in the refusal sentence of a
 * later test.
 */
const place = async (name: string, ...products: Row[]) =>
  (
    await ask('POST /order', {
      name,
      rental_type: 'o',
      rental_start: '2026-01-01',
      rental_end: '2026-01-31',
      products,
    })
  ).orderId

/** The stock of strips and units, and who has the units. */
function store(...numbers: string[]) {
  // The first element is the stock of strips, the rest describe the devices. Tests use slice(1) or
  // [0] if they need just one part. A free device has stock 1 and the store as its holder.
  const { records } = server.as()
  const stockOf = (num: number) => records.get('stock_items', num)!.all_quantity
  return [
    stockOf(strips),
    ...numbers.map((number) => {
      const unit = records.first('oxygen_devices', { oxy_number: number })!
      return `${number} ${stockOf(units[number])} ${unit.oxy_rental_name}`
    }),
  ]
}
/**
 * Sorting by number makes this the newest entry, even if several were written on the same day.
 */
const lastEvent = (number: string) =>
  server.as().records.first('oxygen_history', { oxy_number: number }, { sort: 'num desc' })!.history_type

test('stock and units follow an order through every change and back', async () => {
  const free = [10, 'H-1 1 매장']
  const held = [7, 'H-1 0 김하늘']
  const num = await place('김하늘', unitLine('H-1'), stripLine(3))
  // The lines as the detail screen returns them are sent back in the third step, which shows that
  // an unchanged form can be saved again.
  const products = (await ask(`GET /orderDetail/${num}`)).products
  const collected = { orderId: num, returnDate: '2026-01-20', returnReason: '고장', returnManager: '박도윤' }
  const all = [
    { b_product_id: units['H-1'], return_quantity: 1 },
    { b_product_id: strips, return_quantity: 3 },
  ]

  // Each step gives the request, its fields, the expected stock and holder, and the latest device
  // event. The steps build on each other, so their order can't change.
  const steps: [string, Row, unknown[], string][] = [
    [`PUT /order/${num}`, { products: [unitLine('H-1'), stripLine(5)] }, [5, 'H-1 0 김하늘'], '대여'],
    [`PUT /order/${num}`, { products: [stripLine(3)] }, [7, 'H-1 1 매장'], '해제'],
    [`PUT /order/${num}`, { products }, held, '대여'],
    ['POST /cancelOrder', { orderId: num, cancelDate: '2026-01-10' }, free, '해제'],
    ['POST /revokeCancelOrder', { orderId: num }, held, '대여'],
    [`DELETE /order/${num}`, {}, free, '해제'],
    [`PUT /orderRestore/${num}`, {}, held, '대여'],
    ['POST /registerReturn', { ...collected, products: all }, free, '회수'],
    ['POST /cancelReturnRental', { orderId: num }, held, '재개'],
    [`DELETE /order/${num}`, {}, free, '해제'],
    [`DELETE /orderPermanent/${num}`, {}, free, '해제'],
  ]
  expect(store('H-1')).toEqual(held)
  for (const [on, fields, expected, event] of steps) {
    // The route is part of both sides, so that a failure names the step it happened in.
    expect([on, (await ask(on, fields)).status]).toEqual([on, 200])
    expect([on, ...store('H-1'), lastEvent('H-1')]).toEqual([on, ...expected, event])
  }
  const log = server.as().records.list('stock_logs', { item: strips })
  // Steps that leave the number of strips alone write no entry. The changes add up to 0, which
  // matches the ten strips at the end.
  expect(log.map((row) => row.quantity_change)).toEqual([-3, -2, 2, 3, -3, 3, -3, 3, -3, 3])
})

test('cancelling and collecting change the state of an order, and undoing restores it', async () => {
  const num = await place('표시', stripLine(1))
  const { records } = server.as()
  // A state other than the usual 2 shows whether an undo restores the old value or sets a fixed
  // one.
  records.change('orders', num, { delivery_status: 5 })
  const state = () => {
    const { delivery_status, rental_status, is_canceled } = records.get('orders', num)!
    return [delivery_status, rental_status, is_canceled]
  }
  await ask('POST /cancelOrder', { orderId: num, cancelReason: '고객 요청' })
  expect(state()).toEqual([6, 3, 1])
  expect((await ask('POST /cancelOrder', { orderId: num })).status).toBe(409)
  await ask('POST /revokeCancelOrder', { orderId: num })
  // Revoking a cancellation brings back the 5 from before.
  expect(state()).toEqual([5, 0, 0])
  await ask('POST /registerReturn', {
    orderId: num,
    products: [{ b_product_id: strips, return_quantity: 1 }],
  })
  expect(state()).toEqual([4, 2, 0])
  await ask('POST /cancelReturnRental', { orderId: num })
  // Undoing a collection sets 2, not the earlier 5.
  expect(state()).toEqual([2, 0, 0])
  await ask(`DELETE /order/${num}`)
})

test('a cancelled order cannot be paused or collected, and a collected one cannot be cancelled', async () => {
  const num = await place('취소와 회수', unitLine('H-1'), unitLine('H-2'))
  const collect = (number: string) =>
    ask('POST /registerReturn', {
      orderId: num,
      products: [{ b_product_id: units[number], return_quantity: 1 }],
    })
  // H-1 is still rented, so this is a partial collection, and its number is needed for the undo
  // below.
  await collect('H-2')
  const returnNum = (await ask(`GET /checkReturnStatus/${num}`)).partialReturns[0].num
  const { records } = server.as()
  const facts = () => {
    const { delivery_status, rental_status, is_canceled } = records.get('orders', num)!
    return [delivery_status, rental_status, is_canceled, ...store('H-1', 'H-2').slice(1)]
  }
  await ask('POST /cancelOrder', { orderId: num })
  // Both devices are in the store: H-2 through its collection, H-1 through the cancellation.
  const cancelled = [6, 3, 1, 'H-1 1 매장', 'H-2 1 매장']
  for (const [on, fields] of [
    ['POST /cancelPartialReturn', { returnNum }],
    ['POST /stopRental', { orderId: num }],
    [
      'POST /registerReturn',
      { orderId: num, products: [{ b_product_id: units['H-1'], return_quantity: 1 }] },
    ],
  ] as const)
    expect([on, (await ask(on, fields)).status, ...facts()]).toEqual([on, 409, ...cancelled])
  await ask('POST /revokeCancelOrder', { orderId: num })
  // With H-2 already back, H-1 is the last device, which turns this into a whole collection.
  await collect('H-1')
  expect((await ask('POST /cancelOrder', { orderId: num })).message).toContain('회수등록을 먼저')
  expect(facts()).toEqual([4, 2, 0, 'H-1 1 매장', 'H-2 1 매장'])
  await ask(`DELETE /order/${num}`)
})

test('the history of a device shows another customer, but not a corrected name', async () => {
  const num = await place('잘못', unitLine('H-1'))
  const events = () =>
    server
      .as()
      .records.list('oxygen_history', { oxy_number: 'H-1', rental_id: num })
      .map(({ history_type, customer_name }) => `${history_type} ${customer_name}`)
  // A new name alone counts as a correction and writes no event. The second request also changes
  // the number, so the device is released by one customer and rented to another.
  await ask(`PUT /order/${num}`, { name: '잘못됨' })
  await ask(`PUT /order/${num}`, { name: '옳음', number: '510101-1000077' })
  // The release carries the corrected name, while the first entry keeps the name from its time.
  expect([events(), store('H-1')[1]]).toEqual([['대여 잘못', '해제 잘못됨', '대여 옳음'], 'H-1 0 옳음'])
  await ask(`DELETE /order/${num}`)
})

test('an order that exceeds the stock is stored with a warning', async () => {
  // Ten strips are there and twelve are ordered: the order goes through, and the stock is reported
  // as -2.
  const { orderId, stockWarnings } = await ask('POST /order', { name: '많이', products: [stripLine(12)] })
  expect(stockWarnings).toEqual([
    { productId: strips, productName: '검사지', before: 10, requested: 12, after: -2 },
  ])
  await ask(`DELETE /order/${orderId}`)
})

test('a unit of another customer is refused with the sentence that the app parses, and nothing changes', async () => {
  // Two orders that once had H-1 are prepared, one cancelled and one collected. Reviving either
  // would need the device that the last customer holds by then.
  const old = await place('첫째', unitLine('H-1'), stripLine(1))
  await ask('POST /cancelOrder', { orderId: old })
  const collected = await place('둘째', unitLine('H-1'))
  await ask('POST /registerReturn', {
    orderId: collected,
    products: [{ b_product_id: units['H-1'], return_quantity: 1 }],
  })
  const other = await place('셋째', stripLine(1))
  const holder = await place('김하늘', unitLine('H-1'), unitLine('H-2'))
  const before = store('H-1', 'H-2')
  // The app reads this sentence, so its exact wording is part of the contract.
  const sentence = (number: string) =>
    `산소발생기(${number})는 이미 김하늘님이 대여 중입니다. (대여기간: 2026-01-01 ~ 2026-01-31)`
  for (const [on, fields, ...numbers] of [
    ['POST /order', { name: '넷째', products: [unitLine('H-1')] }, 'H-1'],
    [`PUT /order/${other}`, { products: [stripLine(5), unitLine('H-1'), unitLine('H-2')] }, 'H-1', 'H-2'],
    ['POST /revokeCancelOrder', { orderId: old }, 'H-1'],
    ['POST /cancelReturnRental', { orderId: collected }, 'H-1'],
  ] as [string, Row, ...string[]][]) {
    const reply = await ask(on, fields)
    expect([on, reply.status, reply.message]).toEqual([on, 409, numbers.map(sentence).join(' ')])
  }
  // Compares strips and holders together, which proves that no refused request was carried out in
  // part.
  expect(store('H-1', 'H-2')).toEqual(before)
  for (const num of [old, collected, other, holder]) await ask(`DELETE /order/${num}`)
})

test('another barcode in the line of a concentrator selects that device', async () => {
  // The line points to the stock item of H-1, but the barcode in it decides which device is
  // rented.
  const written = (number: string) => ({ ...unitLine('H-1'), options: { bcode: [number] } })
  const num = await place('다른 번호', written('H-2'))
  expect(store('H-1', 'H-2').slice(1)).toEqual(['H-1 1 매장', 'H-2 0 다른 번호'])
  await ask(`PUT /order/${num}`, { products: [{ ...unitLine('H-2'), options: { bcode: ['H-1'] } }] })
  expect(store('H-1', 'H-2').slice(1)).toEqual(['H-1 0 다른 번호', 'H-2 1 매장'])
  // A barcode without a registered device is refused with 400, unlike an occupied one with 409.
  const refused = await ask(`PUT /order/${num}`, { products: [written('H-9')] })
  expect([refused.status, refused.message]).toEqual([400, '등록되지 않은 산소발생기입니다. (H-9)'])
  await ask(`DELETE /order/${num}`)
})

test('devices can be collected separately, each collection can be undone, and the last one ends the rental', async () => {
  const num = await place('두 대', unitLine('H-1'), unitLine('M-1'), stripLine(1))
  const collect = (number: string) =>
    ask('POST /registerReturn', {
      orderId: num,
      returnReason: '고장',
      products: [{ product_id: null, b_product_id: units[number], return_quantity: 1 }],
    })
  const facts = () => ask(`GET /checkReturnStatus/${num}`)
  // Counts the inspections stored for M-1. No earlier test collects this device, so the count
  // starts at 0.
  const waiting = () => server.as().records.count('retrieval_inspections', { product_barcode: 'M-1' })

  await collect('M-1')
  const [entry] = (await facts()).partialReturns
  expect(entry).toMatchObject({ productKind: '휴대용', oxyNumber: 'M-1', returnReason: '고장' })
  // The order stays open because H-1 is still rented. The 9 is the stock of strips after one was
  // sold.
  expect([(await facts()).isReturned, waiting(), ...store('H-1', 'M-1')]).toEqual([
    ...[false, 1, 9, 'H-1 0 두 대', 'M-1 1 매장'],
  ])
  const row = (await ask('GET /orders', { search: '두 대' })).orders[0]
  // Both rented devices and the strip make 3, of which 1 has come back. The collected line still
  // counts in the total.
  expect([row.delivery_status, row.total_quantity, row.returned_quantity]).toEqual([2, 3, 1])
  const ended = (await ask('GET /getTerminatedOxygenList')).data
  // One collected device is enough to appear among the ended rentals, marked as partial.
  expect(ended).toMatchObject([{ num, oxy_numbers: 'M-1', oxy_types: '휴대용', is_partial: 1 }])

  await ask('POST /cancelPartialReturn', { returnNum: entry.num })
  // The undo removes the entry and its open inspection, and the device returns to the customer.
  expect([(await facts()).partialReturns, waiting(), store('M-1')[1]]).toEqual([[], 0, 'M-1 0 두 대'])

  await collect('M-1')
  const events: Row[] = (await ask('GET /getOxygenHistory', { oxy_number: 'M-1' })).data
  // Newest first: rented, collected, resumed and collected again.
  expect(events.slice(0, 4).map((event) => event.history_type)).toEqual(['회수', '재개', '회수', '대여'])
  await collect('H-1')
  // The rented devices are collected, sold goods stay with the customer.
  expect([(await facts()).isReturned, ...store('H-1', 'M-1')]).toEqual([true, 9, 'H-1 1 매장', 'M-1 1 매장'])
  const again = (await facts()).partialReturns[0].num
  // The whole order is collected by now, so the earlier partial collection can't be undone on its
  // own.
  expect((await ask('POST /cancelPartialReturn', { returnNum: again })).status).toBe(409)
  await ask('POST /cancelReturnRental', { orderId: num })
  // Only H-1 goes back to the customer. M-1 belongs to its own partial collection, which undoing
  // the whole leaves in place.
  expect(store('H-1', 'M-1')).toEqual([9, 'H-1 0 두 대', 'M-1 1 매장'])
  await ask(`DELETE /order/${num}`)
})

test('returned goods are in stock from their inspection on, and no product is returned twice', async () => {
  const num = await place('반품', stripLine(4))
  const products = [{ id: strips, code: '', quantity: -4 }]
  const request = {
    original_order_id: num,
    return_date: '2026-01-05',
    return_type: 4,
    return_products: products,
  }
  expect((await ask('POST /registerReturnOrders', request)).status).toBe(200)
  const again = await ask('POST /checkReturnStatus', { order_id: num, products: [{ b_product_id: strips }] })
  expect(again).toMatchObject({ hasExistingReturn: true, existingProducts: ['검사지'] })
  // The same product of the same order is already registered as returned.
  expect((await ask('POST /registerReturnOrders', request)).status).toBe(409)
  expect((await ask('POST /registerReturnOrders', { ...request, original_order_id: 99999 })).status).toBe(404)

  const [row] = (await ask('GET /getReturnOrders', { returnSearch: '반품' })).data
  expect(row).toMatchObject({ original_order_name: '반품', product_names: '검사지', total_quantity: -4 })
  expect(row.return_order_id).toBeGreaterThan(num)
  // Starts with 6, since four of ten strips are sold and the registered return alone adds nothing.
  const stock = [store()[0]]
  for (const return_status of [2, 3, 4, 1]) {
    await ask('POST /changeReturnOrderStatus', { return_order_id: row.return_order_id, return_status })
    stock.push(store()[0])
  }
  // States 3 and 4 count the goods as in stock, 1 and 2 don't. Going back from 4 to 1 takes the
  // four strips out again.
  expect(stock).toEqual([6, 6, 10, 10, 6])

  // A return can be deleted and restored like an order.
  await ask('POST /changeReturnOrderStatus', { return_order_id: row.return_order_id, return_status: 4 })
  await ask(`DELETE /order/${row.return_order_id}`)
  // Deleting a return in state 4 removes its goods from the stock, and restoring it brings them
  // back.
  expect([store()[0], (await ask('GET /getReturnOrders')).data]).toEqual([6, []])
  const trash: Row[] = (await ask('GET /orderTrash')).data
  expect(trash.find(({ num }) => num === row.return_order_id)).toMatchObject({ order_type: '반품' })
  await ask(`PUT /orderRestore/${row.return_order_id}`)
  expect([store()[0], (await ask('GET /getReturnOrders')).data.length]).toEqual([10, 1])

  // A return is hidden while its order is in the trash.
  await ask(`DELETE /order/${num}`)
  expect((await ask('GET /getReturnOrders')).data).toEqual([])
  await ask(`PUT /orderRestore/${num}`)

  // Returned goods are not added to the stock again when the order is collected.
  await ask(`PUT /order/${num}`, { products: [stripLine(3)] })
  await ask('POST /registerReturn', {
    orderId: num,
    products: [{ b_product_id: strips, return_quantity: 3 }],
  })
  // Ten is the whole stock, so the four returned strips and the three collected ones aren't both
  // added.
  expect(store()[0]).toBe(10)
  await ask('POST /cancelReturnRental', { orderId: num })

  await ask(`DELETE /cancelReturnOrder/${row.return_order_id}`)
  expect((await ask('GET /getReturnOrders')).data).toEqual([])
  await ask(`DELETE /order/${num}`)
})

test('a concentrator that the customer sends back is in the store and with nobody else', async () => {
  const num = await place('기기 반품', unitLine('H-1'))
  const request = { original_order_id: num, return_products: [{ id: units['H-1'], quantity: -1 }] }
  await ask('POST /registerReturnOrders', request)
  const [{ return_order_id }] = (await ask('GET /getReturnOrders', { returnSearch: '기기 반품' })).data
  const step = (return_status: number) =>
    ask('POST /changeReturnOrderStatus', { return_order_id, return_status })
  // State 3 puts the device back in the store and logs it as collected.
  await step(3)
  expect([...store('H-1').slice(1), lastEvent('H-1')]).toEqual(['H-1 1 매장', '회수'])
  const next = await place('다음 고객', unitLine('H-1'))
  // Going back to state 1 would give the device to the first customer again, but another one rents
  // it now.
  expect((await step(1)).status).toBe(409)
  await ask(`DELETE /order/${next}`)
  // Once the other order is gone, the same step succeeds and the rental resumes.
  await step(1)
  expect([...store('H-1').slice(1), lastEvent('H-1')]).toEqual(['H-1 0 기기 반품', '재개'])
  await ask(`DELETE /order/${num}`)
})

test('a repair shows its products with prices and stock', async () => {
  const num = await place('수리', { ...stripLine(1), buyprice: 15_000 })
  // The supply price and location are set on the stock item, the purchase price of 15,000 only on
  // the order line. The repair has to combine both sources.
  server.as().records.change('stock_items', strips, { price3: 9000, location: '나-2' })
  const products = [{ id: strips, quantity: 1, as_reason: '불량' }]
  await ask('POST /registerAsOrders', { order_id: num, as_start_date: '2026-01-05', products })
  const [repair] = (await ask('GET /getAsOrders', { asSearch: '수리' })).data
  expect(repair.products).toMatchObject([
    { name3: '검사지', buyprice: 15_000, supplyprice: 9000, stock_quantity: store()[0], location: '나-2' },
  ])
  await ask(`DELETE /order/${num}`)
})
