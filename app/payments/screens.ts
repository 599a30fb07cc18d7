/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    /** Opens an account for a customer and sends its number. */
    'virtual-account': (props: {
      orderId: number
      customer: { name: string; phone1: string; number: string }
      lines: readonly { price: number; quantity: number }[]
      onVirtualAccountSent?: (sent: { paymentAmount: number; vano?: string; bank?: string }) => void
    }) => void
    'cms-member': () => void
    'cms-withdrawal': () => void
    'cms-agreement': () => void
  }
}
export {}
