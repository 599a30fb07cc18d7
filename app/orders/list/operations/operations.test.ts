/*
 * Checks the operations of the order list against a fake server and replaced dialogs. Pure steps
 * such as grouping, the split request, the order text and the sheet are called directly with small
 * rows. Splitting, merging and deleting run as a whole, and the tests look at the dialogs they
 * open and the requests they send. The helpers at the top build the rows and a minimal list.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import type { OrderListRow } from '../order-row'
import type { OrderList } from '../useOrderList'
import { confirmDeleteOrders } from './delete-orders'
import { toMergeGroups } from './merge-groups'
import { orderSheet } from './order-sheet'
import { orderText } from './order-text'
import { mergeOrders } from './merge-orders'
import { splitOrder } from './split-order'
import { toSplitRequest, type SplittableOrder } from './split-request'

// Puts back the dialogs and console that a test replaced, so its answers don't reach the next one.
afterEach(() => vi.restoreAllMocks())

/**
 * Runs on through the whole file, so no two built orders share a number unless a test sets it.
 */
let num = 0
/** An oxygen order with devices of these types; "-" marks a collected one. */
const order = (name: string, types: string, fields: Partial<OrderListRow> = {}): OrderListRow => {
  // The lists are joined by position: "가정용,-휴대용" gives the kinds "가정용,휴대용" and the quantities
  // "1,-1".
  const lines = types.split(',')
  return {
    num: ++num,
    name,
    b_name1: lines.map(() => '산소발생기').join(','),
    b_name2: lines.map((type) => type.replace('-', '')).join(','),
    item_quantities: lines.map((type) => (type.startsWith('-') ? -1 : 1)).join(','),
    ...fields,
  }
}
const home = (name: string, fields?: Partial<OrderListRow>) => order(name, '가정용', fields)
const portable = (name: string, fields?: Partial<OrderListRow>) => order(name, '휴대용', fields)

// Expected groups hold positions in the rows of the case: [[0, 3]] is one group of the first and
// fourth order.
describe('orders that may be merged', () => {
  const [one, other] = [{ number: '520314-2000001' }, { number: '480902-1000002' }]
  // An order without a number fits any namesake. With one namesake it joins the group; with two
  // different ones it is left out, so only orders 0 and 3 remain together. Names are compared with
  // case but without the spaces around them.
  test.each<[string, OrderListRow[], number[][]]>([
    ['both devices of one customer', [home('김하늘'), portable(' 김하늘 ')], [[0, 1]]],
    ['names that differ in case', [home('Kim'), portable('KIM')], []],
    ['orders without a name', [home(''), portable('')], []],
    ['two devices of one type', [home('김하늘'), home('김하늘')], []],
    ['a portable one that came back', [home('김하늘'), order('김하늘', '-휴대용')], []],
    ['namesakes by their number', [home('김하늘', one), portable('김하늘', other)], []],
    [
      'namesakes by their tag',
      [home('김하늘', { name_tag: 'A' }), portable('김하늘', { name_tag: 'B' })],
      [],
    ],
    [
      'a number with a hyphen',
      [home('김하늘', one), portable('김하늘', { number: '5203142000001' })],
      [[0, 1]],
    ],
    ['one whose number is missing', [home('김하늘', one), portable('김하늘')], [[0, 1]]],
    [
      'namesakes, and an order that could belong to either',
      [home('김하늘', one), home('김하늘', other), portable('김하늘'), portable('김하늘', one)],
      [[0, 3]],
    ],
    [
      'two customers of one name',
      [home('김하늘', one), home('김하늘', other), portable('김하늘', other), portable('김하늘', one)],
      [
        [0, 3],
        [1, 2],
      ],
    ],
  ])('%s', (_, rows, groups) => {
    // indexOf compares by identity, so the groups must contain the row objects themselves and not
    // copies.
    const found = toMergeGroups(rows).map((group) => group.orders.map(({ order }) => rows.indexOf(order)))
    expect(found).toEqual(groups)
  })
})

test('only portable devices with a product id are moved', () => {
  const unit = { model: 'P2', b_product_id: null, product_id: null, hub_product_id: null }
  // Each argument is one device, portable and without ids unless its fields say otherwise.
  const candidate = (...units: Partial<SplittableOrder['units'][number]>[]): SplittableOrder => ({
    order: { num: 3, order_name: '이바다' },
    claim: { num: 7 },
    units: units.map((fields) => ({ ...unit, type: '휴대용', ...fields })),
  })
  // Of three devices one is left: the home device is skipped despite its id, and the last portable
  // one has no id at all.
  expect(toSplitRequest(candidate({ type: '가정용', product_id: 1 }, { b_product_id: 5 }, {}))).toEqual({
    oxygenDataId: 7,
    productIds: [{ b_product_id: 5, product_id: null, hub_product_id: null, name2: '휴대용' }],
    orderName: '이바다',
  })
  // Without a device to move there is no request, even though the home device has an id.
  expect(toSplitRequest(candidate({ type: '가정용', product_id: 1 }, {}))).toBeNull()
})

/**
 * Holds only what the operations here read from a list; the cast covers the rest.
 */
const listOf = (fields: Partial<OrderList> = {}) =>
  ({ range: { start: '2026-01-01', end: '2026-01-31' }, fetchOrders: async () => {}, ...fields }) as OrderList

// A claim for both devices can be split while its data is only saved, but not once it is
// registered or completed, or has a tax invoice. A claim for the portable device alone may be
// completed. With only a home claim, nothing would move along.
test.each([
  ['동시접수', '청구정보저장', {}, true],
  ['동시접수', '청구완료', {}, false],
  ['동시접수', '청구등록', {}, false],
  ['동시접수', '환자등록', { tax_invoice: 'T-1' }, false],
  ['휴대용', '청구완료', {}, true],
  ['가정용', '청구정보저장', {}, false],
])(
  'an order can be split if a claim moves with the portable device: %s %s %o',
  async (type, status, fields, isOffered) => {
    // One order with both devices, which the list and the detail answers below share.
    const both = order('김하늘', '가정용,휴대용')
    fakeServer({
      'GET /orders': () => ({ orders: [both], totalPages: 1 }),
      'GET /oxygenClaimData/:orderId': () => ({ data: [{ num: 1, receipt_type: type, status, ...fields }] }),
      'GET /orderDetail/:id': () => ({
        order: both,
        products: ['가정용', '휴대용'].map((name2, id) => ({
          id,
          name1: '산소발생기',
          name2,
          quantity: 1,
          selected_target: '대여',
        })),
      }),
    })
    // Null is the answer of a cancelled form, so the test ends with the offer.
    const form = vi.spyOn($dialog, 'form').mockResolvedValue(null)
    const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
    await splitOrder(listOf())
    expect(form.mock.calls.length).toBe(isOffered ? 1 : 0)
    // The third argument of an alert is its text, which has to name the customer.
    if (!isOffered) expect(alert.mock.lastCall![2]).toContain('김하늘')
  },
)

// Runs mergeOrders through both of its forms and compares what each was given. Only the second
// order has a document.
test('before orders are merged, those with documents of their own are marked', async () => {
  const orders = [home('김하늘'), portable('김하늘')]
  fakeServer({
    'GET /orders': () => ({ orders, totalPages: 1 }),
    'GET /checkDocumentIssuance': ({ orderId }) =>
      Number(orderId) === orders[1].num ? { statementMgtKey: 'K-1' } : {},
  })
  const marks: unknown[] = []
  // The first form answers with its own groups, as if all were chosen. The second answers with an
  // empty list, which ends the loop without a merge request.
  vi.spyOn($dialog, 'form').mockImplementation(async (_, props) => {
    const { groups } = props as unknown as { groups: ReturnType<typeof toMergeGroups> }
    marks.push(groups[0].orders.map(({ hasDocuments }) => hasDocuments))
    return marks.length === 1 ? (groups as never) : marks.length === 2 ? ([] as never) : null
  })
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  await mergeOrders(listOf())
  // marks[0] comes from the first form, before documents were read; marks[1] comes from the
  // second.
  expect(marks[1]).toEqual([false, true])
})

describe('an order as text', () => {
  test('contains all that a driver needs', () => {
    // 15:30 UTC is 00:30 of the next day in Korea, hence 3 March. The text "null" counts as empty,
    // also inside the barcode list, where only the product codes are left.
    const text = orderText({
      num: 1,
      orderdate: '2025-03-02T15:30:00Z',
      order_name: '김하늘',
      number: 'null',
      b_name3: '산소발생기',
      addressnum: '16501',
      address: '경기도 수원시 보기로 1',
      phone1: '01000001001',
      manager: '한지우',
      comment: '오전에 전화',
      logistics_order_number: 'L1',
      bcode: 'null, ',
      product_bcode: 'OXY-1,OXY-2',
      install_hope_time: ' 14:00 ',
      delivery_request: 'null',
    })
    // The number and the guardian keep their lines without a value, while an empty delivery
    // request has none. The logistics number doesn't appear.
    expect(text.split('\n')).toEqual([
      '주문일자: 2025-03-03',
      '고객명: 김하늘',
      '인정번호: ',
      '품목:',
      '산소발생기 - 1개',
      '배송주소: 16501 경기도 수원시 보기로 1',
      '보호자성함: ',
      '연락처: 01000001001',
      '담당자: 한지우',
      '메모: 오전에 전화',
      '바코드: OXY-1, OXY-2',
      '설치희망시간: 14:00',
    ])
  })

  // Values are matched to items by position: ",대형" gives the size to the second item, a lone "대형"
  // to the first. The quantities "x" and "0" and a missing one become 1.
  test.each<[string, Partial<OrderListRow>, string[]]>([
    [
      'sizes and notes follow their item',
      { b_name3: '침대,휠체어', size: ',대형', note: '새것,', item_quantities: '2,x' },
      ['침대 | 새것 - 2개', '휠체어 | 대형 - 1개'],
    ],
    [
      'shorter lists begin with the first item',
      { b_name3: '침대, 휠체어', size: '대형', item_quantities: '0' },
      ['침대 | 대형 - 1개', '휠체어 - 1개'],
    ],
    [
      'items of several sources keep their positions',
      { b_name3: ',휠체어,', name2: '센서,,', catalog_name: ',,장갑', item_quantities: '3,1,5' },
      ['센서 - 3개', '휠체어 - 1개', '장갑 - 5개'],
    ],
    [
      'a category without a name',
      { b_name0: '보조기기', b_name1: '이동', quantity: 2 },
      ['보조기기 > 이동 - 2개'],
    ],
    ['no items', { b_name3: 'null' }, ['품목 정보 없음']],
  ])('%s', (_, fields, items) => {
    // Date, name, number and the heading take the first four lines, so items start at index 4 and
    // end before the address.
    const lines = orderText({ num: 1, ...fields }).split('\n')
    expect(
      lines.slice(
        4,
        lines.findIndex((line) => line.startsWith('배송주소')),
      ),
    ).toEqual(items)
  })
})

test('the exported sheet', () => {
  const { columns, rows } = orderSheet('전체_주문서', [
    {
      num: 1,
      orderdate: '2025-03-02',
      bcode: 'null',
      product_bcode: 'A,B',
      hasAssistanceProduct: true,
      hasRentalProduct: true,
      delivery_method: 3,
      delivery_status: 4,
      name2: '센서,침',
      item_quantities: '2,1',
      total_quantity: 3,
    },
    { num: 2, item_quantities: '4', delivery_method: 6 },
  ])
  // A header without its cell, or the reverse, would shift the values under wrong titles.
  expect([columns.length, rows[0].length]).toEqual([27, 27])
  // Looks cells up by header, so the checks don't depend on the position of a column.
  const told = (index: number) =>
    Object.fromEntries(columns.map(({ header }, column) => [header, rows[index][column]]))
  // The row is both assistance and rental, and assistance wins. The quantities of two items stay a
  // text.
  expect(told(0)).toMatchObject({
    주문일자: '2025-03-02',
    배송방법: '물류 (기관배송)',
    배송상태: '회수완료',
    구분: '보장구',
    제품명: '센서,침',
    바코드: 'A, B',
    수량: '2,1',
  })
  // A single quantity becomes the number 4, which a sheet can add up. Without any product flag the
  // order counts as a purchase.
  expect(told(1)).toMatchObject({ 배송방법: '-', 배송상태: '', 구분: '구입', 바코드: '', 수량: 4 })
})

// Covers the question, a refused deletion and the later check for transfers in one run.
test('deleting orders names payments that remain, and transfers that still pay for a rental', async () => {
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const rental = { hasRentalProduct: true }
  // The first rental is deleted, the second is refused and has a payment, and the third order is
  // no rental.
  const selectedOrders = [home('둘째', rental), home('셋째', rental), home('첫째')]
  const [deleted, kept] = selectedOrders.map((one) => String(one.num))
  const asked = fakeServer({
    'DELETE /order/:id': ({ id }) => {
      // Only this deletion fails; the others get through.
      if (String(id) === kept) throw refusal(409)
    },
    'GET /thebill/returnTermination': () => ({ data: {} }),
    'GET /getPaymentHistory/:orderId': ({ orderId }) => ({
      data: String(orderId) === kept ? [{ paymentStatus: '납부', paymentAmount: 30_000 }] : [],
    }),
  })
  await confirmDeleteOrders({ selectedOrders, fetchOrders: async () => {} } as unknown as OrderList)
  // The name and the amount must stand in this sequence in the table of the question.
  expect(question.mock.lastCall![0].html).toMatch(/셋째.*30,000원/)
  // Collects the order ids from the requests about transfers and ignores the other requests.
  const about = () => asked.flatMap(([on, { orderId }]) => (on.includes('returnTermination') ? orderId : []))
  // Waits, because the deletion doesn't await this check. Neither the refused rental nor the order
  // without a rental may be asked about.
  await vi.waitFor(() => expect(about().map(String)).toEqual([deleted]))
})
