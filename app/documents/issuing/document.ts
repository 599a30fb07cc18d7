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

/** Whose documents: those of a claim, or without `claimId` those of the order itself. */
export interface DocumentOwner {
  orderId: number
  claimType: DocumentClaimType
  claimId?: number | string | null
}

/** What a claim or an order keeps of a document; "" is none. */
export interface StoredDocument {
  /** Under which the relay keeps it. */
  key: string
  /** Of the tax office. */
  number: string
  /** "YYYY-MM-DD" */
  date: string
  amount: number
}
export type StoredDocuments = Record<DocumentSlot, StoredDocument>
export interface IssuedDocument extends StoredDocument {
  of: DocumentOwner
  slot: DocumentSlot
  /** As the relay tells of it; missing while it says nothing. */
  record?: RelayDocument
  /** The relay could not be asked: what the document holds is unknown. */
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

/** Whom a receipt names: mostly a telephone, else a resident's or a card's number, which are longer. */
export const identityText = (number: unknown): string =>
  String(number ?? '').length > 11 ? String(number) : $format.phone(number)

/** Such as "1,200", which is 1200; whatever is no number is nothing. */
export function parseAmount(value: unknown): number {
  const amount = Number(String(value ?? '').replaceAll(',', ''))
  return Number.isFinite(amount) ? Math.round(amount) : 0
}

export function storedIn(status: DocumentIssuanceStatus, slot: DocumentSlot): StoredDocument {
  const [key, number, date, amount] = FIELDS[slot].map((field) => String(status[field] ?? '').trim())
  return { key, number, date, amount: parseAmount(amount) }
}

/** How the server is told of a document; only the given fields change. */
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

/** "20260105", or a time that begins so, as "2026-01-05". */
export function dayOfRelay(value: unknown): string {
  const [, year, month, day] = /^(\d{4})-?(\d{2})-?(\d{2})/.exec(String(value ?? '')) ?? []
  return year ? `${year}-${month}-${day}` : ''
}

/**
 * An order keeps one key of a kind, and can have several documents. Each next one bears the first one's key with its place
 * in the row, so the last key leads to all: TI1767225600000, TI1767225600000-2 ...
 */
const IN_ROW = /^([A-Z]+\d{13})(?:-(\d+))?$/
export function nextKey(key: string): string | null {
  const [, first, place = 1] = IN_ROW.exec(key) ?? []
  return first ? `${first}-${Number(place) + 1}` : null
}
/** The newest first. */
export function previousKeys(key: string): string[] {
  const [, first, place = 1] = IN_ROW.exec(key) ?? []
  return Array.from({ length: Number(place) - 1 }, (_, at) => {
    const before = Number(place) - 1 - at
    return before === 1 ? first : `${first}-${before}`
  })
}

/** What is kept of a document of the relay. */
export function parseRecord(record: RelayDocument): Omit<StoredDocument, 'key'> {
  return {
    number: String(
      record.ntsConfirmNum || record.ntsconfirmNum || record.confirmNum || record.documentNum || '',
    ),
    date: dayOfRelay(record.tradeDT || record.tradeDate || record.writeDate),
    amount:
      parseAmount(record.totalAmount) || parseAmount(record.supplyCostTotal) + parseAmount(record.taxTotal),
  }
}
