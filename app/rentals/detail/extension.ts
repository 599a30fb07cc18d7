import type { Input, RentalChange, StoredOrder } from '@bridge/server'
import { $format, ask, mergeEdits, RefusedPayload, resumableJob, saveCompared } from '@/core'
import { dayOf } from '@/core/text/days'
import { fieldsOf } from '@/orders/detail'
import { rentalChange } from './rental-change'

/** A rental goes on, and the payment for that is noted. */
interface Extension {
  orderId: number
  /** The end that the user has seen, and the new one. */
  seen: string
  end: string
  /** The rental as it was read and as it stands on the page, whose other changes are stored along with the end. */
  read: RentalChange
  typed: RentalChange
  payment: Omit<Input<'POST /saveRentalHistory'>, 'orderId'>
}
export type Payment = Extension['payment']

const silent = { silent: true }

/** Stopped, collected and cancelled rentals are not extended: nobody would owe the money. */
export const whyNotExtended = ({ rental_status, is_canceled }: StoredOrder): string =>
  Number(rental_status) || is_canceled ? '대여 중인 주문만 연장할 수 있습니다.' : ''

/** How an entry of the history says to which day the rental was extended. */
export const extensionMemo = (period: string, end: string): string =>
  `대여 종료일이 ${period} 연장되어 ${end}로 변경되었습니다.`
export const extendedTo = (memo: string | null | undefined): string =>
  /연장되어 (\d{4}-\d\d-\d\d)/.exec(memo ?? '')?.[1] ?? ''

/** Counted from the end that the user has seen: what a colleague has extended meanwhile is not topped. */
async function moveEnd(
  { orderId, seen, end, read, typed, payment }: Extension,
  isAgain: boolean,
): Promise<void> {
  async function compare() {
    const { order: now } = await ask('GET /orderDetail/:id', { id: orderId }, silent)
    const current = dayOf(now.rental_end)
    if (isAgain && current === end) return { conflicts: [], change: null }
    isAgain = true
    const fault = whyNotExtended(now)
    if (fault) throw new RefusedPayload(fault)
    if (current !== seen) {
      const unpaid = `${payment.paymentType} ${$format.price(payment.paymentAmount)}원 결제도 저장하지 않았습니다.`
      const text = `대여 종료일이 이미 ${current || '없음'}(으)로 바뀌어 연장하지 않았습니다.\n${unpaid}`
      throw new RefusedPayload(text)
    }
    // What colleagues have changed since the page was read stays; where both did, the next save of the page asks.
    const theirs = rentalChange(fieldsOf(now))
    const { merged, conflicts } = mergeEdits(read, typed, theirs)
    for (const name of conflicts) Object.assign(merged, { [name]: theirs[name] })
    // Merely chosen on screen, it would be a collection without devices.
    const delivery_status = Number(now.delivery_status ?? 0)
    return { conflicts: [], change: { orderId, ...merged, rental_end: end, delivery_status } }
  }
  await saveCompared(compare, async ({ change }, request) => {
    if (change) await ask('POST /updateRental/:orderId', change, request)
  })
}

async function notePayment({ orderId, payment }: Extension): Promise<void> {
  await ask('POST /saveRentalHistory', { orderId, ...payment }, silent)
}

export const extension = resumableJob<Extension>('extension', [moveEnd, notePayment])
