/*
 * Runs the order editor against a fake server that answers from a few module variables. A test
 * opens an order, edits `fields` or `lines`, then changes `stored` or `products` to act as a
 * colleague who saved meanwhile. The save fetches that newer version and merges it with the edits,
 * and the test checks what arrived in `sent`, which questions the dialog asked and what is still
 * unsaved. Changes by a colleague must come after `open()`, because what is loaded there becomes
 * the base of the merge.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import type { StoredLine, StoredOrder } from '@bridge/server'
import { $dialog, $globalState, companyKey, globalMessageSystem } from '@/core'
import { openedScreens, registerScreens } from '@/core/dialogs/screens'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { isCollected, setQuantity, type OrderLine } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { watchEarlierPayer } from '../customer/earlier-payer'
import { linesToInvoice, openMessage, openOrderDocuments } from './open-documents'
import { createOrderEditor, type OrderEditor, type OrderEvents } from './order-editor'

/**
 * `id` is the number of the line's record and `b_product_id` that of the product. A sent line
 * carries the product number as its `id`, so this one is expected as `id: 1_000_005` in `sent`.
 */
const line = (fields: object = {}) =>
  ({ id: 1, b_product_id: 1_000_005, name3: '마스크', quantity: 1, buyprice: 100, ...fields }) as StoredLine
/**
 * The request handlers read these variables when a request comes in, so assigning a new value
 * changes the next response.
 */
let stored: StoredOrder, products: StoredLine[], sent: Record<string, any>[]
let returns: object[], repairs: object[]
let failing = false
/** The server stores the order, but its response is lost. */
let isLost = false

/**
 * The editor copies the handlers when it is created, so `orderUpdated` has to be set before
 * `open()`.
 */
const events = {} as OrderEvents
/**
 * `load` doesn't throw when the order can't be read. It sets the phase to 'failed', so a test has
 * to check `phase`.
 */
const open = async (given = 7) => {
  const order = createOrderEditor(given, events)
  await order.load()
  return order
}

beforeEach(() => {
  stored = { num: 7, name: '김하늘', phone1: '010-1111-2222', orderdate: '2026-03-02', comment: '메모' }
  products = [line()]
  ;[sent, returns, repairs, failing, isLost] = [[], [], [], false, false]
  events.orderUpdated = vi.fn()
  // A save awaits its success message before it reloads the order and returns, so the mocked alert
  // has to resolve.
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeServer({
    'GET /getReturnOrders': () => ({ data: returns }),
    'GET /getAsOrders': () => ({ data: repairs }),
    'GET /orderType/:id': () => ({
      hasRentalProduct: false,
      hasOxygenGenerator: false,
      hasDiabetesProduct: false,
      hasAssistanceProduct: false,
    }),
    'GET /orderDetail/:id': ({ id }) => {
      if (failing) throw refusal(500)
      // The same data is returned under whatever number was requested. Tests tell orders apart by
      // `order.id`.
      return { order: { ...stored, num: Number(id) }, products }
    },
    'PUT /order/:id': (body) => {
      // Recorded before the response can be lost, so a lost save counts as sent. A normal save
      // leaves `stored` as it is, and the reload after it shows the old server data again.
      sent.push(body)
      if (!isLost) return
      // Only the email and the name are taken over. A test that loses a response can edit just
      // these, or the repeated comparison would find a difference from what was sent.
      stored = { ...stored, email: body.email, name: body.name! }
      throw networkError()
    },
  })
})
afterEach(() => vi.restoreAllMocks())

test.each([
  ['an order', 7, 7, 'order'],
  ['a return by its order number', 50, 7, 'return'],
  ['a repair by its order number', 60, 8, 'repair'],
  // Returns also have record numbers: return record 12 is not order 12.
  ['an order with the same number as a return record', 12, 12, 'order'],
])('%s opens the original order', async (_, given, id, as) => {
  // Number 50 matches `return_order_id` and leads to order 7. Number 12 matches just the record
  // number, which isn't searched, so it stays order 12.
  returns = [{ return_id: 12, return_order_id: 50, original_order_id: 7 }]
  repairs = [{ as_id: 13, as_order_id: 60, order_id: 8 }]
  const order = await open(given)
  expect([order.phase, order.id, order.opened.as]).toEqual(['ready', id, as])
})

test('the order of a withdrawn return can still be loaded', async () => {
  returns = [{ return_id: 12, return_order_id: 50, original_order_id: 7 }]
  const order = await open(50)
  returns = []
  // With `opened` set to an order, the next load uses `order.id`, which is 7. Resolving 50 again
  // would find no return now and show order 50.
  order.opened = { as: 'order' }
  stored = { ...stored, email: 'new@example.kr' }
  await order.load()
  expect([order.id, order.fields.email]).toEqual([7, 'new@example.kr'])
})

test('an order that failed to load cannot be saved, but reloaded', async () => {
  failing = true
  const order = await open()
  // `save` returns false in any phase but 'ready'. Otherwise the empty fields of an unloaded order
  // could overwrite the stored ones.
  expect([order.phase, await order.save(), sent]).toEqual(['failed', false, []])
  failing = false
  await order.load()
  expect([order.phase, order.fields.name, order.isChanged]).toEqual(['ready', '김하늘', false])
})

test('an unsaved quantity is not invoiced', async () => {
  registerScreens({ 'order-documents': () => Promise.resolve({ default: {} }) })
  // The first answer is a cancel, which must neither save nor open anything. The second one saves
  // and then opens the documents.
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValueOnce(null).mockResolvedValueOnce('ok')
  const order = await open()
  setQuantity(order.lines[0], 3)
  await openOrderDocuments(order)
  expect([openedScreens.length, sent.length]).toEqual([0, 0])
  // The function also awaits the screen that it opens, so the test waits for the screen to appear
  // instead of for the call.
  void openOrderDocuments(order)
  await vi.waitFor(() => expect(openedScreens).toHaveLength(1))
  expect([question.mock.calls.length, sent[0].products]).toMatchObject([2, [{ quantity: 3 }]])
})

test.each([
  ['without claims, all lines', [], ['펜니들', '혈압계']],
  ['with a claim, only lines that it does not contain', [{ num: 3 }], ['혈압계']],
])('the documents of an order propose %s', async (_, claims, names) => {
  products = [line({ name0: '당뇨용품', name3: '펜니들' }), line({ name0: '기타용품', name3: '혈압계' })]
  // The spread makes a plain object with the current values, so `kind` can be replaced here. In
  // the editor it is computed from the flags.
  const order = { ...(await open()), kind: 'diabetes' } as OrderEditor
  fakeServer({ 'GET /diabetesClaimData/:orderId': () => ({ data: claims }) })
  expect((await linesToInvoice(order)).map(({ item }) => item.name)).toEqual(names)
})

test("a message opens at once and shows the order's files when they are read", async () => {
  registerScreens({ 'send-message': () => Promise.resolve({ default: {} }) })
  const order = await open()
  let respond = () => {}
  const images = [{ key: 'a', fileName: '처방전.pdf' }]
  // The response is held back until `respond()` is called, so the screen can be checked while its
  // file list is still empty.
  fakeServer({
    'GET /getOrderImage/:orderId': () =>
      new Promise((resolve) => (respond = () => resolve({ data: { images } }))),
  })
  void openMessage(order)
  await vi.waitFor(() => expect(openedScreens.at(-1)?.props).toMatchObject({ name: '김하늘', files: [] }))
  respond()
  await vi.waitFor(() =>
    expect(openedScreens.at(-1)?.props.files).toMatchObject([{ fileName: '처방전.pdf' }]),
  )
})

test('a save stores the edits and keeps the changes by others', async () => {
  const order = await open()
  order.fields.phone1 = '010-3333-4444'
  setQuantity(order.lines[0], 3)
  // The address comes in through the merge. `comment` and `auto_send` are no editable fields here:
  // the save copies them from the version it has just fetched.
  stored = { ...stored, address: '서울 종로구', comment: '새 메모', auto_send: 1 }
  expect(await order.save()).toBe(true)
  expect(sent[0]).toMatchObject({
    phone1: '01033334444',
    address: '서울 종로구',
    comment: '새 메모',
    auto_send: 1,
    orderdate: null,
    products: [{ id: 1_000_005, quantity: 3, buyprice: 100 }],
  })
  expect(events.orderUpdated).toHaveBeenCalledOnce()
})

test.each([
  ['confirmed', 'ok' as const, 1],
  ['cancelled', null, 0],
])('a field that both changed needs a decision: %s', async (_, answer, times) => {
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
  const order = await open()
  order.fields.name = '김하늘A'
  stored = { ...stored, name: '김하늘B' }
  await order.save()
  expect(question.mock.calls[0][0].html).toMatch(/고객성함.*김하늘B.*김하늘A/)
  // After a confirmed save the name is 김하늘B, because the fake server didn't store 김하늘A and the
  // reload brings its own value back. After a cancel the edit stays.
  expect([sent.length, order.fields.name]).toEqual([times, times ? '김하늘B' : '김하늘A'])
  if (answer) return
  // After a cancel the next save asks again, even if the order was reloaded.
  await order.load()
  // The reload keeps the old name as the base of the undecided field, so both sides still differ
  // from it and the conflict comes up again.
  await order.save()
  expect([question.mock.calls.length, sent.length]).toEqual([2, 0])
})

const sky = { name: '김하늘', number: '1', address: '서울 1', addressnum: '01', addressdetail: '101호' }
const sea = { name: '이바다', number: '2', address: '부산 2', addressnum: '02', addressdetail: '' }
// `mine` is typed here, `theirs` is stored by a colleague after opening, `result` is what must be
// sent once the question is confirmed, and `asked` lists the labels in the question. No labels
// means that the merge needs no decision.
test.each<[string, mine: object, theirs: object, result: object, asked: string[]]>([
  [
    'a new customer gets no data of the last one',
    sea,
    { guardname: '김별', phone2: '02-1', address2: '서울 9' },
    { ...sea, guardname: '', phone2: '', address2: '' },
    ['보호자성함', '연락처2', '주소2'],
  ],
  [
    'edits of the last customer are not stored with the next one',
    { email: 'a@b.kr' },
    sea,
    { ...sky, email: 'a@b.kr' },
    ['고객성함', '인정번호 / 주민번호', '주소1', '우편번호1', '상세주소1'],
  ],
  [
    'a corrected name is the same person',
    { name: '김하눌' },
    { guardname: '김별', addressnum: '09' },
    { ...sky, name: '김하눌', guardname: '김별', addressnum: '09' },
    [],
  ],
  [
    'an address gets no postcode of another one',
    { address: '서울 7', addressnum: '', addressdetail: '' },
    { addressnum: '09', guardname: '김별' },
    { address: '서울 7', addressnum: '', addressdetail: '', guardname: '김별' },
    ['우편번호1'],
  ],
])('%s', async (_, mine, theirs, result, asked) => {
  stored = { ...stored, ...sky }
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  const order = await open()
  Object.assign(order.fields, mine)
  stored = { ...stored, ...theirs }
  await order.save()
  expect(sent).toMatchObject([result])
  // Splitting at the row tags and dropping two parts leaves out the text before the table and its
  // first row. The label is matched with its brackets, so 주소1 isn't found inside 상세주소1. A row with
  // an unexpected label gives undefined and fails the test.
  const rows = question.mock.lastCall?.[0].html?.split('<tr').slice(2) ?? []
  expect(rows.map((row) => asked.find((label) => row.includes(`>${label}<`)))).toEqual(asked)
})

const unit = (num: number, bcode: string, more: object = {}) =>
  line({
    b_product_id: num,
    name1: '산소발생기',
    name2: '가정용',
    name3: bcode,
    bcode,
    selected_target: '대여',
    ...more,
  })
// The number after the edit is the product that must be sent, and the last one counts the
// questions. Removing the device here doesn't remove the colleague's replacement, so 1_000_016 is
// sent without a question.
test.each<[string, edit: (lines: OrderLine[]) => unknown, device: number, asked: number]>([
  ['unchanged here', () => {}, 1_000_016, 0],
  ['with a note here', ([{ units }]) => (units[0].note = '소음'), 1_000_015, 1],
  ['removed here', (lines) => lines.splice(0), 1_000_016, 0],
  ['also replaced here', (lines) => lines.splice(0, 1, lineOfStored(unit(1_000_017, 'P-15'))), 1_000_017, 1],
])('a device that a colleague has replaced is rented once: %s', async (_, edit, id, times) => {
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  products = [unit(1_000_015, 'H-15')]
  const order = await open()
  edit(order.lines)
  products = [unit(1_000_016, 'N-15', { id: 2 })]
  order.fields.email = 'a@b.kr'
  await order.save()
  // Comparing the whole list proves that the old and the new device are not both sent.
  expect(sent[0].products).toEqual([expect.objectContaining({ id })])
  expect(question).toHaveBeenCalledTimes(times)
  if (times) expect(question.mock.calls[0][0].html).toMatch(/N-15\(으\)로 교체됨.*[HP]-15/)
})

test.each([
  ['an order without a device', []],
  ['an order whose device a colleague has collected', [unit(1_000_015, 'H-15', { quantity: -1 })]],
])('if two users add a device to %s, only the chosen one is rented', async (_, collected) => {
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  // The device is loaded with quantity 1 and gets -1 after opening, so the collection is a change
  // by the colleague.
  products = collected.map((one) => ({ ...one, quantity: 1 }))
  const order = await open()
  order.lines = [lineOfStored(unit(1_000_017, 'P-15'))]
  products = [...collected, unit(1_000_016, 'N-15', { id: 2 })]
  await order.save()
  // The collected device is sent too, with quantity -1. Just the lines with a positive quantity
  // are devices that the customer holds.
  const held = sent[0].products.filter(({ quantity }: StoredLine) => quantity > 0)
  expect([question.mock.calls.length, held]).toMatchObject([1, [{ id: 1_000_017 }]])
})

// `kept` tells whether the new device stays in the order after a cancel. If it does, the next save
// asks again, which makes two questions. If it is taken out, that save goes through without
// another one.
test.each<[string, 'ok' | null, string, times: number]>([
  ['회수됨', 'ok', 'P-15', 1],
  ['회수됨', null, 'P-15', 2],
  ['회수됨', null, '', 1],
  ['삭제됨', 'ok', 'P-15', 1],
  ['삭제됨', null, 'P-15', 2],
])(
  'the replacement of a removed device (%s) is rented only after a confirmation: %s %s',
  async (state, answer, kept, times) => {
    const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
    products = [unit(1_000_015, 'H-15', { options: { bcode: ['H-15'] } })]
    const order = await open()
    order.lines = [lineOfStored(unit(1_000_017, 'P-15', { options: { bcode: ['P-15'] } }))]
    products = state === '회수됨' ? [unit(1_000_015, 'H-15', { quantity: -1 })] : []
    // A collected device stays in the order as a line with quantity -1 and is sent before the new
    // one. A deleted device leaves nothing.
    const others = products.map(({ b_product_id }) => b_product_id)
    expect(await order.save()).toBe(answer === 'ok')
    expect(question.mock.calls[0][0].html).toMatch(new RegExp(`${state}.*P-15`))
    const numbers = () => sent.flatMap(({ products }) => products.map((one: StoredLine) => one.id))
    expect(numbers()).toEqual(answer ? [...others, 1_000_017] : [])
    if (answer) return
    // Without the new device there is nothing left to ask.
    if (!kept) order.lines = order.lines.filter(isCollected)
    expect(order.isChanged).toBe(Boolean(kept))
    await order.save()
    expect([question.mock.calls.length, numbers()]).toEqual([times, kept ? [] : others])
  },
)

test('each line keeps the change of its user; a line that both changed needs a decision', async () => {
  const device = line({ id: 2, b_product_id: 1_000_006, name3: 'HC-500', quantity: 1 })
  const tube = line({ id: 3, b_product_id: 1_000_007, name3: '튜브' })
  products = [line(), device, tube]
  const order = await open()
  order.lines[0].price = 200
  // This price is lost without a question: the colleague collected the device, and the line is
  // sent with its price of 100 and quantity -1.
  order.lines[1].price = 5
  order.lines.splice(2, 1)
  const fan = line({ id: 9, b_product_id: 1_000_008, name3: '팬' })
  // A colleague has collected the device and added a line; all lines have new numbers.
  products = [line({ id: 11 }), { ...device, id: 12, quantity: -1 }, { ...tube, id: 13 }, fan]
  // A cancel as the answer would make the save return false, so any question would show up in the
  // result as well.
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  expect([await order.save(), question.mock.calls]).toEqual([true, []])
  const stored = [
    { id: 1_000_005, buyprice: 200, quantity: 1 },
    { id: 1_000_006, buyprice: 100, quantity: -1 },
    { id: 1_000_008, buyprice: 100, quantity: 1 },
  ]
  expect(sent[0].products).toMatchObject(stored)
  expect(sent[0].products).toHaveLength(3)

  order.lines[0].price = 300
  // The reload after the save brought the price back to 100. Now 300 here and 400 on the server
  // both differ from it, so a decision is needed.
  products = [line({ buyprice: 400 })]
  expect(await order.save()).toBe(false)
  expect(question.mock.calls[0][0].html).toMatch(/품목 마스크.*400.*300/)
})

test('hooks before a save see the latest version of the order', async () => {
  const order = await open()
  order.fields.email = 'a@b.kr'
  // The hook reads `order.stored`, which the save has refreshed before it calls the hooks. The
  // argument of the hook would still be the version without the cancellation.
  order.onSaving(async () => !order.stored.is_canceled)
  stored = { ...stored, is_canceled: true }
  expect([await order.save(), sent]).toEqual([false, []])
})

test('hooks after a save get what was stored, without later input', async () => {
  const order = await open()
  const hook = vi.fn()
  // Acts as input typed while the save is finishing. The next hook must still get the email that
  // was sent, and the later one must remain unsaved.
  order.onSaved(async () => (order.fields.email = 'later@example.kr'))
  order.onSaved(hook)
  order.fields.email = 'a@b.kr'
  await order.save()
  expect([hook.mock.calls[0][0].email, order.isChanged]).toEqual(['a@b.kr', true])
})

test.each([
  ['another customer', { name: '김바다' }, 1],
  ['the same customer', { email: 'a@b.kr' }, 0],
])('after a rental was saved for %s, the transfers of the earlier one are named', async (_, edit, count) => {
  // This server does store the name, and it finds the transfers by the current name. After the
  // save the earlier customer's transfers can't be requested any more.
  fakeServer({
    'GET /orderDetail/:id': () => ({ order: { ...stored, hasRentalProduct: true }, products }),
    'PUT /order/:id': ({ name }) => void (stored = { ...stored, name }),
    // Found by the order's customer.
    'GET /thebill/returnTermination': () => ({ data: { members: [{ memberName: stored.name }] } }),
  })
  const notified = vi.spyOn(globalMessageSystem, 'addMessage').mockImplementation(() => null as never)
  const order = createOrderEditor(7, events, { isOrder: true })
  watchEarlierPayer(order)
  await order.load()
  Object.assign(order.fields, edit)
  await order.save()
  expect(notified.mock.calls.filter(([{ text }]) => text!.startsWith('김하늘님\n'))).toHaveLength(count)
})

test('a save whose response is lost succeeds without a conflict', async () => {
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  const order = await open()
  isLost = true
  order.fields.email = 'new@example.kr'
  // After the lost response the order is compared again. The server's version now equals what was
  // sent, so the save succeeds without a second request.
  expect([await order.save(), sent.length, order.isChanged]).toEqual([true, 1, false])
  order.fields.email = 'newer@example.kr'
  expect([await order.save(), stored.email, confirm.mock.calls]).toEqual([true, 'newer@example.kr', []])
})

test('a period that ends before it starts prevents a save only if it was edited', async () => {
  // The oxygen period is already reversed in the stored order. It isn't edited, so it must not
  // stop the last save of this test.
  stored = { ...stored, oxygen_start: '2026-05-01', oxygen_end: '2026-04-01', rental_start: '2026-03-02' }
  const order = await open()
  order.fields.rental_end = '2026-03-01'
  expect([await order.save(), sent]).toEqual([false, []])
  expect($dialog.alert).toHaveBeenCalledWith('error', '주문 수정 실패', '대여 종료일이 시작일보다 빠릅니다.')
  // A period may end on the day it starts.
  order.fields.rental_end = '2026-03-02'
  expect(await order.save()).toBe(true)
})

test('a reload keeps unsaved edits, and a region can cancel a save', async () => {
  const order = await open()
  order.fields.email = 'a@b.kr'
  stored = { ...stored, phone2: '02-1' }
  products = [line(), line({ id: 2, quantity: -1 })]
  await order.load()
  expect([order.fields.email, order.fields.phone2, order.lines.length]).toEqual(['a@b.kr', '02-1', 2])
  // A replacement appears in the place of the old device.
  products = [line({ b_product_id: 1_000_009 }), line({ id: 2, quantity: -1 })]
  await order.load()
  // The replacement has record number 1 again and must come first. Added at the end, it would give
  // 2, 1.
  expect(order.lines.map(({ num }) => num)).toEqual([1, 2])
  order.onSaving(async () => false)
  expect([await order.save(), sent, order.isChanged]).toEqual([false, [], true])
})

test('unsaved edits are restored when the order is opened again, until they are saved', async () => {
  const kept = () => localStorage.getItem(`orderEdits_${$globalState.id}@${companyKey()}_order-detail_7`)
  const same = async (texts: string[]) => texts
  vi.stubGlobal('DesktopBridge', { protectSecrets: same, revealSecrets: same })
  const page = effectScope()
  // `open` creates the editor before its first await, so its watchers belong to the scope, and
  // stopping the scope acts like leaving the page.
  const order = await page.run(() => open())!
  order.fields.email = 'typed@example.kr'
  order.memo = '내일 전화'
  // Watchers run after the current step, so the scope may not be stopped before they have seen the
  // edits.
  await nextTick()
  page.stop()
  await vi.waitFor(() => expect(kept()).not.toBeNull())

  // The restored edits are merged with the newer server version, so the new phone number appears
  // beside the typed email.
  stored = { ...stored, phone1: '010-9999-0000' }
  const again = await open()
  expect([again.fields.email, again.memo, again.fields.phone1, again.isChanged]).toEqual([
    'typed@example.kr',
    '내일 전화',
    '010-9999-0000',
    true,
  ])
  expect([await again.save(), kept()]).toEqual([true, null])
})
