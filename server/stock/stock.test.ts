/*
 * Tests the stock routes against one test server that is started once and shared by the tests, so
 * records added by one test are still there for the next. Requests go through `ask` as the admin
 * account, while `add` and `stored` bypass the routes to prepare and inspect records directly.
 * Because of the shared records, tests use their own names, barcodes or location prefixes, or
 * compare a count with one read beforehand.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { moveStock, registerUnit } from '../effects'
import { placeholderPicture } from '../sites/placeholder-picture'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

/**
 * The body is spread next to the HTTP status, so a `status` field in a body would hide the real
 * one. A body that is a list would lose its array form here, which is why the insured list is
 * requested with server.ask.
 */
const ask = async (on: string, fields: Row | FormData = {}) => {
  const { status, body } = await server.ask(on, fields, 'admin')
  return { status, ...body }
}
/**
 * Adds an item without a request and returns its number. Fields that are not given fall back to
 * the table's defaults, such as '낱개' for the type.
 */
const add = (fields: Row) =>
  server.as().records.add('stock_items', { name3: '품목', ...fields }).num as number
const stored = (num: number) => server.as().records.get('stock_items', num)!

// [boxes, pieces per box, loose pieces], movement, remaining [boxes, loose pieces], total in pieces.
test.each<[number[], { change: number; pieces?: number }, number[], number]>([
  [[3, 10, 4], { change: -1 }, [2, 4], 24],
  [[3, 10, 4], { change: 0, pieces: -3 }, [3, 1], 31],
  [[3, 10, 4], { change: 0, pieces: -6 }, [2, 8], 28],
  [[3, 10, 4], { change: 0, pieces: -25 }, [0, 9], 9],
  [[5, 0, 4], { change: -2 }, [3, 4], 7],
])('%j boxes, %j: %j', ([quantity, pieces_per_box, piece_quantity], move, left, all) => {
  // `change` counts boxes and `pieces` counts single pieces. When the loose pieces run out, boxes
  // are opened: 3 boxes of 10 and 4 loose are 34 pieces, less 6 leaves 28, stored as 2 boxes and 8
  // loose. With 0 pieces per box, a box counts as one piece, so 3 boxes and 4 loose make 7.
  const num = add({ type: '박스', quantity, pieces_per_box, piece_quantity })
  moveStock(server.as(), num, { ...move, reason: '주문' })
  const item = stored(num)
  expect([[item.quantity, item.piece_quantity], item.all_quantity]).toEqual([left, all])
})

test('a changed quantity is logged as an adjustment, a changed safety stock is not', async () => {
  const num = add({ type: '박스', quantity: 2, pieces_per_box: 10 })
  // Other tests may have logged adjustments today, so only the difference to this count is
  // checked.
  const before = (await ask('GET /getRecentStockLogs', { limit: 20 })).data.todaySummary.adjustCount
  // Going from 2 to 5 boxes of 10 adds 30 pieces. The safety stock changes no quantity. Going from
  // 10 to 12 pieces per box adds 5 * 2 = 10 pieces, although the number of boxes stays the same.
  for (const fields of [{ quantity: 5 }, { safety: 60 }, { pieces_per_box: 12 }]) {
    await ask('POST /updateProductQuantities', { productId: num, ...fields })
  }
  const { todaySummary, logs } = (await ask('GET /getRecentStockLogs', { limit: 2 })).data
  expect(todaySummary.adjustCount).toBe(before + 2)
  // The latest log comes first, so the 10 pieces of the last request precede the 30 of the first.
  expect(logs).toMatchObject([
    { changeType: 'stock_adjustment', quantityChange: 10 },
    { changeType: 'stock_adjustment', quantityChange: 30 },
  ])
  // The stock is now 5 * 12 = 60 pieces, equal to the safety stock. The item must already be
  // listed at equality, not only below it.
  const short = (await ask('GET /getSafetyStock')).items
  expect(short.find((item: Row) => item.num === num)).toMatchObject({ all_quantity: 60, safety: 60 })
})

test('an item is registered with its image, and a change keeps fields that are not sent', async () => {
  const form = new FormData()
  const fields = {
    name3: '거즈',
    bcode: '111',
    price: '1500',
    price2: '',
    quantity: '7',
    hashtags: '["소독,멸균"]',
  }
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  form.append('image', new Blob([new Uint8Array(placeholderPicture)]), 'gauze.png')
  const { status, data } = await ask('POST /registerProducts', form)
  // A form sends text only, so the prices and the quantity must come back as numbers, with the
  // empty price2 as 0.
  expect([status, data.price, data.price2, data.quantity]).toEqual([201, 1500, 0, 7])

  // `buyprice` is another name for `price`, and here it is empty. It must not overwrite the 1800
  // sent as `price`.
  await ask(`POST /updateProducts/${data.num}`, {
    name3: '멸균 거즈',
    buyprice: '',
    price: '1800',
    location: '가-2',
  })
  const [item] = (await ask('POST /getProducts', { page: 1, search: '멸균' })).contentsList
  // Quantity, barcode and hashtags were not part of the change and must survive it. The hashtags
  // were sent as a JSON list with one text, which is split at the comma into two tags.
  expect(item).toMatchObject({ price: 1800, quantity: 7, bcode: '111', hashtags: ['소독', '멸균'] })
  expect((await fetch(item.imageUrl)).status).toBe(200)
  // The three names of order lines end up in price, price2 and price3, and the location from the
  // earlier change stays.
  await ask('POST /productPriceUpdate', { b_product_id: data.num, buyprice: 1, rentprice: 2, supplyprice: 3 })
  expect(stored(data.num)).toMatchObject({ price: 1, price2: 2, price3: 3, location: '가-2' })
})

test('a barcode belongs to one item', async () => {
  const [one, other] = [add({ name3: '하나', bcode: 'B-1' }), add({ name3: '둘', bcode: 'B-2' })]
  const put = (b_item_id: number, bcode: string, force = false) =>
    ask('POST /productCodeInsert', { b_item_id, bcode, force }).then(({ status }) => status)
  // The calls run in this order. B-1 belongs to the first item, so even `force` is refused. B-3 is
  // free, but the item already has B-2, so replacing it needs `force`.
  expect([await put(other, 'B-1', true), await put(other, 'B-3'), await put(other, 'B-3', true)]).toEqual([
    ...[409, 409, 200],
  ])
  // The replaced barcode must no longer lead to the item.
  expect((await ask('POST /searchProductByBarcode', { barcode: 'B-2' })).status).toBe(404)
  expect((await ask('POST /ProductCodeMapping', { bcode: 'B-3' })).data.products).toMatchObject([
    { num: other },
  ])
  expect((await ask('POST /productCodeDelete', { b_item_id: one, bcode: 'B-1' })).status).toBe(200)
  expect(stored(one).bcode).toBe('')
})

test('a concentrator with a new barcode stays the same device', async () => {
  registerUnit(server.as(), { number: 'Z-1', name: '발생기', kind: '가정용' })
  registerUnit(server.as(), { number: 'Z-2', name: '발생기', kind: '가정용' })
  const { records } = server.as()
  // registerUnit also creates a stock item that has the unit's number as its barcode, which is how
  // the item is found here.
  const { num } = records.first('stock_items', { bcode: 'Z-1' })!
  // Gives each unit as its number and its current holder. A unit that is not rented out shows
  // '매장'.
  const holder = async () =>
    (await ask('GET /getOxygenList', { search: 'Z-' })).data.map(
      (unit: Row) => `${unit.oxy_number} ${unit.oxy_rental_name}`,
    )
  const line = { id: num, quantity: 1, selected_target: '대여', options: { bcode: ['Z-1'] } }
  const { orderId } = await ask('POST /order', { name: '번호', products: [line] })
  // The order was placed with Z-1. After the barcode changes, the device must appear as Z-3 and
  // still be held by the same order.
  await ask(`POST /updateProducts/${num}`, { name3: '발생기', bcode: 'Z-3' })
  expect(await holder()).toEqual(['Z-3 번호', 'Z-2 매장'])
  const set = { b_item_id: num, force: true }
  // `force` replaces the item's own barcode, but neither takes the number of another device nor
  // removes the barcode of this one.
  expect((await ask('POST /productCodeInsert', { ...set, bcode: 'Z-2' })).status).toBe(409)
  expect((await ask('POST /productCodeDelete', { ...set, bcode: 'Z-3' })).status).toBe(409)
  await ask('POST /productCodeInsert', { ...set, bcode: 'Z-4' })
  // The item cannot be deleted while its device is rented out. Once the order is deleted, the unit
  // is back in the store with quantity 1 and the same deletion takes effect.
  expect((await ask('POST /deleteProducts', { productId: num })).status).toBe(409)
  await ask(`DELETE /order/${orderId}`)
  expect([await holder(), stored(num)]).toMatchObject([
    ['Z-4 매장', 'Z-2 매장'],
    { bcode: 'Z-4', quantity: 1 },
  ])
  await ask('POST /deleteProducts', { productId: num })
  expect(await holder()).toEqual(['Z-2 매장'])
})

test('renaming a category also changes its items, and names are unique', async () => {
  // The name is sent with a trailing space, but the item below stores it without one. The rename
  // reaches that item only if the space was dropped when the category was created.
  const made = await ask('POST /createCategory', { category1_name: '보호대 ', category2_name: '무릎' })
  const num = add({ name0: '보호대', name1: '무릎' })
  // Has the same second-level name under a different first level, so the rename below must leave
  // it alone.
  const stranger = add({ name0: '기타', name1: '무릎' })
  const rename = (category_level: number, category_id: number, new_name: string) =>
    ask('PUT /updateCategory', { category_level, category_id, new_name }).then(({ status }) => status)
  expect(await rename(1, made.category1Id, '보호대·교정')).toBe(200)
  // The first level has been renamed by now, so this finds the item only if its name0 was changed
  // too.
  expect(await rename(2, made.category2Id, '무릎 보호대')).toBe(200)
  expect(await rename(2, made.category2Id, '혈당측정')).toBe(409)
  expect([stored(num).name0, stored(num).name1, stored(stranger).name1]).toEqual([
    ...['보호대·교정', '무릎 보호대', '무릎'],
  ])
  const again = { category1_name: '당뇨용품', category2_name: '무릎 보호대' }
  expect((await ask('POST /createCategory', again)).status).toBe(409)
  // Deleting the first level must also delete the second level below it.
  await ask('DELETE /deleteCategory', { category_level: 1, category_id: made.category1Id })
  expect((await ask('GET /checkCategory', { category_level: 2, category_name: '무릎 보호대' })).exists).toBe(
    false,
  )
})

test('the picker offers own stock, sets, the insured list and the shops', async () => {
  // Insured products and shop items are in tables shared by the companies, so they are added
  // through allRecords.
  const { allRecords } = server.as()
  allRecords.add('insured_products', {
    pitem: '이동욕조',
    pname: '접이식 욕조',
    pcode: 'B1',
    buy_price: 50_000,
  })
  // The repeated category shows that the category list has no duplicates, while the product list
  // still counts both items.
  for (const category of ['소모품', '소모품', '침구']) {
    allRecords.add('catalogue_items', { source: 'kaha', category, name: `${category} 상품`, shop_price: 900 })
  }
  const lines = [{ category: '병원용품', name: '기저귀', quantity: '2', price: '5000' }]
  await ask('POST /createSet', { name: '입원 세트', categories: lines })
  const groups = (await ask('GET /getAllProducts', { search: '' })).data.b_productlist
  const set = groups.flatMap((group: Row) => group.products).find((row: Row) => row.isSet)
  // The total is 2 * 5000, calculated from texts. The line was sent without an id and got 1 when
  // the set was created.
  expect(set).toMatchObject({
    set_name: '입원 세트',
    total_price: 10_000,
    set_items: [{ id: 1, name: '기저귀' }],
  })
  // A button for a category searches for its name.
  const found = (await ask('GET /getAllProducts', { search: '당뇨용품' })).data.b_productlist[0].products
  expect(found).toMatchObject([{ icode: 'DM0001', buyprice: 15_000, stock_quantity: 120 }])
  const insured = (await server.ask('GET /getProductsFromNest', { search: '이동욕조' }, 'admin')).body
  expect(insured).toMatchObject([{ num: insured[0].id, pname: '접이식 욕조' }])
  expect((await ask('GET /getNoninsuredCategories', { source: 'kaha' })).data).toEqual(['소모품', '침구'])
  const page = await ask('POST /getNoninsuredProducts', {
    source: 'kaha',
    category: '소모품',
    search: '',
    page: 1,
  })
  // No canonical_id was given, so the table derives it from the source and the number, in the form
  // kaha-10000000.
  expect([page.totalItems, page.contentsList[0].canonical_id]).toEqual([2, expect.stringMatching(/^kaha-/)])
})

test('locations come from items and from the floor plan', async () => {
  add({ name3: '거즈', location: '하-10', quantity: 3 })
  add({ name3: '밴드', location: '하-10', quantity: 4 })
  add({ location: '하-2' })
  await ask('POST /saveDrawing', {
    nodes: [{ location: '하-1' }, { isShelf: true, cellMap: { '0_0': '하-3' } }],
  })
  const places: string[] = (await ask('GET /getAllLocations')).data
  // Codes are sorted by their numbers, not as plain text, which would put 하-10 before 하-2. 하-1
  // comes from a node's own location and 하-3 from a cell of a shelf.
  expect(places.filter((code) => code.startsWith('하'))).toEqual(['하-1', '하-2', '하-3', '하-10'])
  const counts = (await ask('GET /getLocationStockCounts')).data
  expect(counts['하-10']).toMatchObject({
    stockCount: 7,
    itemCount: 2,
    items: [{ name: '거즈', quantity: 3 }, {}],
  })
})

test('products of the insurer are saved, priced and added to the own stock once', async () => {
  const product = { itemName: '수동휠체어', itemCode: '1822', modelName: 'W-1', company: '(주)바퀴' }
  // The same product is sent twice in one request and must be stored once, as the total of 1 below
  // shows.
  await ask('POST /saveNhisProductList', { products: [product, product] })
  const prices = [
    { ...product, noticePrice: '480,000' },
    { itemCode: '9999', modelName: 'X', noticePrice: '1' },
  ]
  // A price without a saved product is returned as unmatched instead of creating one.
  expect((await ask('POST /matchNhisNoticePrice', { products: prices })).unmatchedProducts).toEqual([
    prices[1],
  ])
  // The search ignores case: w-1 finds the model W-1.
  const { products, total, itemNames } = await ask('GET /getNhisProductList', { search: 'w-1', perPage: 30 })
  expect([products[0].notice_price, total, itemNames]).toEqual([480_000, 1, ['수동휠체어']])
  const register = () => ask('POST /registerNhisProducts', { products: [prices[0]], target: '구입' })
  // The second call finds the product in the own stock, adds nothing and reports it as excluded.
  expect([(await register()).message, (await register()).message]).toEqual([
    '1개 품목이 등록되었습니다.',
    '0개 품목이 등록되었습니다. (이미 등록된 1개 제외)',
  ])
  // Sent without an account: a companykey in the fields does not replace a login.
  expect((await server.ask('POST /saveNhisProductList', { companykey: 1, products: [] })).status).toBe(401)
})

test('the image search finds images of the own products, best matches first', async () => {
  const { records, files } = server.as()
  // The last two items have the same name and the same image bytes. `url` is the image of the
  // earlier one, and the search must return only that one of the pair.
  const [, url] = ['경량 지팡이 2', '접이식 보행기 경량', '접이식 보행기 경량'].map((name3) => {
    const { num } = records.add('stock_items', { name3 })
    return files.store({ name: '그림.png', bytes: Buffer.from(name3) }, { kind: 'product', owner: num }).url
  })
  const search = async (query: string) => (await ask('GET /naver/searchImages', { query })).data.images
  // The first title contains both words, though in another order than its name is searched; the
  // second contains only one and ranks lower.
  expect(await search('보행기 경량')).toMatchObject([
    { link: url, title: '접이식 보행기 경량' },
    { title: '경량 지팡이 2' },
  ])
  expect(await search('없는 물건')).toEqual([])
})
