/*
 * Tests the order routes on one server that all tests share. Orders are placed with `placeOrder`
 * or over HTTP and then checked through the routes' answers and the stored records. `beforeAll`
 * registers the devices H-1 and M-1 once, and several tests rent them in turn. Tests that put a
 * device on an order therefore end by deleting that order, which returns the device for the next
 * one. They rely on running one after another, in the order of the file.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { registerUnit } from '../effects'
import { startForTest, type TestServer } from '../testing/server'
import { placeOrder } from './order'

let server: TestServer
/**
 * Numbers of the stock items, by device number, plus `strips`. Filled in `beforeAll`, so only code
 * that runs inside tests can read it.
 */
const items: Record<string, number> = {}

beforeAll(async () => {
  server = await startForTest()
  const scope = server.as()
  for (const [number, kind] of [
    ['H-1', '가정용'],
    ['M-1', '휴대용'],
  ] as const) {
    registerUnit(scope, { number, name: `${kind} 발생기`, kind })
    items[number] = scope.records.first('stock_items', { bcode: number })!.num
  }
  // Not created here: the test server has to start with this item.
  items.strips = scope.records.first('stock_items', { icode: 'DM0001' })!.num
})
afterAll(() => server.close())

const ask = async (on: string, fields: Row = {}) => {
  const { status, body } = await server.ask(on, fields, 'admin')
  return { status, ...body }
}
const unitLine = (number: string) => ({
  id: items[number],
  quantity: 1,
  selected_target: '대여',
  options: { bcode: [number] },
})
const place = (fields: Row, ...lines: Row[]) => placeOrder(server.as(), fields, lines).order.num as number
const claimsOf = (order_id: number) =>
  server
    .as()
    .records.list('oxygen_claims', { order_id })
    .map((claim) => `${claim.receipt_type} ${claim.status}`)

// Has to run first: the query without days and the count of 4 cover every order outside the trash,
// and some later tests leave theirs behind.
test('the list filters, sorts and counts orders', async () => {
  const orders: [Row, Row?][] = [
    [{ name: '가람', orderdate: '2025-01-03', phone1: '01011112222', manager: '한지우', delivery_status: 1 }],
    [{ name: '나래', orderdate: '2025-01-01', rental_type: 'a', centername: '새솔의원', delivery_method: 2 }],
    [
      { name: '다솜', orderdate: '2025-01-02', number: '650101-1000000' },
      { id: items.strips, quantity: 2 },
    ],
    [{ name: '라온', orderdate: '2025-02-01', number: 'L0026351532' }],
    [{ name: '마루', orderdate: '2025-01-02' }],
  ]
  const nums = orders.map(([order, line]) => place(order, ...(line ? [line] : [])))
  // 마루 goes to the trash, so it is in none of the results below, although its day is in January.
  await ask(`DELETE /order/${nums[4]}`)
  const january = { sdate: '20250101', edate: '20250131' }
  // The names are in the expected order: latest day first unless a sort key is given. The search
  // 010-1111 becomes 0101111, which is in 01011112222; L0026351532 has a letter and is searched as
  // typed. Page 2 with one order per page skips one row of the first result and shows 가람.
  const cases: [Row, string][] = [
    [{}, '라온 가람 다솜 나래'],
    [january, '가람 다솜 나래'],
    [{ ...january, sort_key: 'name', sort_dir: 'desc' }, '다솜 나래 가람'],
    [{ startDate: '2025-02-01', endDate: '2025-02-28' }, '라온'],
    [{ search: '010-1111' }, '가람'],
    [{ search: '650101-1' }, '다솜'],
    [{ search: 'L0026351532' }, '라온'],
    [{ search: '검사지' }, '다솜'],
    [{ orderType: 'assistance,diabetes' }, '다솜 나래'],
    [{ orderType: 'normal', delivery_status: '1,5' }, '가람'],
    [{ centerName: '새솔', delivery_method: '2' }, '나래'],
    [{ manager: '없음,한지우' }, '가람'],
    [{ barcode: '8800000000011', name3: '검사지' }, '다솜'],
    [{ contentsSize: 1, page: 2 }, '가람'],
    [{ search: "' or 1=1 --" }, ''],
  ]
  for (const [query, names] of cases) {
    const { orders } = await ask('GET /orders', query)
    // The query is part of both sides, so that a failure shows which case it was.
    expect([query, orders.map((row: Row) => row.order_name).join(' ')]).toEqual([query, names])
  }
  const page = await ask('GET /orders', { ...january, contentsSize: 2 })
  expect([page.totalOrders, page.totalPages]).toEqual([3, 2])
  // `status_cnt` is the number of all orders in the range.
  const found = await ask('GET /orders', { ...january, search: '검사지' })
  // One order matches the search, three are in January, and four are outside the trash.
  expect([found.totalOrders, found.status_cnt, (await ask('GET /orderStatusCounts')).status_cnt]).toEqual([
    1,
    [3],
    [4],
  ])
  expect((await ask('GET /orderTrash')).data).toMatchObject([{ order_name: '마루', order_type: '구입' }])
  for (const num of nums.slice(0, 4)) await ask(`DELETE /order/${num}`)
})

test('an order that is sent twice with the same key is stored once', async () => {
  const order = { name: '한결', order_key: 'k-1', products: [{ id: items.strips, quantity: 1 }] }
  const first = await ask('POST /order', order)
  // The second request differs in its name, which must not reach the stored order: a known key
  // gives back the first order and isn't an edit.
  const again = await ask('POST /order', { ...order, name: '다른 이름' })
  expect(again).toMatchObject({ orderId: first.orderId, existing: true })
  const { order: stored } = await ask(`GET /orderDetail/${first.orderId}`)
  expect(stored).toMatchObject({ name: '한결', order_key: 'k-1' })
  await ask(`DELETE /order/${first.orderId}`)
})

test('an edited order keeps the fields that its screen does not send back', async () => {
  const { id: set } = server.as().records.add('product_sets', {
    name: '입원 세트',
    categories: [{ id: 1, category: '병원용품', name: '기저귀', quantity: 2, price: 5000 }],
  })
  const num = place(
    { name: '수정', comment: '첫 메모', payment: '카드' },
    {
      isCatalogItem: true,
      catalogNum: 'K-1',
      catalogName: '거즈',
      catalogSourceUrl: 'https://shop',
      option: 'L',
    },
    { product_set_id: set, set_item_id: '1', isSetItem: true, quantity: 2 },
    { id: items.strips, quantity: 1, buyprice: 100 },
  )
  // With the set gone, `setItem` finds no name and no items. The expected `set_name` and
  // `set_items` can only come from the copies made when the order was placed.
  await ask(`DELETE /deleteSet/${set}`)
  // Apart from the name, the fields above `products` must be ignored: `orderdate` is null,
  // `comment` is a list instead of text, and `is_canceled` is protected. The option changes from L
  // to XL, so the line is paired by `isAlike` and keeps its `catalogName`, which isn't sent.
  const edited = {
    name: '수정됨',
    orderdate: null,
    comment: [{ num: 1, text: '메모 목록' }],
    is_canceled: 1,
    products: [
      { id: null, isCatalogItem: true, catalogNum: 'K-1', option: 'XL', quantity: 3 },
      { id: null, product_set_id: set, set_item_id: '1', quantity: 2 },
      { id: items.strips, quantity: 4, buyprice: 90 },
    ],
  }
  await ask(`PUT /order/${num}`, edited)
  const { order, products } = await ask(`GET /orderDetail/${num}`)
  expect(order).toMatchObject({ name: '수정됨', comment: '첫 메모', payment: '카드', is_canceled: 0 })
  expect(order.orderdate).toMatch(/^\d{4}-/)
  expect(products).toMatchObject([
    { catalogName: '거즈', catalogSourceUrl: 'https://shop', catalog_option: 'XL', quantity: 3 },
    { set_name: '입원 세트', name2: '기저귀', set_items: [{ name: '기저귀' }] },
    { b_product_id: items.strips, name: '당뇨용품', quantity: 4, buyprice: 90, location: '나-2' },
  ])
  await ask(`DELETE /order/${num}`)
})

test('the return of a shop’s item is found by its number, and registered once', async () => {
  // 10_000_007 lies just above the range of own items, so `ownItem` doesn't accept it, although
  // the check below sends it as `b_product_id`.
  const num = place({ name: '반품' }, { isCatalogItem: true, catalogNum: 10_000_007, catalogName: '거즈' })
  const products = [{ code: '', b_product_id: 10_000_007 }]
  const known = async () =>
    (await ask('POST /checkReturnStatus', { order_id: num, products })).hasExistingReturn
  const before = await known()
  const item = { id: 10_000_007, isCatalogItem: true, catalogNum: 10_000_007, quantity: -1 }
  await ask('POST /registerReturnOrders', { original_order_id: num, return_products: [item] })
  expect([before, await known()]).toEqual([false, true])
})

test('items of a set are returned and repaired separately, each one once', async () => {
  const set = { product_set_id: 7, isSetItem: true }
  const [diapers, gloves] = [
    { ...set, set_item_id: '1', name2: '기저귀' },
    { ...set, set_item_id: '2', name2: '장갑' },
  ]
  const num = place({ name: '세트 반품' }, diapers, gloves)
  const giveBack = async (item: object) =>
    (await ask('POST /registerReturnOrders', { original_order_id: num, return_products: [item] })).status
  // The calls in the list run one after another, so the second return of the diapers meets the
  // first one. The gloves have the same set number and must still pass.
  expect([await giveBack(diapers), await giveBack(diapers), await giveBack(gloves)]).toEqual([200, 409, 200])
  // A repair is sent without `set_item_id`, so only `name2` tells the two items apart.
  const repair = async ({ name2 }: typeof diapers) =>
    (await ask('POST /registerAsOrders', { order_id: num, products: [{ id: 7, code: '', name2 }] })).status
  expect([await repair(diapers), await repair(diapers), await repair(gloves)]).toEqual([200, 409, 200])
})

test('an edit can neither remove nor restore a collected line', async () => {
  const num = place({ name: '회수 품목' }, unitLine('H-1'), unitLine('M-1'))
  await ask('POST /registerReturn', {
    orderId: num,
    products: [{ b_product_id: items['H-1'], return_quantity: 1 }],
  })
  // H-1 is stored with -1 by now. Sent with 1 it pairs with no stored line, the collected line is
  // left over, and `writeLines` refuses.
  const back = await ask(`PUT /order/${num}`, { products: [unitLine('H-1'), unitLine('M-1')] })
  expect([back.status, back.message]).toEqual([409, expect.stringContaining('[회수취소]')])
  const { products } = await ask(`GET /orderDetail/${num}`)
  // Lines as they were read carry the -1 and are accepted. Their `id` is the line's own, but
  // `itemOf` prefers `b_product_id`.
  expect((await ask(`PUT /order/${num}`, { products })).status).toBe(200)
  expect((await ask(`GET /orderDetail/${num}`)).products).toMatchObject([{ quantity: -1 }, { quantity: 1 }])
  await ask(`DELETE /order/${num}`)
})

test('the portable unit can move to a separate order and back, together with its claims', async () => {
  const { records, files } = server.as()
  const customer = { name: '김하늘', number: '520314-2000001', rental_type: 'o', address: '수원' }
  const num = place(customer, unitLine('H-1'), unitLine('M-1'))
  const units = { home_oxygen_number: 'H-1', mobile_oxygen_number: 'M-1' }
  // One claim per month, from January to March: the first can still change, the second is in
  // progress, the third is complete. So a split narrows the first, counts the second as pending
  // and leaves the third uncounted.
  const claims = ['청구정보저장', '청구등록', '청구완료'].map((status, month) =>
    records.add('oxygen_claims', {
      order_id: num,
      receipt_type: '동시접수',
      status,
      ...units,
      home_start_date: `2026-0${month + 1}-01`,
      mobile_start_date: `2026-0${month + 1}-01`,
      home_end_date: `2026-0${month + 1}-28`,
      mobile_end_date: `2026-0${month + 1}-28`,
    }),
  )
  records.add('claim_groups', { oxygen_data_id: claims[0].num, group_type: 'monthly' })
  files.store(
    { name: '처방전.pdf', bytes: Buffer.from('%PDF-1.4') },
    { kind: 'order', owner: num, tag: '처방전' },
  )

  const productIds = [{ b_product_id: items['M-1'], product_id: null, name2: '휴대용' }]
  const split = await ask('POST /separateClaim', { oxygenDataId: claims[0].num, productIds })
  const { orderId, ...counts } = split.data
  expect(counts).toMatchObject({ narrowedClaimCount: 1, keptPendingCombinedCount: 1 })
  expect(claimsOf(num)).toEqual(['가정용 청구정보저장', '동시접수 청구등록', '동시접수 청구완료'])
  expect(claimsOf(orderId)).toEqual(['휴대용 청구정보저장'])
  const portable = records.first('oxygen_claims', { order_id: orderId })!
  expect(portable).toMatchObject({ home_oxygen_number: null, mobile_oxygen_number: 'M-1' })
  expect(records.count('claim_groups', { oxygen_data_id: portable.num })).toBe(1)
  expect(files.list('order', orderId)).toMatchObject([{ name: '처방전.pdf', tag: '처방전' }])
  // The device record has to follow the portable line to the new order, and back on merging.
  const holder = () => records.first('oxygen_devices', { oxy_number: 'M-1' })!.order_id
  expect([holder(), records.get('orders', num)!.b_name2]).toEqual([orderId, '가정용'])
  // The portable line has left the order, so there is nothing to split a second time.
  const last = await ask('POST /separateClaim', { oxygenDataId: claims[0].num, productIds })
  expect([last.status, last.message]).toEqual([400, '분리할 휴대용 품목이 없습니다.'])

  // Of two claims for the same days, the one at the later stage stays.
  const { num: _, ...twin } = claims[1]
  // The twin is at index 1 of `openStages`, while the claim in progress counts as 3, so the merge
  // removes the twin.
  records.add('oxygen_claims', { ...twin, order_id: orderId, status: '환자등록' })
  // Has the customer's name but another number, and must not be merged.
  const stranger = place({ ...customer, number: '1' }, {})
  records.change('orders', stranger, { rental_type: 'o' })
  const refused = await ask('POST /mergeOrders', { targetOrderId: num, sourceOrderIds: [stranger] })
  expect(refused.status).toBe(400)
  const merged = await ask('POST /mergeOrders', { targetOrderId: num, sourceOrderIds: [orderId] })
  expect(merged.data).toMatchObject({ removedDuplicateClaimCount: 1, keptOverlapClaimCount: 0 })
  expect([holder(), records.get('orders', num)!.b_name2]).toEqual([num, '가정용,휴대용'])
  // Merging doesn't join the halves of the January claim again: they stay two claims.
  expect(claimsOf(num).sort()).toEqual([
    ...['가정용 청구정보저장', '동시접수 청구등록', '동시접수 청구완료', '휴대용 청구정보저장'],
  ])
  expect((await ask(`GET /orderDetail/${orderId}`)).status).toBe(404)
  for (const order of [num, stranger]) await ask(`DELETE /order/${order}`)
})

test('splitting and merging lose no documents, cards or claims', async () => {
  const { records } = server.as()
  const customer = { name: '김하늘', number: '520314-2000001', rental_type: 'o' }
  const home = place(customer, unitLine('H-1'), unitLine('M-1'))
  // Belongs to the original order only: the split must not copy the invoice, and the merge must
  // not lose it.
  records.change('orders', home, { tax_invoice: 'T-1', mgt_key: 'K-1' })
  const card = records.add('care_cards', { patient_id: home, device_number: 'M-1' }).num
  const claim = { order_id: home, receipt_type: '동시접수', home_start_date: '2026-01-01' }
  const { num: oxygenDataId } = records.add('oxygen_claims', claim)
  records.add('claim_suspensions', { order_id: home, action: '중지' })

  const productIds = [{ b_product_id: items['M-1'] }]
  const { orderId: portable } = (await ask('POST /separateClaim', { oxygenDataId, productIds })).data
  expect(records.get('orders', portable)!.tax_invoice).toBeUndefined()
  expect(records.count('claim_suspensions', { order_id: portable })).toBe(1)
  expect(records.get('care_cards', card)!.patient_id).toBe(portable)

  // Both claims for the same days have documents.
  for (const order_id of [home, portable])
    records.add('oxygen_claims', { ...claim, order_id, tax_invoice: `T-${order_id}` })
  // Two portable devices for the same days.
  const days = { receipt_type: '휴대용', mobile_start_date: '2026-02-01' }
  records.add('oxygen_claims', { ...days, order_id: home, mobile_oxygen_number: 'M-1' })
  // Different device numbers make these two claims distinct, and without end dates they overlap.
  // Together with the pair above, whose documents protect both claims, that gives 2 overlaps and
  // no removal.
  records.add('oxygen_claims', { ...days, order_id: portable, mobile_oxygen_number: 'M-2' })
  records.add('order_payments', { order_id: portable, payment_amount: 1000 })
  const merge = (targetOrderId: number, source: number) =>
    ask('POST /mergeOrders', { targetOrderId, sourceOrderIds: [source] })
  // The direction matters: this one is refused, and the merge below still needs both orders as
  // they were.
  expect((await merge(portable, home)).status).toBe(409)
  expect((await merge(home, portable)).data).toMatchObject({
    removedDuplicateClaimCount: 0,
    keptOverlapClaimCount: 2,
  })
  expect(records.get('care_cards', card)!.patient_id).toBe(home)
  expect(records.count('order_payments', { order_id: home })).toBe(1)
  expect(records.get('orders', home)!.tax_invoice).toBe('T-1')
  await ask(`DELETE /order/${home}`)
})

test('a rental can be changed from insured to private and back', async () => {
  const num = place({ name: '전환', rental_type: 'o' }, unitLine('H-1'))
  const facts = async () => {
    const { hasOxygenGenerator, hasRentalProduct } = await ask(`GET /orderType/${num}`)
    const unit = server.as().records.first('oxygen_devices', { oxy_number: 'H-1' })!
    return [hasOxygenGenerator, hasRentalProduct, unit.oxy_rental_status]
  }
  expect(await facts()).toEqual([true, true, '1'])
  await ask(`PUT /order/${num}/convertToRental`)
  expect(await facts()).toEqual([false, true, '2'])
  expect((await ask(`PUT /order/${num}/convertToRental`)).status).toBe(409)
  await ask(`PUT /order/${num}/convertToOxygen`)
  expect(await facts()).toEqual([true, true, '1'])
  await ask(`DELETE /order/${num}`)
})

test('the list shows the newest memo', async () => {
  const num = place({ name: '메모' })
  const comment = async () => (await ask(`GET /orderDetail/${num}`)).order.comment
  const { data } = await ask(`POST /comment/${num}`, { text: '하나' })
  await ask(`POST /comment/${num}`, { text: '둘' })
  expect(await comment()).toBe('둘')
  // Assumes that the second memo got the next number, which holds as long as nothing else adds a
  // memo in between.
  await ask(`DELETE /comment/${num}/${data.num + 1}`)
  expect(await comment()).toBe('하나')
})

test('a manufacturer sees the orders of all companies for its goods, and marks only its own as paid', async () => {
  const scope = server.as()
  const bed = scope.records.add('stock_items', { name3: '전동침대', company: '다온침대', quantity: 5 }).num
  const line = { id: bed, quantity: 2, buyprice: 500_000 }
  // Only the bed is the manufacturer's: 2 × 500_000 gives the amount of 1_000_000, and the strips
  // on the same order don't count. The next order has `delivery_method` 1 instead of 3 and must
  // not be listed; `toMatchObject` also compares the length of a list.
  const num = place({ name: '물류', phone1: '01000007777', delivery_method: 3 }, line, { id: items.strips })
  place({ name: '내방', delivery_method: 1 }, line)
  const orders = async (account: string, fields: Row = {}) =>
    (await server.ask('GET /partner/orders', fields, account)).body.data
  const { orders: rows, summary } = await orders('maker')
  expect(rows).toMatchObject([{ num, item_name: '전동침대', total_quantity: 2, total_amount: 1_000_000 }])
  expect(summary).toMatchObject({ wait: 1, canceled: 0, todayAmount: 1_000_000 })
  expect((await orders('operator', { manufacturerCompanykey: 3 })).orders).toHaveLength(1)
  expect((await orders('maker', { search: '010-0000-7777' })).orders).toHaveLength(1)
  expect((await orders('admin2')).orders).toEqual([])
  const mark = (account: string) =>
    server.ask(`POST /partner/orders/${num}/depositCheck`, { depositDone: true }, account)
  expect([(await mark('admin2')).status, (await mark('maker')).status]).toEqual([404, 200])
  expect((await orders('maker')).orders[0].deposit_done).toBe(1)

  // The amount of today does not depend on the listed days.
  const earlier = await orders('maker', { startDate: '2020-01-01', endDate: '2020-01-31' })
  // The order was placed without a day, so `placeOrder` dated it today: outside January 2020, yet
  // part of `todayAmount`.
  expect(earlier).toMatchObject({ orders: [], summary: { wait: 0, totalAmount: 0, todayAmount: 1_000_000 } })

  // Guests of the operator see its own records, not those of all companies.
  scope.allRecords.add('company_shares', { requester: 43, target: 32, status: 'approved' })
  // The token is passed where other calls pass the account name, so the same helpers ask as the
  // guest.
  const guest = (await server.ask('POST /switchCompany', { targetCompanyKey: 32 }, 'staff')).body.token
  expect((await orders(guest)).orders).toEqual([])
  expect((await mark(guest)).status).toBe(404)
})
