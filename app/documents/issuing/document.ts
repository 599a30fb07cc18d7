import { amountOf } from '@bridge/imports/numbers'
import type {
  ClaimDocumentInfo,
  DocumentClaimType,
  DocumentIssuanceStatus,
  RelayDocument,
} from '@bridge/server'
import { $format } from '@/core'

export type DocumentKind = 'taxInvoice' | 'cashReceipt' | 'statement'
/** A claim for two oxygen devices can have two tax invoices. */
export type DocumentSlot = DocumentKind | 'taxInvoice2'
export const kindOf = (slot: DocumentSlot): DocumentKind => (slot === 'taxInvoice2' ? 'taxInvoice' : slot)

/** A claim, or without `claimId` the order itself. */
export interface DocumentOwner {
  orderId: number
  claimType: DocumentClaimType
  claimId?: number | string | null
}

/** A document as a claim or order stores it. "" means none. */
export interface StoredDocument {
  /** Id at the relay. */
  key: string
  /** Approval number of the tax office. */
  number: string
  /** "YYYY-MM-DD" */
  date: string
  amount: number
}
export type StoredDocuments = Record<DocumentSlot, StoredDocument>
export interface IssuedDocument extends StoredDocument {
  of: DocumentOwner
  slot: DocumentSlot
  /** The relay's record, if it returned one. */
  record?: RelayDocument
  /** The relay could not be asked, so the content is unknown. */
  isUnread?: boolean
}

const FIELDS = {
  taxInvoice: ['taxInvoiceMgtKey', 'taxInvoice', 'taxInvoiceDate', 'taxInvoiceAmount'],
  taxInvoice2: ['taxInvoiceMgtKey2', 'taxInvoice2', 'taxInvoiceDate2', 'taxInvoiceAmount2'],
  cashReceipt: ['cashReceiptMgtKey', 'cashReceipt', 'cashReceiptDate', 'cashReceiptAmount'],
  statement: ['statementMgtKey', 'statementDocumentNum', 'statementDate', 'statementAmount'],
} as const
export const SLOTS = Object.keys(FIELDS) as DocumentSlot[]

const CLAIM_FIELDS = {
  oxygen: 'oxygenDataId',
  assistance: 'assistanceDataId',
  diabetes: 'diabetesDataId',
} as const

/** Receipts are issued to a phone number, or to a longer resident or card number. */
export const identityText = (number: unknown): string =>
  String(number ?? '').length > 11 ? String(number) : $format.phone(number)

export function storedIn(status: DocumentIssuanceStatus, slot: DocumentSlot): StoredDocument {
  const [key, number, date, amount] = FIELDS[slot].map((field) => String(status[field] ?? '').trim())
  return { key, number, date, amount: amountOf(amount) ?? 0 }
}

/** Fields of the request. The server changes only these. */
export function infoOf(
  slot: DocumentSlot,
  { claimType, claimId }: DocumentOwner,
  { key, number, date, amount }: Partial<StoredDocument>,
): ClaimDocumentInfo {
  const values = [key, number, date, amount === undefined ? undefined : amount ? String(amount) : '']
  const fields = FIELDS[slot]
    .map((field, at) => [field, values[at]])
    .filter(([, value]) => value !== undefined)
  return { ...Object.fromEntries(fields), ...(claimId && { [CLAIM_FIELDS[claimType]]: claimId }) }
}

/** "20260105" or "20260105093000" → "2026-01-05" */
export function dayOfRelay(value: unknown): string {
  const [, year, month, day] = /^(\d{4})-?(\d{2})-?(\d{2})/.exec(String(value ?? '')) ?? []
  return year ? `${year}-${month}-${day}` : ''
}

/**
 * An order stores one key of each kind, but can have several documents. Each further key is the first one with a counter, so
 * the last key leads to all: TI1767225600000, TI1767225600000-2 ...
 */
const NUMBERED_KEY = /^([A-Z]+\d{13})(?:-(\d+))?$/
export function nextKey(key: string): string | null {
  const [, first, counter = 1] = NUMBERED_KEY.exec(key) ?? []
  return first ? `${first}-${Number(counter) + 1}` : null
}
/** Newest first. */
export function previousKeys(key: string): string[] {
  const [, first, counter = 1] = NUMBERED_KEY.exec(key) ?? []
  return Array.from({ length: Number(counter) - 1 }, (_, at) => {
    const before = Number(counter) - 1 - at
    return before === 1 ? first : `${first}-${before}`
  })
}

export function parseRecord(record: RelayDocument): Omit<StoredDocument, 'key'> {
  return {
    number: String(
      record.ntsConfirmNum || record.ntsconfirmNum || record.confirmNum || record.documentNum || '',
    ),
    date: dayOfRelay(record.tradeDT || record.tradeDate || record.writeDate),
    amount:
      amountOf(record.totalAmount) ||
      (amountOf(record.supplyCostTotal) ?? 0) + (amountOf(record.taxTotal) ?? 0),
  }
}
