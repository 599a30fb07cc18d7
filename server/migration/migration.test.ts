/*
 * Runs the migration endpoints against one test server and checks both their answers and the
 * stored records. `ask` sends a request as the administrator, `upload` wraps rows in a workbook
 * first, and `scope` reaches the records directly to prepare and inspect them. The server starts
 * once and is shared, so records pile up from test to test. That is why the tests use device
 * numbers and names of their own, and a new test should do the same.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { registerUnit } from '../effects'
import { dayText, monthsLater, writeWorkbook, type Row } from '../engine'
import { collect } from '../orders/collection'
import { placeOrder } from '../orders/order'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
// `void` keeps the hook from returning the server, because vitest calls a function returned by
// `beforeAll` as a cleanup.
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

/**
 * Returns the body alone, so a test that needs the status calls `server.ask` itself.
 */
const ask = async (on: string, fields: Row | FormData = {}) => (await server.ask(on, fields, 'admin')).body
/**
 * A function, because the server does not exist yet when the module loads.
 */
const scope = () => server.as()

/**
 * The headers fill row 1 of the sheet, so the first entry of `rows` is reported as row 2. `field`
 * is the form field under which the endpoint expects the file.
 */
async function upload(path: string, field: string, headers: string[], rows: unknown[][]): Promise<Row> {
  const form = new FormData()
  const bytes = writeWorkbook({ name: '이관', headers, rows })
  form.append(field, new Blob([new Uint8Array(bytes)]), '이관.xlsx')
  return (await ask(`POST /${path}`, form)).data
}

test('imported orders add their customers and change only the stock of concentrators', async () => {
  const { records } = scope()
  registerUnit(scope(), { number: 'M-1', name: '이관 발생기', kind: '가정용' })
  // This item is part of the test server's initial stock. Its quantity is read before the upload
  // and compared afterwards.
  const strips = records.first('stock_items', { bcode: '8800000000011' })!
  const headers = ['주문일자', '고객명', '인정번호', '구분', '바코드', '수량', '배송상태', '대여시작일']
  // Two good rows with different date styles and a quantity with separator and unit, then three
  // rows that each fail for one reason: no date, an impossible date, and a quantity in words.
  const result = await upload('uploadOrderExcel', 'order', headers, [
    ['2025-03-02', '이관일', 'L0011112222', '구입', strips.bcode, '1,003개', '배송완료', ''],
    ['20250303', '이관이', 'L0011113333', '산소', 'M-1', 1, '배송완료', '2025-03-03'],
    ['', '날짜 없음', '', '구입', '', '', '', ''],
    ['2025-13-40', '이관삼', '', '', '', '', '', ''],
    ['2025-03-04', '이관사', '', '', '', '두개', '', ''],
  ])
  expect(result).toMatchObject({
    rowsProcessed: 2,
    rowsFailed: 3,
    recipientsInserted: 2,
    failedRows: [
      { rowIndex: 4, error: expect.stringContaining("'주문일자' 값이 비어 있습니다.") },
      { rowIndex: 5, error: "'주문일자' 의 날짜 형식이 올바르지 않습니다. (입력값: 2025-13-40)" },
      { rowIndex: 6, error: "'수량' 값이 숫자가 아닙니다. (입력값: 두개)" },
    ],
  })
  // '1,003개' is read as 1003. The kind comes out as 'diabetes' although the row says only '구입'.
  const [order] = records.list('orders', { name: '이관일' })
  expect(order).toMatchObject({
    orderdate: '2025-03-02',
    delivery_status: 1,
    total_quantity: 1003,
    kind: 'diabetes',
  })
  // Past sales are already missing from the counted stock, so importing 1003 pieces must not lower
  // it.
  expect(records.get('stock_items', strips.num)!.all_quantity).toBe(strips.all_quantity)
  expect(records.first('clients', { name: '이관일' })).toMatchObject({ type: '급여', number: 'L0011112222' })
  expect(records.first('clients', { name: '이관이' })).toMatchObject({
    type: '비급여',
    customer_type: '산소',
  })
  expect(records.first('oxygen_devices', { oxy_number: 'M-1' })).toMatchObject({
    oxy_rental_name: '이관이',
    oxy_rental_start: '2025-03-03',
  })
  // The concentrator is a single piece: 0 while the imported order rents it, and 1 again once that
  // order is collected.
  const inStock = () => records.first('stock_items', { bcode: 'M-1' })!.all_quantity
  expect(inStock()).toBe(0)
  const rented = records.first('orders', { name: '이관이' })!
  collect(scope(), rented, records.list('order_lines', { order_id: rented.num }), {})
  expect(inStock()).toBe(1)
})

test('stock is added to what is there, and logged', async () => {
  const headers = ['대분류', '카테고리2', '제품명', '바코드', '사이즈', '판매가격', '구분', '수량']
  // The quantity of the first row varies, so the same sheet can be uploaded twice with different
  // amounts. Row 7 repeats S-1 with another size, and row 8 is a total that must not become an
  // item.
  const rows = (quantity: unknown) => [
    ['이관분류', '하위', '새 품목', 'S-1', 'S', '11,999.99999999', '렌탈', quantity],
    ['', '', '붕대', '8.80123E+12', 'S', 1, '', 20],
    ['', '', '붕대', '-', 'M', 1, '', 20],
    ['', '', '', 'S-2', '', 1, '', 1],
    ['', '', '붕대', '', '', 1, '임대', 1],
    // Rows of one item add their pieces.
    ['', '', '새 품목', 'S-1', 'L', '', '', 1],
    ['합계', '', '', '', '', '', '', 45],
  ]
  const first = await upload('uploadStockExcel', 'stock', headers, rows(5))
  // Rows 2, 3 and 4 create items, row 7 updates the item of row 2, and rows 5, 6 and 8 fail.
  expect(first).toMatchObject({ rowsInserted: 3, rowsUpdated: 1, rowsFailed: 3 })
  // The remarks name what was accepted with a change: the barcode in exponent notation in row 3,
  // the size in row 7 that gives way to the one in row 2, and the unfamiliar category.
  expect(first.remarks).toEqual([
    expect.stringContaining('바코드(3행)'),
    '7행: 2행의 값을 씁니다: 사이즈',
    expect.stringContaining('다른 카테고리: 이관분류'),
  ])
  expect(first.failedRows.map((row: Row) => row.error)).toEqual([
    '품목명이 없습니다.',
    expect.stringContaining('(입력값: 임대)'),
    expect.stringContaining('합계'),
  ])
  // The second upload finds all three items, so its four good rows are updates and nothing is
  // inserted.
  expect(await upload('uploadStockExcel', 'stock', headers, rows('8개'))).toMatchObject({
    rowsUpdated: 4,
    remarks: expect.arrayContaining([expect.stringContaining('품목 3개에 수량을 더했습니다')]),
  })
  const { records } = scope()
  const item = records.first('stock_items', { bcode: 'S-1' })!
  // The quantity is 5 + 1 from the first upload and 8 + 1 from the second, 15 in all. The price is
  // rounded to 12,000, and the size of the first row stays.
  expect(item).toMatchObject({ name3: '새 품목', price: 12_000, all_quantity: 15, size: 'S', target: '대여' })
  const changes = records.list('stock_logs', { item: item.num })
  // One log entry for each row, not for each upload.
  expect(changes.map((log) => log.quantity_change)).toEqual([5, 1, 8, 1])
  const sizes = records.list('stock_items', { name3: '붕대' }).map((row) => [row.size, row.all_quantity])
  // Both sizes received 20 pieces twice. Without a usable barcode, the size keeps the two items
  // apart.
  expect(sizes).toEqual([
    ['S', 40],
    ['M', 40],
  ])
})

test('rented concentrators need a registered number', async () => {
  registerUnit(scope(), { number: 'M-20', name: '발생기', kind: '가정용' })
  const headers = ['카테고리1', '카테고리2', '품목명', '바코드', '구분', '수량']
  const row = (number: string, trade: string) => ['호흡(석션용품)', '산소발생기', '발생기', number, trade, 2]
  // M-20 is registered and M-21 is not. The third row has no number but is a sale, so it is
  // accepted.
  const rows = [row('M-20', '대여'), row('M-21', '대여'), row('', '구입')]
  const { rowsProcessed, failedRows } = await upload('uploadStockExcel', 'stock', headers, rows)
  expect(rowsProcessed).toBe(2)
  expect(failedRows).toMatchObject([{ rowIndex: 3, error: expect.stringContaining('제품 가져오기') }])
  // The row says 2, but a numbered device counts as one piece.
  expect(scope().records.first('stock_items', { bcode: 'M-20' })!.all_quantity).toBe(1)
})

test('a text file in code page 949 is decoded', async () => {
  const letters = [0x8c, 0x63, 0xb9, 0xe6, 0xb0, 0xa2, 0xc7, 0xcf]
  const header = [0xc7, 0xb0, 0xb8, 0xf1, 0xb8, 0xed]
  const form = new FormData()
  // The file is built from bytes because a Blob would encode a string as UTF-8. Each 10 is a line
  // feed, which leaves a header and one row.
  form.append('stock', new Blob([new Uint8Array([...header, 10, ...letters, 10])]), '재고.csv')
  expect((await ask('POST /uploadStockExcel', form)).data).toMatchObject({ rowsInserted: 1 })
  expect(scope().records.count('stock_items', { name3: '똠방각하' })).toBe(1)
})

test('a repeated upload stores each client once', async () => {
  const headers = ['고객명', '인정번호(주민번호)', '연락처1', '비고']
  // Row 4 repeats row 3 and is skipped. Row 5 has the number of row 2 under another name and
  // fails. Row 3 has no number and another phone than row 2, so it counts as a different client.
  const rows = [
    ['이관정', '7001011000001', '01000000101', ''],
    ['이관정', '', '01000000102', '번호 없음'],
    ['이관정', '', '01000000102', '번호 없음'],
    ['다른 이름', '7001011000001', '', ''],
    // The same person's card for care.
    ['이관정', 'L0011114444', '01000000101', ''],
  ]
  const names = (list: Row[]) => list.map(({ name }) => name)
  // The preview takes rows as objects keyed by header, while the upload takes a workbook. Both
  // must sort the same rows in the same way.
  const { data } = await ask('POST /previewRecipientsMigration', {
    rows: rows.map((cells) => Object.fromEntries(headers.map((header, at) => [header, cells[at]]))),
  })
  const first = await upload('uploadRecipientsExcel', 'recipients', headers, rows)
  expect([data.newRows.length, data.skipRows.length, data.invalidRows.length]).toEqual([3, 1, 1])
  expect(first).toMatchObject({ rowsInserted: 3, rowsSkipped: 1, rowsFailed: 1 })
  // The clients are stored by now, so the second upload of the same rows must add none.
  const again = await upload('uploadRecipientsExcel', 'recipients', headers, rows)
  expect(again).toMatchObject({ rowsInserted: 0 })
  const { records } = scope()
  // The other name with the same number was not stored.
  expect(names(records.list('clients', { digits: '7001011000001' }))).toEqual(['이관정'])
})

test('events of known devices are stored as the preview said', async () => {
  registerUnit(scope(), { number: 'M-2', name: '하나뿐인 발생기', kind: '휴대용' })
  const headers = ['제품관리번호', '제품명', '구분', '유형', '고객명', '등록일', '일정시작일']
  // The second row has no number and is found by its product name, which works because only one
  // device bears it. The third names an unknown device, the fourth lacks the start of its
  // schedule, and the fifth has an unknown kind of event.
  const rows = [
    ['M-2', '', '중지', '입원', '홍길동', '2025-04-01', '2025.04.02'],
    ['', '하나뿐인 발생기', '점검', '', '', '2025-04-03', ''],
    ['없음', '', '대여', '', '', '2025-04-03', ''],
    ['M-2', '', '중지', '입원', '', '2025-04-04', ''],
    ['M-2', '', '춤', '', '', '2025-04-04', ''],
    // Repeats the second row.
    ['M-2', '', '점검', '', '', '2025-04-03', ''],
  ]
  const records = rows.map((cells) =>
    Object.fromEntries(headers.map((header, index) => [header, cells[index]])),
  )
  const { data } = await ask('POST /previewOxygenHistory', { rows: records })
  expect(data.matchedRows.map((row: Row) => row.matchMethod)).toEqual(['제품관리번호', '제품명'])
  // The preview counts the repeated row as invalid, so 2 matched, 1 unmatched and 3 invalid make
  // up all six.
  expect([data.unmatchedRows.length, data.invalidRows.length]).toEqual([1, 3])

  const result = await upload('migrateOxygenHistory', 'oxygenHistory', headers, rows)
  // The repeated row 7 is not among the failures here, because the upload skips it.
  expect([result.rowsProcessed, result.failedRows.map((row: Row) => row.rowIndex)]).toEqual([2, [4, 5, 6]])
  const again = await upload('migrateOxygenHistory', 'oxygenHistory', headers, rows)
  // Skipped are the two events stored before and the row that repeats one of them.
  expect(again).toMatchObject({ rowsProcessed: 0, rowsSkipped: 3, rowsFailed: 3 })
  const { data: history } = await ask('GET /getOxygenHistory', { oxy_number: 'M-2' })
  // The event is dated by its registration day, and its schedule below by the start day, which was
  // written with dots.
  expect(history).toContainEqual(
    expect.objectContaining({ history_type: '중지', category: '입원', created_at: '2025-04-01' }),
  )
  expect((await ask('GET /getOxygenSchedules', { oxy_number: 'M-2' })).data).toMatchObject([
    { schedule_type: '입원', start_date: '2025-04-02' },
  ])
})

/** An open claim for January and one for February 2025. */
function addClaims(name: string, number: string, fields: Row = {}): number[] {
  // `fields` is spread last, so a test can replace any default. The ids come back in the order
  // January, February.
  return ['2025-01', '2025-02'].map((month) => {
    const days = { home_start_date: `${month}-01`, home_end_date: `${month}-28` }
    const claim = { name, number, patient_type: '일반', status: '환자등록', ...days, ...fields }
    return scope().records.add('oxygen_claims', claim).num
  })
}
/**
 * Missing values become '', so a comparison need not tell null from undefined.
 */
const stored = (num: number, ...names: string[]) => {
  const claim = scope().records.get('oxygen_claims', num)!
  return names.map((name) => claim[name] ?? '')
}

test('a tax invoice goes to the claim of its day and replaces no number', async () => {
  const [january, february] = addClaims('김가온', '5001011000000', { mobile_end_date: '2025-02-10' })
  // A namesake with another number, whose claims cover the same days. Only the number tells the
  // two apart.
  addClaims('김가온', '6001011000000')
  // The defaults describe the first patient. The number has a hyphen here but none in the claim,
  // so the match must ignore it.
  const invoice = (taxInvoiceNumber: string, taxInvoiceDate: string, category: string, more: Row = {}) => ({
    recipientName: '김가온',
    registrationNumber: '500101-1000000',
    subType: '일반',
    supplyAmount: 108_000,
    taxInvoiceNumber,
    taxInvoiceDate,
    category,
    ...more,
  })
  const part = (taxInvoiceNumber: string) => ({
    taxInvoiceNumber,
    taxInvoiceDate: '2025-01-20',
    supplyAmount: 1,
  })
  // F1 and F2 fill the home and mobile places of February, and the merged invoice fills both
  // places of January. X1 arrives when F1 already holds its place, and X2 names another patient
  // type.
  const { data } = await ask('POST /matchTaxInvoiceData', {
    taxInvoiceRows: [
      invoice('F1', '2025-02-20', '가정용'),
      invoice('J1 / J2', '2025-01-20', '동시접수', {
        isMerged: true,
        homeData: part('J1'),
        mobileData: part('J2'),
      }),
      invoice('X1', '2025-02-20', '가정용'),
      invoice('F2', '2025-02-20', '휴대용'),
      invoice('X2', '2025-02-20', '가정용', { subType: '차상위' }),
    ],
  })
  // F1, the merged invoice and F2 are the three matches. The merged one counts once although it
  // stores two numbers.
  expect([data.matched, data.skipped, data.notFound]).toEqual([3, 1, 1])
  expect(stored(january, 'tax_invoice', 'tax_invoice2')).toEqual(['J1', 'J2'])
  expect(stored(february, 'tax_invoice', 'tax_invoice2', 'tax_invoice_date2')).toEqual([
    'F1',
    'F2',
    '2025-02-20',
  ])
})

test('a cash receipt that fits two patients goes to neither', async () => {
  // Only the January claim is kept, because the receipt is dated January 5.
  const [claim] = addClaims('이누리', '7001011000000')
  // These two patients share the birthday 710202, and a receipt carries no more than those six
  // digits.
  addClaims('박한결', '7102022000000')
  addClaims('최슬기', '7102021000000')
  const receipt = (birth6: string, approvalNumber: string) => ({
    birth6,
    approvalNumber,
    slotNumber: 1,
    transactionDate: '2025-01-05',
    totalAmount: 12_000,
  })
  const cashReceiptRows = [receipt('700101', '111'), receipt('710202', '222')]
  const { data } = await ask('POST /matchCashReceiptData', { cashReceiptRows })
  expect([data.matched, data.notFound]).toEqual([1, 1])
  expect(stored(claim, 'cash_receipt', 'cash_receipt_amount')).toEqual(['111', '12000'])
  // The quotes make this look for the whole value, so a longer number containing 222 would not
  // fail the test.
  expect(JSON.stringify(scope().records.list('oxygen_claims'))).not.toContain('"222"')
})

test("the insurer's months become claims, and a device goes to its last patient", async () => {
  const [firm, today] = [scope(), dayText()]
  for (const number of ['M-5', 'M-6']) registerUnit(firm, { number, name: '발생기', kind: '가정용' })
  const item = firm.records.first('stock_items', { bcode: 'M-5' })!
  const line = { id: item.num, quantity: 1, selected_target: '대여', options: { bcode: ['M-5'] } }
  const { order } = placeOrder(firm, { name: '먼저', number: '4001011000000', rental_type: 'o' }, [line])
  // `back` counts months: 0 is the month ending today, and 2 runs from three months ago to two
  // months ago. Dates relative to today are needed because a device is not assigned to someone
  // whose last month ended over two months ago.
  const month = (수진자명: string, 수진자주민번호: string, 제품관리번호: string, back: number) => ({
    수진자명,
    수진자주민번호,
    제품관리번호,
    요양비종류: '산소치료(가정용)',
    청구차수: 1,
    사용시작일: monthsLater(today, -back - 1),
    사용종료일: monthsLater(today, -back),
  })
  // The first patient's month ends before the second's begins, so the device can be collected
  // without an overlap. The last row has no period and is the one error.
  const rows = [
    month('먼저', '400101-1000000', 'M-5', 2),
    month('나중', '410101-1000000', 'M-5', 0),
    { ...month('새로', '420101-1000000', 'M-6', 0), 처리상태: '지급의뢰' },
    { 수진자명: '기간 없음' },
  ]
  const save = () => ask('POST /saveOxygenMigrationData', { actorName: '박도윤', data: rows })
  // M-5 is moved and M-6 is newly assigned, which makes two updates but only one reassignment.
  expect((await save()).data).toMatchObject({
    saved: 3,
    errors: 1,
    deviceAssigned: 1,
    deviceUpdated: 2,
    autoReturned: 1,
    deviceReassigned: [{ oxyNumber: 'M-5', fromName: '먼저', toName: '나중', autoReturned: true }],
  })
  // The old order is closed in the name of the posted `actorName`.
  expect(firm.records.get('orders', order.num)).toMatchObject({
    return_manager: '박도윤',
    delivery_status: 4,
  })
  expect(firm.records.first('oxygen_devices', { oxy_number: 'M-5' })!.oxy_rental_name).toBe('나중')

  // Saving again must change nothing: the new patient already holds M-5, and each claim is found
  // by its start day. The arrays below must match in length, so a duplicate claim would fail.
  expect((await save()).data).toMatchObject({ saved: 3, deviceUpdated: 0, deviceReassigned: [] })
  expect(firm.records.list('oxygen_claims', { name: '나중' })).toMatchObject([
    { status: '청구완료', home_oxygen_number: 'M-5', home_count: '1차' },
  ])
  expect(firm.records.list('oxygen_claims', { name: '새로' })).toMatchObject([{ status: '청구등록' }])
})

test('namesakes get claims of their own, and a returned device stays in the store or with its next renter', async () => {
  const [firm, today] = [scope(), dayText()]
  // Places a rental order for one device. M-12 passes through here twice, for the renter who
  // returns it and for the next one.
  const rent = (name: string, number: string, unit: string, fields: Row = {}) => {
    registerUnit(firm, { number: unit, name: '발생기', kind: '가정용' })
    const item = firm.records.first('stock_items', { bcode: unit })!
    const line = { id: item.num, quantity: 1, selected_target: '대여', options: { bcode: [unit] } }
    return placeOrder(firm, { name, number, rental_type: 'o', ...fields }, [line]).order
  }
  // Collected today, which is after the start of the insurer's month below. That makes the return
  // newer than the claim.
  const giveBack = (order: Row) =>
    collect(firm, order, firm.records.list('order_lines', { order_id: order.num }), { returnDate: today })
  const order = rent('돌려준이', '4301011000001', 'M-8')
  giveBack(order)
  giveBack(rent('넘겨준이', '4401011000001', 'M-12'))
  // M-12 was returned before this rental, and M-13 is rented from today. Neither may go back to
  // the person in the insurer's list.
  const next = [
    rent('다음이', '4601011000001', 'M-12'),
    rent('다음이', '4601011000001', 'M-13', { rental_start: today }),
  ]

  const month = (수진자명: string, 수진자주민번호: string, 제품관리번호 = '') => ({
    수진자명,
    수진자주민번호,
    제품관리번호,
    사용시작일: monthsLater(today, -1),
    사용종료일: today,
  })
  // The masked numbers show little more than the birthday, so many matches stay uncertain. The
  // first three rows would move a device if returns and newer rentals were ignored.
  const data = [
    month('돌려준이', '430101-1******', 'M-8'),
    month('넘겨준이', '440101-1******', 'M-12'),
    month('옛사람', '450101-1******', 'M-13'),
    // Equal names, equal birthdays.
    month('같은이름', '440101-1******', 'M-9'),
    month('같은이름', '440101-1******', 'M-10'),
    month('같은이름', '450101-1******'),
    month('다른이름', '440101-1******'),
  ]
  // The second pass proves that uncertain matches find their own claims again and do not add new
  // ones.
  for (const _ of ['first', 'again'])
    expect((await ask('POST /saveOxygenMigrationData', { data })).data).toMatchObject({ deviceUpdated: 0 })
  const { records } = firm
  expect(records.first('oxygen_devices', { oxy_number: 'M-8' })).toMatchObject({ oxy_status: '0' })
  for (const { num } of next) expect(records.get('orders', num)!.return_date ?? '').toBe('')
  // M-9 and M-10 keep two claims apart although name and masked number are equal, and the third
  // has another birthday.
  expect(records.count('oxygen_claims', { name: '같은이름' })).toBe(3)
  expect(records.count('oxygen_claims', { name: '다른이름' })).toBe(1)
  // The claim still points to the order of its patient, even though that order was returned.
  expect(records.first('oxygen_claims', { name: '돌려준이' })).toMatchObject({ order_id: order.num })
})

test('orders that a file repeats are stored and named', async () => {
  const bring = () =>
    upload(
      'uploadOrderExcel',
      'order',
      ['주문일자', '고객명', '제품명'],
      [
        ['2025-03-09', '두번이', '거즈'],
        ['2025-03-09', '두번이', '거즈'],
      ],
    )
  // Equal rows within one file may be two real orders, so both are stored without a remark. Only
  // the second upload finds them present, and it stores them again but says so.
  expect(await bring()).toMatchObject({ rowsProcessed: 2, remarks: [] })
  expect(await bring()).toMatchObject({ rowsProcessed: 2, remarks: [expect.stringContaining('2건 이미')] })
})

test('past orders keep several items and scrapped devices, and a device goes to its last patient', async () => {
  const { records } = scope()
  for (const number of ['M-11', 'M-14']) registerUnit(scope(), { number, name: '옛 발생기', kind: '가정용' })
  const headers = ['주문일자', '고객명', '구분', '제품명', '바코드', '수량', '배송상태', '대여시작일', '색깔']
  // The rows are not in order of date on purpose: for both M-11 and M-14, an older rental follows
  // the latest one. SCRAP-1 is not registered, and one row holds two items with the quantities
  // '1,3'.
  const result = await upload('uploadOrderExcel', 'order', headers, [
    ['2024-01-02', '먼저쓴이', '산소', '옛 발생기', 'M-11', 1, '배송완료', '2024-01-02', ''],
    ['2024-06-02', '나중쓴이', '산소', '옛 발생기', 'M-11', 1, '배송완료', '2024-06-02', ''],
    ['2023-01-02', '오래전이', '산소', '옛 발생기', 'M-11', 1, '배송완료', '2023-01-02', ''],
    ['2022-01-02', '폐기한이', '렌탈', '옛 발생기', 'SCRAP-1', 1, '회수완료', '2022-01-02', ''],
    ['2024-01-02', '여러품목', '구입', '거즈,붕대', '', '1,3', '취소', '', ''],
    ['2024-01-02', '모르는이', '임대', '거즈', '', 1, '', '', ''],
    ['합계', '', '', '', '', 7, '', '', ''],
    ['2024-01-02', '품목없이', '렌탈', '', '', '', '', '', ''],
    ['2024-06-02', '돌려줬어', '산소', '옛 발생기', 'M-14', 1, '회수완료', '2024-06-02', ''],
    ['2024-01-02', '그전에쓴', '산소', '옛 발생기', 'M-14', 1, '배송완료', '2024-01-02', ''],
  ])
  // Row 7 fails for the trade '임대' and row 8 because it is a total. The row without an item is
  // stored.
  expect([result.rowsProcessed, result.failedRows.map((row: Row) => row.rowIndex)]).toEqual([8, [7, 8]])
  // The latest rental of M-14 was returned, so the older delivered order after it must not rent
  // the device out again.
  expect(records.first('oxygen_devices', { oxy_number: 'M-14' })).toMatchObject({ oxy_status: '0' })
  expect(records.first('oxygen_devices', { oxy_number: 'M-11' })).toMatchObject({
    oxy_rental_name: '나중쓴이',
  })
  const order = (name: string) => records.first('orders', { name })!
  expect(order('품목없이').kind).toBe('rental')
  // The scrapped device keeps its number in the order although no such device is registered.
  expect(order('폐기한이')).toMatchObject({ kind: 'rental', bcode: 'SCRAP-1', delivery_status: 4 })
  // The second place in `name2` stays empty: 붕대 was put in stock by an earlier test, while 거즈 was
  // not.
  expect(order('여러품목')).toMatchObject({
    product_names: '거즈,붕대',
    // The order list shows the names of items that are not in stock.
    name2: '거즈,',
    item_quantities: '1,3',
    is_canceled: 1,
  })

  // They keep their names when the order is saved, and when it is copied.
  const { num } = order('여러품목')
  // Sends the lines back as they were stored, with the product's id where there is one and the
  // line's own id otherwise.
  const products = records
    .list('order_lines', { order_id: num })
    .map(({ id, b_product_id, quantity }) => ({ id: b_product_id ?? id, quantity }))
  await ask(`PUT /order/${num}`, { products })
  const { orderId } = await ask('POST /order', { name: '복사', orderdate: '2024-01-03', products })
  expect([num, orderId].map((id) => records.get('orders', id)!.product_names)).toEqual([
    '거즈,붕대',
    '거즈,붕대',
  ])

  // The same device in a stock list does not count twice.
  await upload('uploadStockExcel', 'stock', ['품목명', '바코드', '수량'], [['옛 발생기', 'M-11', 1]])
  const inStock = (bcode: string) => records.first('stock_items', { bcode })!.all_quantity
  // M-11 is still rented and stays at 0 although the list says 1. M-14 was returned and stays at 1
  // instead of rising to 2.
  expect([inStock('M-11'), inStock('M-14')]).toEqual([0, 1])
})

test('columns are mapped by name, all others are named', async () => {
  // The first row is a title with a single known name, so the second must be recognised as the
  // header. It repeats 고객명, and the fifth column has a value but no heading.
  const fullSourceData = [
    ['담당자'],
    ['고객명', '나이', '고객명', '담당자'],
    ['홍길동', 70, '', '', '메모'],
    [{}, 71, '부인'],
  ]
  const map = (fixedHeaders: unknown[]) =>
    server.ask('POST /analyzeExcel', { fullSourceData, fixedHeaders }, 'admin')
  const { body } = await map(['고객명', '담당자'])
  // The first 고객명 column is used, and an empty cell becomes ''.
  expect(body.mappedData[0]).toEqual({ 고객명: '홍길동', 담당자: '' })
  // The second 고객명 column is named here instead of overwriting the first. A column without a
  // heading is named by its letter, and the counts cover only rows with a value.
  expect(body.warnings.map(({ message }: Row) => message)).toEqual([
    '양식에 없는 열은 옮기지 않았습니다: 나이(2개 행), 고객명(1개 행), E열(1개 행)',
  ])
  // A wanted header that is not text is refused with status 400.
  expect((await map([{}])).status).toBe(400)
})
