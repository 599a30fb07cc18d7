import type { AnyClaim } from '@/claims'
import { $toast, stableStringify } from '@/core'
import { dayOf } from '@/core/text/days'
import type { OrderFields } from '../../shared/order-fields'

function periodOf(claim: AnyClaim | undefined): [start: string, end: string] {
  const { start_date, end_date } = (claim ?? {}) as { start_date?: string | null; end_date?: string | null }
  return [dayOf(start_date), dayOf(end_date)]
}

/**
 * Users enter a new prescription in the claim, but lists of orders and rentals use the period of the order. Only changes to the newest
 * claim are copied. Both lists start with the newest claim.
 */
export function copyPrescriptionPeriod(
  fields: Pick<OrderFields, 'oxygen_start' | 'oxygen_end'>,
  before: readonly AnyClaim[],
  now: readonly AnyClaim[],
): void {
  const [start, end] = periodOf(now[0])
  const known = before.find(({ num }) => num === now[0]?.num)
  if (stableStringify([start, end]) === stableStringify(periodOf(known))) return
  const { oxygen_start, oxygen_end } = fields
  if ((start || oxygen_start) === oxygen_start && (end || oxygen_end) === oxygen_end) return
  fields.oxygen_start = start || oxygen_start
  fields.oxygen_end = end || oxygen_end
  $toast.info('처방기간을 주문서에 옮겼습니다', "'주문수정'을 누르면 저장됩니다.")
}
