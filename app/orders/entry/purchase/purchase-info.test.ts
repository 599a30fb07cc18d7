/*
 * Checks the recipient data built from a blank draft, then from one with a delivery date.
 */
import { expect, test } from 'vitest'
import { blankDraft } from '../order-draft'
import { purchaseOrderInfo } from './purchase-info'

test('a shop receives the customer, the address and the requested delivery time', () => {
  const draft = blankDraft('2026-03-02', '')
  draft.postcode_obj.address1 = '서울 중구'
  expect(purchaseOrderInfo(draft)).toMatchObject({
    customerName: '매장',
    address: '서울 중구',
    deliveryRequest: '',
  })
  // Without a date the request was empty; now '1' adds the afternoon to it.
  Object.assign(draft.client_data_obj, { delivery_date: '2026-03-05', delivery_time: '1' })
  expect(purchaseOrderInfo(draft).deliveryRequest).toBe('2026-03-05 오후')
})
