/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    'document-issuance': () => void
    'bulk-issuance': () => void
    'order-documents': () => void
    'send-message': () => void
    'contract-documents': () => void
    'care-cost-claim': () => void
    'electricity-discount': () => void
    'electricity-cancel': () => void
  }
}
export {}
