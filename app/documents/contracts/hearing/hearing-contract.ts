/*
 * Combines a claim with the facts of its order into the editable data of a hearing aid contract,
 * and works without a claim too, leaving the device and price empty.
 */
import type { AssistiveClaim } from '@bridge/server'
import { birthDateFromResidentNumber, todayInKorea } from '@/core'
import type { OrderFacts } from '../order-facts'

/** The ear and the price come from the claim. */
export function createHearingContract(row: AssistiveClaim | null, { customer, company }: OrderFacts) {
  // A missing, zero or non-numeric amount becomes 0, which is printed as an empty text instead of
  // "0".
  const paid = Number(row?.actual_purchase_amount) || 0
  const price = paid ? paid.toLocaleString('ko-KR') : ''
  const empty = { model: '', manufacturer: '', price: '' }
  const bought = { model: row?.model_name ?? '', manufacturer: row?.manufacturer_name ?? '', price }
  // Each ear gets its own copy, so an edit on one side cannot reach the other. Without '우' or '좌'
  // both ears stay empty, while `total` still has the price.
  return {
    right: row?.device_lr === '우' ? { ...bought } : { ...empty },
    left: row?.device_lr === '좌' ? { ...bought } : { ...empty },
    total: price,
    customer: { ...customer, birth: birthDateFromResidentNumber(customer.number) },
    company: { ...company },
    date: todayInKorea(),
    signature: '',
  }
}
export type HearingContract = ReturnType<typeof createHearingContract>
