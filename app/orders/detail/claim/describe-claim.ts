/*
 * Builds the text by which a user tells claims of an order apart. Diabetes and assistance return
 * early, and whatever is left is read as an oxygen claim. Empty values appear as "-", so the
 * titles and the line with the registration date keep their form.
 */
import type { AssistiveClaim, DiabetesClaim, OxygenClaim } from '@bridge/server'
import { suppliesOf, type AnyClaim, type ClaimKind } from '@/claims'
import { $format } from '@/core'
import { dayOf } from '@/core/text/days'

/** Title and details that distinguish the claims of one order. */
export function describeClaim(kind: ClaimKind, claim: AnyClaim): { title: string; lines: string[] } {
  const facts = (label: string, value?: string | null) =>
    `${label}: ${value || '-'} | 등록일: ${dayOf((claim as { created_at?: string }).created_at) || '-'}`
  if (kind === 'diabetes') {
    const { diabetes_date } = claim as DiabetesClaim
    return {
      title: suppliesOf(claim),
      lines: [facts('처방전 발행일', dayOf(diabetes_date))],
    }
  }
  if (kind === 'assistance') {
    const { assistance_device_category, purchase_date } = claim as AssistiveClaim
    return { title: assistance_device_category || '-', lines: [facts('구입일', dayOf(purchase_date))] }
  }
  const oxygen = claim as OxygenClaim
  // Without a start date the list is empty, so spreading it adds nothing. If neither device has
  // one, the whole line "사용기간" is dropped below.
  const used = (label: string, start?: string | null, end?: string | null) =>
    start ? [`${label} ${$format.period(dayOf(start), dayOf(end))}`] : []
  const uses = [
    ...used('가정용', oxygen.home_start_date, oxygen.home_end_date),
    ...used('휴대용', oxygen.mobile_start_date, oxygen.mobile_end_date),
  ]
  return {
    title: `가정용 ${oxygen.home_count || '-'} / 휴대용 ${oxygen.mobile_count || '-'}`,
    lines: [facts('접수구분', oxygen.receipt_type), ...(uses.length ? [`사용기간: ${uses.join(', ')}`] : [])],
  }
}
