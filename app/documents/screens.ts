import type { BasicRecipient, ClaimType as ClaimKind, StoredLine } from '@bridge/server'
import type { DocumentNews } from './claim/issue-documents'
import type { DocumentSlot } from './issuing'

/** Data of an order for documents and messages. */
export interface PaperOrder {
  orderId: number
  kind: string
  customer: PaperCustomer
  lines: readonly PaperLine[]
}
interface PaperCustomer {
  name: string
  number: string
  phone1: string
  email: string
  address: string
  addressdetail: string
  guardname: string
  guardtarget: string
  orderdate: string
  rental_start: string
  rental_end: string
  oxygen_start: string
  oxygen_end: string
}
interface PaperLine {
  item: {
    category: string
    subcategory: string
    kind: string
    name: string
    model: string
    insuranceCode: string
  }
  trade: string
  price: number
  quantity: number
  units: readonly { barcode: string; size: string; note: string }[]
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
/** Attaches a finished document to the order. */
type Registers = { onRegisterPdf?: (pdf: File) => unknown }

/** An oxygen claim with data of its order. Dates are "YYYY-MM-DD" or "". */
export interface BulkIssuanceRow {
  claimType: 'oxygen'
  orderId: number
  /** The number of the claim. */
  num: number
  name: string
  phone: string
  residentNumber: string
  /** The patient's type. */
  customerType: string
  receiptType: string
  address?: string
  email?: string
  memo?: string
  orderDate?: string
  deliveryStatus?: number | string
  rentalStatus?: number | string
  totalAmount?: number | string
  products?: readonly StoredLine[]

  homeCount: string
  homeOxygenNumber: string
  homeStartDate: string
  homeEndDate: string
  mobileCount: string
  mobileOxygenNumber: string
  mobileStartDate: string
  mobileEndDate: string

  /** Issued documents. The second device has its own. */
  taxInvoice: string
  taxInvoiceAmount: string
  taxInvoiceDate: string
  taxInvoice2: string
  taxInvoiceAmount2: string
  taxInvoiceDate2: string
  cashReceipt: string
  cashReceipt2: string
  cashReceiptAmount: string
  cashReceiptDate: string
  /** Document ids at the relay. */
  keys?: Partial<Record<DocumentSlot, string | null>>
}

/** The screens of this area, with their props and results. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** Tax invoices and cash receipt of a stored claim. */
    'document-issuance': (props: {
      orderId: number
      kind: 'oxygen' | 'diabetes' | 'assistive'
      claimId: number
      /** Used if neither the claim nor the client's record has one. */
      patientType?: string
      hideCashReceipt?: boolean
      /** Called for each document at the end of an operation. */
      onDocumentIssued?: (news: DocumentNews) => void
    }) => void
    /** Tax invoices and cash receipts for many claims: `openBulkIssuance` of the claims makes the rows. */
    'bulk-issuance': (props: {
      rows: readonly BulkIssuanceRow[]
      /** Called after every run, even after a failed one. */
      onIssued?: () => void
    }) => void
    /** Prints, saves or faxes the files of these orders. */
    'basic-documents': (props: {
      patients: readonly { orderId: number; name: string; birthDate?: string }[]
    }) => void
    /** Tax invoice, cash receipt and electronic statement of an order that no insurer pays. */
    'order-documents': (props: PaperOrder & Registers) => void
    /** Estimate and transaction statement, to be edited and printed. */
    'order-papers': (props: PaperOrder & Registers) => void
    /** Registers a patient by faxing the documents to a branch of the insurer. */
    'branch-fax': (props: {
      orderId: number
      claimType: ClaimKind
      /** The newest claim of the order by default. */
      claimId?: number
      patient: { name: string }
      files: readonly { fileName: string; url: string; documentType?: string | null }[]
      onPatientRegistered?: () => void
    }) => void
    /** The text that a patient gets before a prescription expires. */
    'expiry-message': (props: {
      message: string
      patientName?: string
      /** Returns whether the text was saved. Otherwise the dialog stays open. */
      store: (message: string) => Promise<boolean>
    }) => void
    /** One file of an order. */
    'file-detail': (props: {
      file: { fileName: string; url: string; size?: number; uploadedAt?: string }
    }) => void
    /** The documents that a claim needs. */
    'required-documents': (props?: { claimType?: ClaimKind }) => void
    /** A short form to register a client. */
    'quick-client': (props?: object) => void
    /** A text message, notice or fax. Files that were created for it are `selected`. */
    'send-message': (props: {
      name: string
      phone: string
      files: readonly SendablePaper[]
      /** A text message takes only one of the files, a notice none. */
      onSent?: (files: readonly PaperFile[]) => void
    }) => void
    'contract-documents': (props: PaperOrder & Registers) => void
    /** Claim form, contract and tax invoices of a basic recipient. */
    'care-cost-claim': (props: {
      recipient: BasicRecipient
      /** Called after the recipient was saved. */
      onSaved?: () => void
    }) => void
    'electricity-discount': (
      props: PaperOrder & {
        prescription: { start: string; end: string }
        prescriptions: readonly PaperFile[]
      },
    ) => void
    'electricity-cancel': (
      props: PaperOrder & {
        /** Date ("YYYY-MM-DD") and reason of the device's return. Default: today. */
        returned?: { day: string; reason: string }
      },
    ) => void
  }
}
