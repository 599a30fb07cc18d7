/*
 * Selects the claims from which a next cycle can be offered, and sorts such lists for display.
 * Rows are grouped by patient and order, one source is picked from each group or one for each
 * device, and stages that rule out a continuation are removed at the end.
 */
import { groupBy } from '@/core/group-by'
import type { OxygenPatientRow } from '../board/patient-row'
import { claimsToContinue, closestTo, patientOrderKey } from '../board/picking'
import { PORTAL_STAGES } from '../stages'

/** The claims that can be continued: one of each order, or one for each kind of device. Those at the insurer get no next cycle yet. */
export function offeredClaims(rows: readonly OxygenPatientRow[], today: string): OxygenPatientRow[] {
  const complete = rows.filter(({ status }) => status !== '청구정보저장')
  const sources = [...groupBy(complete, patientOrderKey).values()].flatMap((claims) => {
    const ofDevices = claimsToContinue(claims, today)
    return ofDevices.length ? ofDevices : closestTo(today)(claims)
  })
  // This comes after the picking on purpose: if the picked claim is at the insurer, no older claim
  // of the order is offered in its place.
  return sources.filter(({ status }) => !PORTAL_STAGES.includes(status))
}

export const CLAIM_ORDERS = [
  { value: 'default', label: '기본순' },
  { value: 'asc', label: '가나다순' },
  { value: 'desc', label: '가나다역순' },
  { value: 'latest', label: '최신등록순' },
  { value: 'claimDate', label: '청구일자기준' },
] as const
export type ClaimOrder = (typeof CLAIM_ORDERS)[number]['value']

const words = new Intl.Collator('ko-KR')
const useStart = ({ receiptType, homeStartDate, mobileStartDate, startDate }: OxygenPatientRow) =>
  receiptType === '휴대용' ? mobileStartDate : homeStartDate || startDate

type Order = (one: OxygenPatientRow, other: OxygenPatientRow) => number
const byId: Order = (one, other) => one.id - other.id
const orders: Record<ClaimOrder, Order> = {
  default: byId,
  asc: (one, other) => words.compare(one.name, other.name) || byId(one, other),
  desc: (one, other) => words.compare(other.name, one.name) || byId(one, other),
  latest: (one, other) => byId(other, one),
  // Latest start first: 2024-03-01 comes before 2024-02-01. An empty start is less than any day,
  // so undated rows go last, by id. Equal starts keep their incoming order, since the sort is
  // stable.
  claimDate(one, other) {
    const [start, otherStart] = [useStart(one), useStart(other)]
    if (!start && !otherStart) return byId(one, other)
    return start === otherStart ? 0 : start > otherStart ? -1 : 1
  },
}

export const sortClaims = (rows: readonly OxygenPatientRow[], order: ClaimOrder): OxygenPatientRow[] =>
  rows.toSorted(orders[order])
