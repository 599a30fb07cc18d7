import { withoutSpaces } from '@bridge/imports/person'
import { readTransfers } from '@/core/order/running-transfers'
import type { OrderEditor } from '../record/order-editor'

/** A relative can go on renting the device of a patient who has died. The patient's bank transfers then continue, too. */
export function watchEarlierPayer(order: OrderEditor): void {
  let tell: ((reason: string) => void) | null = null
  order.onSaving(async () => {
    const { stored, fields, flags } = order
    const isRented = (flags.hasRentalProduct || flags.hasOxygenGenerator) && !Number(stored.rental_status)
    const isOther = withoutSpaces(fields.name) !== withoutSpaces(stored.name)
    tell = isRented && !stored.is_canceled && isOther ? await readTransfers([order.id]) : null
    return true
  })
  order.onSaved(async () => tell?.('주문 고객이 바뀌어도 이전 고객의 자동이체는 계속됩니다.'))
}
