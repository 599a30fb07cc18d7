import type { DiabetesClaim } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { diabetesClaimOfRow, diabetesStageOf, WITHOUT_DOCUMENTS, type DiabetesClaimForm } from '../record'

/** A stored claim for its card. Dates are "YYYY-MM-DD" or "". */
export interface DiabetesEntry {
  id: number
  claim: DiabetesClaimForm
  /** "1회" is the oldest. */
  title: string
  stage: string
  completedOn: string
  createdOn: string
}

/** Newest first, by date of prescription or else of creation. */
export function diabetesHistory(rows: readonly DiabetesClaim[]): DiabetesEntry[] {
  const dayBy = (row: DiabetesClaim) => dayOf(row.diabetes_date) || dayOf(row.created_at)
  return [...rows]
    .sort((one, other) => dayBy(other).localeCompare(dayBy(one)) || other.num - one.num)
    .map((row, at) => ({
      id: row.num,
      claim: diabetesClaimOfRow(row),
      title: `${rows.length - at}회`,
      stage: diabetesStageOf(row),
      completedOn: dayOf(row.claim_completed_date),
      createdOn: dayOf(row.created_at),
    }))
}

/** The patient's next claim, without dates, LOT numbers and issued documents. */
export const copiedClaim = (claim: DiabetesClaimForm): DiabetesClaimForm => ({
  ...claim,
  ...WITHOUT_DOCUMENTS,
  prescriptionDate: '',
  purchaseDate: '',
  useStartDate: '',
})
export const OPEN_AFTER_COPY = ['prescriptionDate', 'purchaseDate', 'useStartDate'] as const
