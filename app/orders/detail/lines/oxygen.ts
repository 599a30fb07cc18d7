import { openScreen } from '@/core'
import { oxygenNumbers } from '../claim/claim-order'
import type { StoredOrderState } from '../record/stored-order'

/** What has happened to the concentrators of an order. */
export const showOxygenHistory = (order: StoredOrderState) =>
  openScreen('oxygen-history', {
    rentalId: order.stored.rental_id,
    oxyNumbers: oxygenNumbers(order.storedLines),
    customerName: order.fields.name,
  })

/** Another concentrator for one of them. */
export const replaceOxygen = (order: StoredOrderState) =>
  openScreen('oxygen-replacement', {
    orderId: order.id,
    rentalId: order.stored.rental_id,
    existingProducts: order.storedLines,
    async onReplaced() {
      await order.load()
      order.tell.orderUpdated()
    },
  })
