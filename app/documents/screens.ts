import type { ClaimType as ClaimKind, StoredLine } from '@bridge/server'
import type { DocumentNews } from './claim/issue-documents'

/** An order as papers and messages are made of it. */
export interface PaperOrder {
  orderId: number
  kind: string
  customer: Record<
    'name' | 'number' | 'phone1' | 'email' | 'address' | 'addressdetail' | 'guardname' | 'guardtarget',
    string
  > &
    Record<'orderdate' | 'rental_start' | 'rental_end' | 'oxygen_start' | 'oxygen_end', string>
  lines: readonly {
    item: Record<'category' | 'subcategory' | 'kind' | 'name' | 'model' | 'code', string>
    trade: string
    price: number
    quantity: number
    units: readonly Record<'barcode' | 'size' | 'note', string>[]
  }[]
}
interface PaperFile {
  fileName: string
  url: string
}
interface SendablePaper extends PaperFile {
  selected?: boolean
  documentType?: string | null
  registeredOn?: string
  thumbUrl?: string
}
/** A finished paper is filed with the order's documents. */
type Registers = { onRegisterPdf?: (pdf: File) => unknown }

/** An oxygen claim for which documents can be issued, and what its order says. Days are "YYYY-MM-DD", "" is none. */
export interface BulkIssuanceRow
  extends IssuanceTexts, Partial<Record<'address' | 'email' | 'orderDate' | 'memo', string>> {
  claimType: 'oxygen'
  orderId: number
  /** The number of the claim. */
  num: number
  deliveryStatus?: number | string
  rentalStatus?: number | string
  totalAmount?: number | string
  products?: readonly StoredLine[]
}
type IssuanceTexts = Record<
  | 'name'
  | 'phone'
  | 'residentNumber'
  /** The patient's type. */
  | 'customerType'
  | 'receiptType'
  | `${'home' | 'mobile'}${'Count' | 'OxygenNumber' | 'StartDate' | 'EndDate'}`
  | `taxInvoice${'' | 'Amount' | 'Date'}${'' | '2'}`
  | 'cashReceipt'
  | 'cashReceipt2'
  | 'cashReceiptAmount'
  | 'cashReceiptDate',
  string
>

/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    /** Tax invoices and cash receipt of a stored claim; what they are about it reads itself. */
    'document-issuance': (props: {
      orderId: number
      kind: 'oxygen' | 'diabetes' | 'assistive'
      claimId: number
      hideCashReceipt?: boolean
      /** At the end of each operation, once for each document. */
      onDocumentIssued?: (news: DocumentNews) => void
    }) => void
    /** Tax invoices and cash receipts for many claims: `openBulkIssuance` of the claims makes the rows. */
    'bulk-issuance': (props: {
      rows: readonly BulkIssuanceRow[]
      /** After every run, also one that failed halfway. */
      onIssued?: () => void
    }) => void
    /** Prints, saves or faxes the papers that lie with these orders. */
    'basic-documents': (props: { patients: readonly { orderId: number; name: string }[] }) => void
    /** Tax invoice, cash receipt and electronic statement of an order that no insurer pays. */
    'order-documents': (props: PaperOrder & Registers) => void
    /** Estimate and transaction statement, to be edited and printed. */
    'order-papers': (props: PaperOrder & Registers) => void
    /** Registers a patient: faxes the papers to a branch of the insurer. */
    'branch-fax': (props: {
      orderId: number
      claimType: ClaimKind
      patient: { name: string }
      files: readonly { fileName: string; url: string; documentType?: string | null }[]
      onPatientRegistered?: () => void
    }) => void
    /** The text that a customer gets when a prescription runs out. */
    'expiry-message': (props: {
      message: string
      patientName?: string
      /** Says whether it is stored; the text stays open until it is. */
      store: (message: string) => Promise<boolean>
    }) => void
    /** One file of an order. */
    'file-detail': (props: {
      file: { fileName: string; url: string; size?: number; uploadedAt?: string }
    }) => void
    /** Which papers a claim needs. */
    'required-documents': (props?: { claimType?: ClaimKind }) => void
    /** A new client in a few fields. */
    'quick-client': (props?: object) => void
    /** A text message, notice or fax. Papers that were made for it come `selected`. */
    'send-message': (props: { name: string; phone: string; files: readonly SendablePaper[] }) => void
    'contract-documents': (props: PaperOrder & Registers) => void
    'care-cost-claim': () => void
    'electricity-discount': (
      props: PaperOrder & {
        prescription: { start: string; end: string }
        prescriptions: readonly PaperFile[]
      },
    ) => void
    'electricity-cancel': (props: PaperOrder) => void
  }
}
