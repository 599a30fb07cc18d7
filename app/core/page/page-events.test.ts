// @vitest-environment happy-dom
import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import { emitPageEvent, onPageEvents } from './page-events'

test('events reach listeners until their scope ends; an event without a detail is accepted', () => {
  const heard: unknown[] = []
  const scope = effectScope()
  // The listeners are tied to a scope only if one is current when they are added.
  scope.run(() =>
    onPageEvents({
      'claim-deleted': (claim) => heard.push(claim),
      'claim-display-status-completed': ({ orderIds = [] }) => heard.push(orderIds),
    }),
  )
  emitPageEvent('claim-deleted', { orderId: 3, claimId: 7 })
  // Without a detail the listener receives {}, so its default [] is recorded.
  dispatchEvent(new Event('claim-display-status-completed'))
  scope.stop()
  // Order 4 must not appear in `heard`.
  emitPageEvent('claim-deleted', { orderId: 4, claimId: 8 })
  expect(heard).toEqual([{ orderId: 3, claimId: 7 }, []])
})
