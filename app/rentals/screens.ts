/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    'rental-detail': () => void
    'oxygen-history': (props?: {
      rentalId: number | null
      oxygenNumbers: readonly string[]
      name: string
    }) => void
    'oxygen-replacement': (props: {
      orderId: number
      rentalId: number | null
      oxygenNumbers: readonly string[]
      onOxygenReplaced?: () => unknown
    }) => void
  }
}
export {}
