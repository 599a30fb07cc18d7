import type { BasicRecipient, ClaimType as ClaimKind, StoredLine } from '@bridge/server'
import type { DocumentNews } from './claim/issue-documents'
import type { DocumentSlot } from './issuing'

/** An order as papers and messages are made of it. */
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
/** A finished paper is filed with the order's documents. */
type Registers = { onRegisterPdf?: (pdf: File) => unknown }

/** An oxygen claim for which documents can be issued, and what its order says. Days are "YYYY-MM-DD", "" is none. */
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

  /** What was issued already; of two devices the second has documents of its own. */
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
  /** Under which the relay has them. */
  keys?: Partial<Record<DocumentSlot, string | null>>
}

/** The screens of this area, what they are given and what they answer. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** Tax invoices and cash receipt of a stored claim; what they are about it reads itself. */
    'document-issuance': (props: {
      orderId: number
      kind: 'oxygen' | 'diabetes' | 'assistive'
      claimId: number
      /** Holds where neither the claim nor the client's record names one. */
      patientType?: string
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
    'basic-documents': (props: {
      patients: readonly { orderId: number; name: string; birthDate?: string }[]
    }) => void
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
    'send-message': (props: {
      name: string
      phone: string
      files: readonly SendablePaper[]
      onSent?: () => void
    }) => void
    'contract-documents': (props: PaperOrder & Registers) => void
    /** Claim form, contract and tax invoices of a basic recipient; the rounds of claims it reads itself. */
    'care-cost-claim': (props: {
      recipient: BasicRecipient
      /** Something of the recipient was stored. */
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
        /** When ("YYYY-MM-DD") and why the device came back; "" is today, and no reason but that. */
        returned?: { day: string; reason: string }
      },
    ) => void
  }
}
