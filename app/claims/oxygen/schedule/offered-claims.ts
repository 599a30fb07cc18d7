import type { OxygenPatientRow } from '../board/patient-row'
import { PORTAL_STAGES } from '../stages'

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
  claimDate(one, other) {
    const [start, otherStart] = [useStart(one), useStart(other)]
    if (!start && !otherStart) return byId(one, other)
    return start === otherStart ? 0 : start > otherStart ? -1 : 1
  },
}

/** Claims at the insurer get no next cycle yet. */
export const offeredClaims = (rows: readonly OxygenPatientRow[], order: ClaimOrder): OxygenPatientRow[] =>
  rows.filter(({ status }) => !PORTAL_STAGES.includes(status)).sort(orders[order])
