// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { $dialog, emitPageEvent, type FormBody } from '@/core'
import { AMOUNT_TOO_HIGH } from '@/core/text/money'
import { fakeServer, networkError } from '@/testing/fake-server'
import { createOrderEditor, type OrderEvents } from '../record/order-editor'
import { entriesOf } from './payment-entry'
import PaymentForm from './PaymentForm.vue'
import { usePayments } from './usePayments'

// Without this, a mocked $dialog method would still answer in the next test, and so would anything
// that the code under test had kept in localStorage.
afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
})

test('a payment is stored once if its response is lost and the user enters it again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  const received = { paymentAmount: 30_000, paymentDate: '2027-01-01' }
  // Stands in for the form dialog: it hands the received payment to `store` and resolves to it
  // only if `store` returns true. False gives null, which `choose` takes as a cancelled form.
  const give = (received: object) =>
    vi.spyOn($dialog, 'form').mockImplementation(async (_form, _props, { store }) => {
      return (await store!(received as never)) ? (received as never) : null
    })
  give(received)
  const old = { id: 1, paymentType: '카드', paymentStatus: '납부', ...received }
  const stored = [old]
  let isThereYet = false
  const asked = fakeServer({
    'GET /getPaymentHistory/:orderId': () => ({ data: isThereYet ? stored : [old] }),
    'POST /savePaymentHistory': () => {
      // The payment is stored before the error is thrown, so only the answer is lost. The list
      // shows it once `isThereYet` is true.
      stored.push({ ...old, id: 2 })
      throw networkError()
    },
    'PUT /order/:id/payment': () => ({}),
  })
  // The order isn't loaded, so its method is the default "현금" and choosing "카드" counts as a new
  // method.
  const order = createOrderEditor(7, { paymentUpdated: () => {} } as unknown as OrderEvents)
  const payments = effectScope().run(() => usePayments(order))!
  // `choose` notes which payments are on screen when the form opens, so the first load has to be
  // finished.
  await vi.waitFor(() => expect(payments.entries).toHaveLength(1))
  await payments.choose('카드')
  // The outcome of the first attempt is unknown, so the form gives null and the method stays as it
  // was.
  expect(payments.method).toBe('현금')
  isThereYet = true
  await payments.choose('카드')
  // The second attempt finds the payment already stored: 30,000 + 30,000 = 60,000 are paid, with
  // still one POST. Only now does the method change.
  expect([payments.method, payments.paid]).toEqual(['카드', 60_000])
  const times = (path: string) => asked.filter(([on]) => on === path).length
  expect(times('POST /savePaymentHistory')).toBe(1)
  // Another payment with the same method doesn't change the order.
  const changes = times('PUT /order/:id/payment')
  // Another amount makes it another payment, so it is sent: the POST count rises from 1 to 2. The
  // PUT count stays, as "카드" is already the method.
  give({ ...received, paymentAmount: 5_000 })
  await payments.choose('카드')
  expect([times('POST /savePaymentHistory'), times('PUT /order/:id/payment')]).toEqual([2, changes])
})

// `expected` holds the number of questions, the payments stored besides the first, and whether the
// form may close. A differing memo still leads to a question, as only day, method and amount are
// compared. With 50,000 instead of 1,650,000 there is no question and both payments are stored,
// which makes 2.
test.each<
  [string, object, answer: 'ok' | 'other' | null, expected: [asked: number, stored: number, isOver: boolean]]
>([
  ['is the same money', { memo: '계약금' }, 'ok', [1, 1, true]],
  ['is other money', {}, 'other', [1, 2, true]],
  ['is to be checked first', {}, null, [1, 1, false]],
  ['has another amount', { paymentAmount: 50_000 }, null, [0, 2, true]],
])('a payment that a colleague enters while the form is open %s', async (_, theirs, answer, expected) => {
  const received = { paymentAmount: 1_650_000, paymentDate: '2027-01-01', memo: null }
  const entry = { paymentType: '현금', paymentStatus: '납부', ...received }
  // An equal one that the user has seen.
  const stored: object[] = [{ ...entry, id: 1 }]
  let isOver: boolean | undefined
  vi.spyOn($dialog, 'form').mockImplementation(async (_form, _props, { store }) => {
    // The colleague's payment arrives after `choose` has noted the ids on screen, so it counts as
    // unseen. The equal one with id 1 was noted and leads to no question.
    stored.push({ ...entry, id: 2, ...theirs })
    isOver = await store!(received as never)
    return null
  })
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
  // Each answer copies the list. Otherwise a later push would also change a list that was already
  // delivered.
  fakeServer({
    'GET /getPaymentHistory/:orderId': () => ({ data: [...stored] }),
    'POST /savePaymentHistory': (input) => void stored.push({ ...input, id: 3 }),
  })
  // "현금" is already the method here. The form opens nevertheless, because the order is no claim
  // and cash can be received repeatedly.
  const payments = effectScope().run(() => usePayments(createOrderEditor(7, {}, { isOrder: true })))!
  await vi.waitFor(() => expect(payments.entries).toHaveLength(1))
  await payments.choose('현금')
  expect([question.mock.calls.length, stored.length - 1, isOver]).toEqual(expected)
})

test('payments that were stored in the background are shown', async () => {
  const stored: object[] = []
  fakeServer({ 'GET /getPaymentHistory/:orderId': () => ({ data: [...stored] }) })
  const payments = effectScope().run(() => usePayments(createOrderEditor(7, {}, { isOrder: true })))!
  stored.push({ id: 1, paymentType: '현금', paymentAmount: 30_000 })
  emitPageEvent('background-work-done')
  await vi.waitFor(() => expect(payments.entries).toHaveLength(1))
})

// Signs, fractions, zero and units in words are refused rather than converted: "5만" doesn't become
// 50,000. The row of eleven digits is a whole number and fails only because of its size.
test.each([
  ['-5000', '결제 금액을 입력해주세요'],
  ['12.5', '결제 금액을 입력해주세요'],
  ['0', '결제 금액을 입력해주세요'],
  ['5만', '결제 금액을 입력해주세요'],
  ['01012345678', AMOUNT_TOO_HIGH],
  ['5000', undefined],
])('a received amount of "%s" is an error: %s', async (typed, message) => {
  const form = mount(PaymentForm, { props: { method: '현금' } })
  await form.get('[placeholder="결제 금액을 입력하세요"]').setValue(typed)
  // `submit` returns either the values or an object with a message, so one matcher serves both
  // cases. The typed text "5000" has to come back as a number.
  expect((form.vm as unknown as FormBody<object>).submit()).toMatchObject(
    message ? { message } : { paymentAmount: 5000 },
  )
})

test('a payment form closes even if the payments are reloaded at the same time', async () => {
  const received = { paymentAmount: 30_000, paymentDate: '2027-01-01' }
  let isStored: boolean | undefined
  vi.spyOn($dialog, 'form').mockImplementation(async (_form, _props, { store }) => {
    const storing = store!(received as never)
    // The POST being second to last means that the reload after it has been sent and is still
    // waiting for its answer. That takes only 50 ms, hence the short polling interval.
    await vi.waitFor(() => expect(asked.at(-2)![0]).toBe('POST /savePaymentHistory'), { interval: 1 })
    // This second reload overlaps the one that `store` is waiting for. `store` must still finish,
    // or the form would stay open for good.
    void payments.reload()
    isStored = await storing
    return received as never
  })
  const asked = fakeServer({
    'GET /getPaymentHistory/:orderId': () =>
      new Promise((resolve) => setTimeout(() => resolve({ data: [] }), 50)),
    'POST /savePaymentHistory': () => {},
    'PUT /order/:id/payment': () => ({}),
  })
  const order = createOrderEditor(7, {})
  const payments = effectScope().run(() => usePayments(order))!
  // Not awaited, so that a `store` that never finishes shows as a failed wait for `isStored`.
  void payments.choose('카드')
  await vi.waitFor(() => expect(isStored).toBe(true))
})

test('payments of one day keep the order of entry', () => {
  const cash = { paymentType: '현금', paymentStatus: '납부', paymentAmount: 10_000 }
  const paid = (id: number, paymentDate: string) => ({ ...cash, id, paymentDate })
  // Ids 2 and 4 share a day and are sorted by id. Id 3 was entered before 4 but has a later date,
  // so it comes last. Positions are counted after sorting.
  const newestFirst = [paid(4, '2027-01-01'), paid(3, '2027-01-05'), paid(2, '2027-01-01')]
  expect(entriesOf(newestFirst).map(({ key, position }) => [key, position])).toEqual([
    [2, 1],
    [4, 2],
    [3, 3],
  ])
})

// One bed for 50,000 with 30,000 paid leaves 20,000. A cancelled order owes nothing, whatever its
// lines add up to.
test.each([
  ['an order', 0, 20_000],
  ['a cancelled order', 1, 0],
])('unpaid amount of %s', async (_, is_canceled, unpaid) => {
  const bed = { id: 1, name: '침대', quantity: 1, buyprice: 50_000, selected_target: '구입' }
  const cash = { id: 1, paymentType: '현금', paymentStatus: '납부', paymentAmount: 30_000 }
  const flags = {
    hasRentalProduct: false,
    hasOxygenGenerator: false,
    hasDiabetesProduct: false,
    hasAssistanceProduct: false,
  }
  fakeServer({
    'GET /orderDetail/:id': () => ({ order: { num: 7, payment: '현금', is_canceled }, products: [bed] }),
    'GET /orderType/:id': () => flags,
    'GET /getPaymentHistory/:orderId': () => ({ data: [cash] }),
  })
  const order = createOrderEditor(7, {}, { isOrder: true })
  // Loaded first, because `usePayments` copies the method from the order just once, when it is
  // called.
  await order.load()
  const payments = effectScope().run(() => usePayments(order))!
  await vi.waitFor(() => expect([payments.paid, payments.unpaid]).toEqual([30_000, unpaid]))
})

test('a memo that a colleague has changed, too, needs a confirmation', async () => {
  let memo = '계좌 안내'
  fakeServer({
    'GET /getPaymentHistory/:orderId': () => ({
      data: [{ id: 1, paymentType: '현금', paymentStatus: '납부', paymentAmount: 1, paymentDate: '', memo }],
    }),
    'POST /updatePaymentMemo/:id': (input) => void (memo = input.memo!),
  })
  // The first question is dismissed and the later ones are confirmed, so the same call can be
  // tried with both outcomes.
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValueOnce(null).mockResolvedValue('ok')
  const payments = effectScope().run(() => usePayments(createOrderEditor(7, {}, { isOrder: true })))!
  memo = '입금 확인'
  // The list may be reloaded while the user types.
  await payments.load()
  // The last argument is the memo from which the user started. It no longer equals the stored "입금
  // 확인", although the list has been reloaded, and this difference brings up the question.
  const store = () => payments.setMemo(1, '계좌 재안내', '계좌 안내')
  expect([await store(), memo]).toEqual([false, '입금 확인'])
  // The stored memo has to appear before the typed one, so that the user sees what would be
  // overwritten.
  expect(question.mock.calls[0][0].html).toMatch(/메모.*입금 확인.*계좌 재안내/)
  expect([await store(), memo, payments.entries[0].memo]).toEqual([true, '계좌 재안내', '계좌 재안내'])
})
