import type { DiabetesClaim } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { diabetesClaimOfRow, diabetesStageOf, type DiabetesClaimForm } from '../record'

/** A stored claim as its card shows it. Days are "YYYY-MM-DD" or "". */
export interface DiabetesEntry {
  id: number
  claim: DiabetesClaimForm
  /** "1회" is the oldest. */
  title: string
  stage: string
  completedOn: string
  createdOn: string
}

/** The newest first, by the day of the prescription, or of the entry where there is none. */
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

/** The same patient's next claim: what the doctor and the purchase say anew stays open. */
export const copiedClaim = (claim: DiabetesClaimForm): DiabetesClaimForm => ({
  ...claim,
  prescriptionDate: '',
  purchaseDate: '',
  useStartDate: '',
  lot: '',
  taxInvoiceApprovalNumber: '',
  taxInvoiceDate: '',
  taxInvoiceAmount: '',
  cashReceiptApprovalNumber: '',
  cashReceiptDate: '',
  cashReceiptAmount: '',
})
export const OPEN_AFTER_COPY = ['prescriptionDate', 'purchaseDate', 'useStartDate'] as const
