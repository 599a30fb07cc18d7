import type { Input, RentalChange, RentalHistoryEntry } from '@bridge/server'
import { act, ask, redo, RefusedPayload, sendWhole, storeCompared } from '@/core'
import { fieldsOf } from '@/orders/detail'
import { momentOf } from './periods'
import { rentalChange, storeChanged } from './rental-change'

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
  /** The entries of the history before the end was moved. */
  known?: number[]
  /** Somebody else has extended it in the same moment: nothing is left of this one. */
  refusal?: string
}
export type Payment = Extension['payment']

const silent = { silent: true }

const readRental = async (id: number) =>
  rentalChange(fieldsOf((await ask('GET /orderDetail/:id', { id }, silent)).order))
const readHistory = async (orderId: number) =>
  (await ask('GET /getRentalHistory/:orderId', { orderId }, silent)).data

/** The new end that an extension has noted. */
const endIn = (memo: string | null | undefined) => /연장되어 (\d{4}-\d\d-\d\d)/.exec(memo ?? '')?.[1] ?? ''
const movedTo = (end: string) => `대여 종료일이 이미 ${end || '없음'}(으)로 바뀌어 연장하지 않았습니다.`

/** Counted from the end that the user has seen: what a colleague has extended meanwhile is not topped. */
async function moveEnd({ orderId, seen, end, read, typed }: Extension, isAgain: boolean) {
  const entries = isAgain ? undefined : await readHistory(orderId).catch(() => undefined)
  await storeCompared(async () => {
    let now = await readRental(orderId)
    const current = now.rental_end ?? ''
    if (isAgain && current === end) return
    if (current !== seen) throw new RefusedPayload(movedTo(current))
    isAgain = true
    await sendWhole(read, {
      before: now,
      // What colleagues have changed since the page was read stays; where both did, the next save of the page asks. A
      // delivery status merely chosen on screen would be a collection without devices.
      after: { ...redo(read, typed, now), rental_end: end, delivery_status: now.delivery_status },
      read: async () => (now = await readRental(orderId)),
      send: (next) => storeChanged(orderId, now, next),
    })
  })
  return { known: entries?.map(({ num }) => num) }
}

async function notePayment({ orderId, payment }: Extension): Promise<void> {
  await ask('POST /saveRentalHistory', { orderId, ...payment }, silent)
}

/**
 * Of several who extend from the same end in the same moment the first to note a payment has extended. The others take
 * theirs back.
 */
async function giveWay({ orderId, end, payment, known }: Extension): Promise<Partial<Extension> | void> {
  if (!known) return
  const moment = Date.parse(payment.date)
  const isMine = (entry: RentalHistoryEntry) => {
    const noted = momentOf(entry)
    const isThen = noted === moment || (noted % 1000 === 0 && Math.abs(noted - moment) < 1000)
    return isThen && entry.memo === payment.memo && entry.payment_type === payment.paymentType
  }
  const [first, ...later] = (await readHistory(orderId))
    .filter(({ num, memo }) => !known.includes(num) && endIn(memo))
    .sort((one, other) => one.num - other.num)
  const mine = later.filter(isMine)
  for (const { num } of mine) await ask('DELETE /deleteRentalHistory/:num', { num }, silent)
  // A server that keeps no more than the second shows the same payment twice: one of them stays.
  if (!mine.length || isMine(first)) return
  const theirs = endIn(first.memo)
  if (theirs !== end) await storeChanged(orderId, {}, { rental_end: theirs })
  return { refusal: movedTo(theirs) }
}

export const extension = act<Extension>('extension', [moveEnd, notePayment, giveWay])
