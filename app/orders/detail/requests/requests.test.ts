/*
 * Runs `changeStep` against a faked server, with the dialogs mocked so that each answers at once.
 * Both tests open the page with return number 50, which belongs to order 7 and stands at step 2.
 * The first follows a chosen step to the closing message, the second meets a step that changed
 * while the form was open.
 */
import { expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import { fakeServer } from '@/testing/fake-server'
import { createOrderEditor } from '../record/order-editor'
import { useRequests } from './useRequests'

// Step 4 warns instead of reporting success, because the faked payment of 230,000 and the cash
// receipt still stand; each gets its own line of the text.
test.each([
  [3, 'success', /^반품 상태가 변경되었습니다\.$/],
  [4, 'warning', /결제 230,000원이 남아 있습니다.*\n.*현금영수증/],
] as const)(
  'a return that reaches step %s reports what staff must settle: %s',
  async (return_status, kind, told) => {
    const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
    vi.spyOn($dialog, 'form').mockResolvedValue({ status: return_status })
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const asked = fakeServer({
      'GET /getReturnOrders': () => ({
        data: [
          { return_id: 1, return_order_id: 50, original_order_id: 7, return_date: '', return_status: 2 },
        ],
      }),
      'GET /getAsOrders': () => ({ data: [] }),
      'GET /orderDetail/:id': () => ({ order: { num: 7 }, products: [] }),
      'POST /changeReturnOrderStatus': () => {},
      'GET /getPaymentHistory/:orderId': () => ({
        data: [{ id: 1, paymentStatus: '납부', paymentAmount: 230_000 }],
      }),
      'GET /checkDocumentIssuance': () => ({ cashReceipt: 'R-1' }),
    })
    const order = createOrderEditor(50, { orderUpdated() {} })
    await order.load()
    await useRequests(order).changeStep()
    expect(alert).toHaveBeenCalledExactlyOnceWith(kind, expect.anything(), expect.stringMatching(told))
    expect(asked).toContainEqual(['POST /changeReturnOrderStatus', { return_order_id: 50, return_status }])
  },
)

test('the step that a colleague has set meanwhile is replaced only after a question', async () => {
  const request = {
    return_id: 1,
    return_order_id: 50,
    original_order_id: 7,
    return_date: '',
    return_status: 2,
  }
  // The form changes the server's step before it answers: the first read gave 2, the comparison
  // then reads 4, and the choice is 3. `request` is spread anew for each reply, so the first one
  // keeps its 2.
  vi.spyOn($dialog, 'form').mockImplementation(async () => {
    request.return_status = 4
    return { status: 3 } as never
  })
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  const asked = fakeServer({
    'GET /getReturnOrders': () => ({ data: [{ ...request }] }),
    'GET /getAsOrders': () => ({ data: [] }),
    'GET /orderDetail/:id': () => ({ order: { num: 7 }, products: [] }),
  })
  const order = createOrderEditor(50, {})
  await order.load()
  await useRequests(order).changeStep()
  expect(confirm.mock.lastCall![0].html).toMatch(/반품 상태.*환불\/교환.*검수/)
  // The question was answered with null, so the colleague's step has to stay.
  expect(asked.map(([on]) => on)).not.toContain('POST /changeReturnOrderStatus')
})
