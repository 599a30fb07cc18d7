/*
 * Turns the order's fields into the change that the server stores for a rental, and gives the
 * order editor its way to save with it. Empty dates become null and the delivery choices become
 * numbers.
 */
import type { RentalChange } from '@bridge/server'
import type { OrderEditor, OrderStoring } from '@/orders/detail'
import { ask } from '@/core'

type Fields = OrderEditor['fields']

/** Fields of the order that the rental page can change. */
export const rentalChange = (fields: Fields): RentalChange => ({
  rental_start: fields.rental_start || null,
  rental_end: fields.rental_end || null,
  oxygen_first_start: fields.oxygen_first_start || null,
  oxygen_start: fields.oxygen_start || null,
  oxygen_end: fields.oxygen_end || null,
  diabetes_start: fields.diabetes_start || null,
  diabetes_end: fields.diabetes_end || null,
  delivery_method: Number(fields.delivery_method),
  delivery_status: Number(fields.delivery_status),
  delivery_date: fields.delivery_date || null,
  delivery_time: Number(fields.delivery_time),
})

export const storingRental: OrderStoring = {
  send: async (orderId, fields, _now, _before, request) => {
    // Sends the full set of these fields with each save, changed or not, so an emptied date
    // reaches the server as null.
    await ask('POST /updateRental/:orderId', { orderId, ...rentalChange(fields) }, request)
  },
  screen: 'rental-detail',
  done: ['수정 완료', '주문이 성공적으로 수정되었습니다.'],
  failed: '수정 실패',
}
