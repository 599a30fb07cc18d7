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
    item: { category: string; subcategory: string; name: string; model: string }
    trade: string
    price: number
    quantity: number
    units: readonly { barcode: string }[]
  }[]
}
interface PaperFile {
  fileName: string
  url: string
}
/** A finished paper is filed with the order's documents. */
type Registers = { onRegisterPdf?: (pdf: File) => unknown }

/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    'document-issuance': (props?: PaperOrder & { claimId?: number }) => void
    'bulk-issuance': () => void
    'order-documents': (props: PaperOrder & Registers) => void
    /** Registers a patient: faxes the papers to a branch of the insurer. */
    'branch-fax': (props: {
      orderId: number
      patient: { name: string; residentNum: string; phone: string; startDate: string; endDate: string }
      files: readonly { fileName: string; url: string }[]
      onPatientRegistered?: () => void
    }) => void
    /** The text that a customer gets when a prescription runs out. */
    'expiry-message': (props: { message: string }) => string
    'send-message': (props?: { name: string; phone: string; files: readonly PaperFile[] }) => void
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
