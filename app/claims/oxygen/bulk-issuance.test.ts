/*
 * Checks which claims get a row for issuing documents, and how order data is merged into the rows
 * when a fake server answers for the orders.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fakeServer } from '@/testing/fake-server'
import { patientRow } from './board/patient-row'
import { issuanceRows, withOrders } from './bulk-issuance'

afterEach(() => vi.restoreAllMocks())
/**
 * The order id equals the claim number, so the email of an order shows which row received it.
 */
const claim = (num: number, status: string, patient_type = '일반') =>
  patientRow({ num, order_id: num, number: '5201011234567', name: '김하늘', status, patient_type })

test('a claim is offered once, while it can still need documents', () => {
  const claims = [
    claim(1, '청구등록', '차상위'),
    claim(1, '청구등록', '차상위'),
    claim(2, '청구정보저장'),
    claim(3, '서류전송', '기초'),
    claim(4, '청구완료', '기초'),
    claim(5, '서류전송', '의료급여'),
  ]
  // With '기초' as the basic type, claim 3 is due at '서류전송' while claim 5 at the same stage is not.
  // Claim 4 is complete, and the second claim 1 is a duplicate.
  const rows = issuanceRows(claims, ['기초'])
  expect(rows.map(({ num, customerType }) => [num, customerType])).toEqual([
    [1, '차상위'],
    [3, '기초'],
  ])
  expect(rows[0]).toMatchObject({ residentNumber: '5201011234567', homeCount: '' })
})

test('orders are read a hundred at a time, and rows keep their places', async () => {
  // Order 7 is left out of the answer: its row must stay at index 6 without an email.
  const asked = fakeServer({
    'POST /orderDetailsBatch': ({ orderIds }) => ({
      data: orderIds
        .filter((id) => id !== 7)
        .map((orderId) => ({ orderId, order: { num: orderId, email: `${orderId}@a.kr` }, products: [] })),
    }),
  })
  const rows = await withOrders(
    issuanceRows(
      Array.from({ length: 250 }, (_, index) => claim(index + 1, '청구등록')),
      [],
    ),
  )
  expect(asked.map(([, { orderIds }]) => (orderIds as number[]).length)).toEqual([100, 100, 50])
  expect([rows[6].email, rows[249].email, rows.length]).toEqual([undefined, '250@a.kr', 250])
})
