/*
 * Loads the documents of order 7 from a fake server and checks which returned goods are named.
 */
import { expect, test, vi } from 'vitest'
import { fakeServer } from '@/testing/fake-server'
import type { PaperOrder } from '../screens'
import { useOrderDocuments } from './useOrderDocuments'

test('refunded or exchanged goods of the order are named', async () => {
  const products = (name: string) => [{ product_name: name, quantity: -2 }]
  // Only the bed qualifies: the cushion has another status, and the wheelchair belongs to order 8.
  // Its quantity of -2 is shown as 2.
  const returned = (original_order_id: number, return_status: number, name: string) =>
    ({ original_order_id, return_status, products: products(name) }) as never
  fakeServer({
    'GET /checkDocumentIssuance': () => ({}),
    'GET /getReturnOrders': () => ({
      data: [returned(7, 4, '침대'), returned(7, 1, '방석'), returned(8, 4, '휠체어')],
    }),
  })
  const customer = { name: '김하늘', number: '', phone1: '' }
  const documents = useOrderDocuments({ orderId: 7, kind: '', customer, lines: [] } as unknown as PaperOrder)
  // Loading starts by itself on creation, so the test waits for the phase.
  await vi.waitFor(() => expect(documents.phase).toBe('ready'))
  expect(documents.returnedGoods).toEqual(['침대 2개'])
})
