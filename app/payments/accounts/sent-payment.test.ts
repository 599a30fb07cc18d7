// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { OrderPayment } from '@bridge/server'
import { $dialog } from '@/core'
import { fakeServer, networkError } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { storePendingPayments, storeSentPayment } from './sent-payment'

// The first storing reaches the server but its answer is lost, and the history cannot be read
// either, so the payment stays pending. The retry must recognise the stored payment instead of
// adding a second one.
test('a payment whose storage was not confirmed is not stored again, although another page has added its account', async () => {
  vi.useFakeTimers()
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  const stored: OrderPayment[] = []
  let isReachable = true
  fakeServer({
    'GET /getPaymentHistory/:orderId': () => {
      if (!isReachable) throw networkError()
      return { data: stored }
    },
    'POST /savePaymentHistory': ({ orderId: _, ...payment }) => {
      stored.push({ ...payment, id: stored.length + 1 })
      // The row is kept before the error is thrown, and the history becomes unreachable too, so
      // the outcome stays unknown.
      isReachable = false
      throw networkError()
    },
  })
  const payment = {
    orderId: 7,
    paymentType: '가상계좌',
    paymentDate: '2026-01-05',
    paymentAmount: 50_000,
    paymentStatus: '대기',
    memo: '가상계좌: 신규생성 (농협)',
  }
  const sent = { on: 'POST /savePaymentHistory', payment } as const
  expect(await skipTimers(storeSentPayment(sent))).toBe(false)
  expect(confirm.mock.lastCall?.[0].text).toContain('저장되었는지 알 수 없습니다')

  isReachable = true
  // Status and memo now differ from what was sent, so a comparison of whole records would miss
  // this row.
  Object.assign(stored[0], { paymentStatus: '미납', memo: '가상계좌: 7901 (농협) #57' })
  expect(await skipTimers(storePendingPayments(7))).toBe(true)
  expect([stored.length, await storePendingPayments(7)]).toEqual([1, false])
})
