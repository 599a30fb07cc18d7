import type { Input, RentalChange, StoredOrder } from '@bridge/server'
import { $format, ask, mergeEdits, RefusedPayload, resumableJob, saveCompared } from '@/core'
import { dayOf } from '@/core/text/days'
import { fieldsOf } from '@/orders/detail'
import { rentalChange } from './rental-change'

/** An extension of a rental, with its payment. */
interface Extension {
  orderId: number
  /** The end that the user has seen, and the new one. */
  seen: string
  end: string
  /** The rental as read, and as edited on the page. Other edits are stored along with the end. */
  read: RentalChange
  typed: RentalChange
  payment: Omit<Input<'POST /saveRentalHistory'>, 'orderId'>
}
export type Payment = Extension['payment']

interface NewPayment {
  type: '연장' | '결제'
  paymentType: string
  paymentAmount: number
  memo: string
  /** Now by default. */
  date?: string
}
/** A payment for a rental. Money by virtual account or automatic transfer arrives later. */
export const rentalPayment = (
  { rental_id }: StoredOrder,
  { date = new Date().toISOString(), ...payment }: NewPayment,
) => ({
  rentalId: rental_id ?? null,
  paymentNumber: null,
  paymentStatus: ['가상계좌', 'CMS'].includes(payment.paymentType) ? '대기' : '납부',
  date,
  ...payment,
})

const silent = { silent: true }

/** Stopped, collected and cancelled rentals are not extended: no rent is due for them. */
export const extensionError = ({ rental_status, is_canceled }: StoredOrder): string =>
  Number(rental_status) || is_canceled ? '대여 중인 주문만 연장할 수 있습니다.' : ''

/** Memo of the history entry. `extendedTo` reads the new end from it. */
export const extensionMemo = (period: string, end: string): string =>
  `대여 종료일이 ${period} 연장되어 ${end}로 변경되었습니다.`
export const extendedTo = (memo: string | null | undefined): string =>
  /연장되어 (\d{4}-\d\d-\d\d)/.exec(memo ?? '')?.[1] ?? ''

/** Refuses if the end is no longer the one that the user has seen, because a colleague has extended the rental. */
async function moveEnd(
  { orderId, seen, end, read, typed, payment }: Extension,
  isResumed: boolean,
): Promise<void> {
  async function compare() {
    const { order: now } = await ask('GET /orderDetail/:id', { id: orderId }, silent)
    const current = dayOf(now.rental_end)
    if (isResumed && current === end) return { conflicts: [], change: null }
    isResumed = true
    const fault = extensionError(now)
    if (fault) throw new RefusedPayload(fault)
    if (current !== seen) {
      const unpaid = `${payment.paymentType} ${$format.won(payment.paymentAmount)} 결제도 저장하지 않았습니다.`
      const text = `대여 종료일이 이미 ${current || '없음'}(으)로 바뀌어 연장하지 않았습니다.\n${unpaid}`
      throw new RefusedPayload(text)
    }
    // Changes by colleagues stay. If both have changed a field, the next save of the page asks.
    const theirs = rentalChange(fieldsOf(now))
    const { merged, conflicts } = mergeEdits(read, typed, theirs)
    for (const name of conflicts) Object.assign(merged, { [name]: theirs[name] })
    // Not the status chosen on the page: stored here, it would be a collection without devices.
    const delivery_status = Number(now.delivery_status ?? 0)
    return { conflicts: [], change: { orderId, ...merged, rental_end: end, delivery_status } }
  }
  await saveCompared(compare, async ({ change }, request) => {
    if (change) await ask('POST /updateRental/:orderId', change, request)
  })
}

async function savePayment({ orderId, payment }: Extension): Promise<void> {
  await ask('POST /saveRentalHistory', { orderId, ...payment }, silent)
}

export const extension = resumableJob<Extension>('extension', [moveEnd, savePayment])
