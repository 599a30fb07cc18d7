import { daysBetween } from '@/core/text/days'
import type { OxygenPatientRow } from '../../oxygen/board/patient-row'
import { getMaxClaimCount, patientKey, pickOne } from '../../oxygen/board/picking'
import { countOf } from '../../oxygen/sides'

export const RECEIPT_TYPES = ['가정용', '휴대용', '동시접수'] as const

interface MonthView {
  year: number
  /** "" for all. */
  receiptType: string
  /** Limits the start of use; "" is open. */
  range: { start: string; end: string }
}

/** Start of use; "" if the claimed devices have none. */
export const usageStart = ({ receiptType, homeStartDate, mobileStartDate }: OxygenPatientRow): string =>
  ({ 가정용: homeStartDate, 휴대용: mobileStartDate, 동시접수: homeStartDate || mobileStartDate })[
    receiptType
  ] ?? ''

/** January to December of a year: each person once, in the month whose use begins nearest to today. */
export function monthsOf(
  claims: readonly OxygenPatientRow[],
  { year, receiptType, range }: MonthView,
  today: string,
): OxygenPatientRow[][] {
  const taking = claims.filter((claim) => {
    const start = usageStart(claim)
    return (
      start.startsWith(`${year}-`) &&
      (!receiptType || claim.receiptType === receiptType) &&
      start >= range.start &&
      (!range.end || start <= range.end)
    )
  })
  const distance = (claim: OxygenPatientRow) => Math.abs(daysBetween(today, usageStart(claim)))
  const nearest = (group: readonly OxygenPatientRow[]) =>
    group.reduce((best, claim) => (distance(claim) < distance(best) ? claim : best))
  const months = Array.from({ length: 12 }, (): OxygenPatientRow[] => [])
  for (const claim of pickOne(taking, nearest, patientKey)) {
    months[Number(usageStart(claim).slice(5, 7)) - 1].push(claim)
  }
  return months
}

/** "가정용 3차", "동시접수 3차/5차"; nothing before the first cycle. */
export function cycleText(claim: OxygenPatientRow): string {
  const { receiptType, homeCount, mobileCount } = claim
  const count = getMaxClaimCount(claim)
  if (!count) return ''
  return receiptType === '동시접수'
    ? `${receiptType} ${countOf(homeCount)}차/${countOf(mobileCount)}차`
    : `${receiptType} ${count}차`
}
