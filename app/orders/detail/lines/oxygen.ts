/*
 * Opens the screens for the history and the replacement of an oxygen device. A replacement first
 * makes sure that the order's lines are stored, then hands the stored lines to the screen and
 * reloads the order once the device was replaced.
 */
import { $dialog, openScreen } from '@/core'
import { toSentLines } from '../../shared/sent-lines'
import { oxygenNumbers } from '../claim/claim-order'
import type { OrderEditor } from '../record/order-editor'

export const showOxygenHistory = (order: OrderEditor) =>
  openScreen('oxygen-history', {
    rentalId: order.stored.rental_id,
    oxyNumbers: oxygenNumbers(order.storedLines),
    customerName: order.fields.name,
  })

/** Unsaved lines still contain the old device. Saving them after the replacement would restore it. */
async function areLinesStored(order: OrderEditor): Promise<boolean> {
  const [now, stored] = [order.lines, order.storedLines].map((lines) =>
    JSON.stringify(toSentLines(lines, 'stored')),
  )
  if (now === stored) return true
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '저장하지 않은 품목 변경이 있습니다',
    text: '주문서를 먼저 저장한 뒤 산소발생기를 교체합니다.',
    ok: '저장',
    cancel: '취소',
  })
  // Cancelling or closing the question stops the replacement, and so does a save that returns
  // false.
  return answer === 'ok' && order.save()
}

export async function replaceOxygen(order: OrderEditor): Promise<void> {
  if (!(await areLinesStored(order))) return
  await openScreen('oxygen-replacement', {
    orderId: order.id,
    rentalId: order.stored.rental_id,
    existingProducts: order.storedLines,
    async onReplaced() {
      // The reload comes first, so that the order already holds the new lines when others are
      // notified.
      await order.load()
      order.notify.orderUpdated()
    },
  })
}
