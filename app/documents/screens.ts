/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    'document-issuance': () => void
    'bulk-issuance': () => void
    'order-documents': () => void
    /** Registers a patient: faxes the papers to a branch of the insurer. */
    'branch-fax': (props: {
      orderId: number
      patient: { name: string; residentNum: string; phone: string; startDate: string; endDate: string }
      files: readonly { fileName: string; url: string }[]
      onPatientRegistered?: () => void
    }) => void
    /** The text that a customer gets when a prescription runs out. */
    'expiry-message': (props: { message: string }) => string
    'send-message': () => void
    'contract-documents': () => void
    'care-cost-claim': () => void
    'electricity-discount': () => void
    'electricity-cancel': () => void
  }
}
export {}
