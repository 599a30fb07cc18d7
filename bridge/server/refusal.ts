import type { AccountNumberFault } from './virtual-accounts'

/** What the server may say beside its words when it refuses. Each area adds what its paths say. */
export interface Refusal {
  message?: string
  /** Such as "COMPANY_SUSPENDED", or a number in the manner of HTTP. */
  code?: string | number
  /** Documents that were issued for a claim, which keep it from being deleted. */
  issuedDocuments?: { label: string; mgtKey: string }[]
  /** With "PENDING_WITHDRAWAL": how many there are. */
  pendingWithdrawals?: number
  /** What the relay of tax documents said with its no. */
  popbillError?: { code?: number; message?: string }
  /** What a new record lacks, by its field. */
  missingFields?: Record<string, string>
  /** Of a message that the relay has already. */
  receiptNum?: string | null
  /** Of a list that is stored whole or not at all: "2번째 줄: ..." */
  rowErrors?: string[]
  /** The rows of a list of account numbers that was not taken. */
  data?: { errors?: AccountNumberFault[] | null } | null
}
