/*
 * Runs cancellation through a real order editor and useCollection against a fake server, with
 * dialogs replaced by spies. The first test saves the status "6" and checks the closing report for
 * different leftovers. The second lets a colleague cancel between loading and saving, and counts
 * how often the order is stored.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { $dialog, globalMessageSystem } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { createOrderEditor } from '../record/order-editor'
import { useCollection } from './useCollection'

afterEach(() => vi.restoreAllMocks())

const payment = (id: number, paymentStatus: string) => ({ id, paymentStatus, paymentAmount: 30_000 })
/**
 * The amount is a text here but a number in payment above, so the sum has to cope with both.
 */
const rent = (payment_type: string, payment_status: string) => ({
  num: 1,
  type: '연장',
  payment_type,
  payment_status,
  payment_amount: '70000',
})

// Columns are the case, the payments, the issued documents, the kind of alert and words its text
// must contain. In the row "money", two received payments of 30,000 give 60,000원. In "rent", the
// card payment counts as received and the waiting one as awaited.
test.each([
  ['nothing', [payment(1, '미납')], {}, 'success', []],
  ['money', [payment(1, '납부'), payment(2, '납부')], {}, 'warning', ['60,000원']],
  ['rent', [], {}, 'warning', ['70,000원', '가상계좌로 보낸 결제']],
  ['documents', [], { taxInvoice: 'T-1', cashReceipt: 'R-1' }, 'warning', ['세금계산서, 현금영수증']],
  ['claims', [], {}, 'warning', ['세금계산서 2건', '청구 이력 1건']],
] as const)(
  'cancelling an order reports what staff must settle: %s',
  async (what, payments, issued, kind, told) => {
    for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {})
    const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
    // Stands in for a user who submits the form at once. It calls store and, like a closed form,
    // gives null if storing failed.
    vi.spyOn($dialog, 'form').mockImplementation(async (_, __, { store }) =>
      (await store!({ cancelDate: '2027-01-02' } as never)) ? ({} as never) : null,
    )
    // Set by the cancel request, so that the reload afterwards returns a cancelled order with
    // status 6.
    let is_canceled = 0
    const asked = fakeServer({
      'GET /orderDetail/:id': () => ({
        order: { num: 7, is_canceled, delivery_status: is_canceled ? 6 : 1 },
        products: [],
      }),
      'GET /orderType/:id': () => ({
        hasRentalProduct: kind === 'success',
        hasOxygenGenerator: false,
        hasDiabetesProduct: what === 'claims',
        hasAssistanceProduct: false,
      }),
      'GET /diabetesClaimData/:orderId': () => ({
        data: ['청구등록', '청구완료'].map((status, num) => ({ num, status, tax_invoice: `T-${num}` })),
      }),
      'GET /checkReturnStatus/:orderId': () => ({ isReturned: false }),
      'GET /companyMember/:companykey': () => ({ data: [] }),
      'GET /thebill/returnTermination': () => ({
        data: { members: [{ memberName: '김하늘', memberId: '7' }] },
      }),
      'GET /getPaymentHistory/:orderId': () => ({ data: [...payments] }),
      'GET /getRentalHistory/:orderId': () => ({
        data: what === 'rent' ? [rent('카드', '납부'), rent('가상계좌', '대기')] : [],
      }),
      'GET /checkDocumentIssuance': () => {
        // Without documents the request fails on purpose: the report has to appear all the same.
        if (!Object.keys(issued).length) throw refusal(500)
        return issued
      },
      'POST /cancelOrder': () => void (is_canceled = 1),
    })
    globalMessageSystem.setUserId('admin')
    const order = createOrderEditor(7, {}, { isOrder: true })
    await order.load()
    effectScope().run(() => useCollection(order))
    // The status alone is changed, so no question about unsaved edits comes up.
    order.fields.delivery_status = '6'
    await order.save()
    // The report is the last alert of the save.
    const [shown, title, text] = alert.mock.lastCall!
    expect([shown, title, order.stored.is_canceled]).toEqual([kind, '주문서가 취소되었습니다', true])
    for (const words of told) expect(text).toContain(words)
    // Only rentals are paid by monthly bank transfers.
    const asksBank = () => asked.some(([on]) => on === 'GET /thebill/returnTermination')
    expect(asksBank()).toBe(kind === 'success')
    const named = () => globalMessageSystem.messages.some(({ text }) => text?.includes('김하늘님'))
    // The cancellation doesn't wait for the answer about bank transfers, so the message may arrive
    // after save has ended.
    if (asksBank()) await vi.waitFor(() => expect(named()).toBe(true))
  },
)

test.each([
  ['ok', 1],
  [null, 0],
] as const)(
  'saving an order that a colleague has cancelled needs a confirmation: %s',
  async (answer, saves) => {
    const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
    vi.spyOn($dialog, 'alert').mockResolvedValue()
    vi.spyOn(console, 'error').mockImplementation(() => {})
    let stored = { num: 7, is_canceled: 0, delivery_status: 1, cancel_manager: '' }
    const asked = fakeServer({
      'GET /orderDetail/:id': () => ({ order: stored, products: [] }),
      'GET /checkReturnStatus/:orderId': () => ({ isReturned: false }),
      'PUT /order/:id': () => ({}),
    })
    const order = createOrderEditor(7, {}, { isOrder: true })
    await order.load()
    effectScope().run(() => useCollection(order))
    // A new object, so the order already loaded by the editor stays uncancelled until the next
    // request.
    stored = { num: 7, is_canceled: 1, delivery_status: 6, cancel_manager: '한지우' }
    order.fields.email = 'a@b.kr'
    await order.save()
    expect(question.mock.calls[0][0]).toMatchObject({
      title: '다른 사용자가 주문서를 취소했습니다',
      text: expect.stringContaining('한지우'),
    })
    // Accepting stores the order once, and dismissing the question stores nothing.
    expect(asked.filter(([on]) => on === 'PUT /order/:id')).toHaveLength(saves)
    // By now the page shows the cancellation, whichever answer was given, so saving again must not
    // repeat the question.
    await order.save()
    expect(question).toHaveBeenCalledOnce()
  },
)
