/*
 * Runs `useClaimStatus` on a real order editor against a fake server. The shown status may change
 * only after the server has stored it, after a page event that names the order, or after a load
 * that brings another value. `claimStatusChanged` stands at the end of that path and shows whether
 * the order list would hear of it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { $dialog, emitPageEvent } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { createOrderEditor, type OrderEvents } from '../record/order-editor'
import type { Claim } from './useClaim'
import { useClaimStatus } from './useClaimStatus'

// The spied `$dialog.form` never renders the component, so an empty one is enough.
vi.mock('./RejectForm.vue', () => ({ default: {} }))
afterEach(() => vi.restoreAllMocks())

test('a rejection is recorded once, even if storing the status fails first', async () => {
  const reason = { rejectCategory: '서류미비', rejectReason: '' }
  // The first call acts like a cancelled form. Later calls submit the reason through `store` and
  // close with it only if storing succeeds.
  const form = vi.spyOn($dialog, 'form').mockResolvedValueOnce(null)
  form.mockImplementation(async (_form, _props, { store }) =>
    (await store!(reason as never)) ? (reason as never) : null,
  )
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  const [recorded, told] = [vi.fn(), vi.fn()]
  let isDown = true
  fakeServer({
    'POST /claimReject': recorded,
    'POST /updateClaimDisplayStatus': () => {
      if (isDown) throw refusal(500)
    },
  })
  const order = createOrderEditor(7, { claimStatusChanged: told } as unknown as OrderEvents)
  const claim = { kind: 'oxygen', latest: { num: 3 }, loadRejects: async () => {} } as unknown as Claim
  const status = useClaimStatus(order, claim)

  await status.saveClaimDisplayStatus('미청구')
  await status.saveClaimDisplayStatus('반려')
  expect([status.current, recorded.mock.calls.length]).toEqual(['미청구', 0])
  // Here the rejection is recorded, but the status request fails, so neither the shown status nor
  // the list changes.
  await status.saveClaimDisplayStatus('반려')
  expect([status.current, told.mock.calls.length]).toEqual(['미청구', 0])
  isDown = false
  // Only the status is left to store. The form doesn't open a third time, and `recorded` stays at
  // one call.
  await status.saveClaimDisplayStatus('반려')
  expect([status.current, told.mock.calls]).toEqual(['반려', [['반려']]])
  expect(recorded.mock.calls).toMatchObject([[{ orderId: 7, claimDataId: 3, ...reason }]])
  expect(form).toHaveBeenCalledTimes(2)
})

test('an order shows that its claims were completed on another page', () => {
  const status = useClaimStatus(createOrderEditor(7, {} as OrderEvents), {} as Claim)
  emitPageEvent('claim-display-status-completed', { orderIds: [8] })
  expect(status.current).toBe('미청구')
  emitPageEvent('claim-display-status-completed', { orderIds: [7, 8] })
  expect(status.current).toBe('청구완료')
})

test('the order list is notified when a claim is withdrawn', async () => {
  let claim_display_status = '청구완료'
  fakeServer({
    'GET /orderDetail/:id': () => ({ order: { num: 7, claim_display_status }, products: [] }),
    'GET /orderType/:id': () => {
      throw refusal(500)
    },
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const told = vi.fn()
  const order = createOrderEditor(7, { claimStatusChanged: told }, { isOrder: true })
  useClaimStatus(order, {} as Claim)
  await order.load()
  // Neither the first load nor a second one with the same status is a change, so nothing is
  // reported.
  await order.load()
  expect(told).not.toHaveBeenCalled()
  claim_display_status = '청구진행중'
  await order.load()
  // Waits because the notification may arrive after `load` has resolved.
  await vi.waitFor(() => expect(told.mock.calls).toEqual([['청구진행중']]))
})
