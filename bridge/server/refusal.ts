import type { AccountNumberFault } from './virtual-accounts'

/** Fields of a refusal beside its message. Each area adds the fields of its paths. */
export interface Refusal {
  message?: string
  /** Such as "COMPANY_SUSPENDED", or a number like an HTTP status. */
  code?: string | number
  /** Documents that were issued for a claim, which keep it from being deleted. */
  issuedDocuments?: { label: string; mgtKey: string }[]
  /** With "PENDING_WITHDRAWAL": their number. */
  pendingWithdrawals?: number
  /** The error of the relay for tax documents. */
  popbillError?: { code?: number; message?: string }
  /** What is missing in a new record, by field. */
  missingFields?: Record<string, string>
  /** The receipt of a message that the relay already has. */
  receiptNum?: string | null
  /** For a list that is stored completely or not at all: "2번째 줄: ..." */
  rowErrors?: string[]
  /** The invalid rows of a refused list of account numbers. */
  data?: { errors?: AccountNumberFault[] | null } | null
}
