/** How a rental stands after something was done with it. */
export interface RentalChanged {
  orderId: number
  rental_status: number
  delivery_status: number
  rental_end: string
}

/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    /** The rental's own page. */
    'rental-detail': (props: {
      orderId: number | string
      onRentalStatusUpdated?: (change: RentalChanged) => unknown
      /** Its devices are others now, or some have come back. */
      onOrderUpdated?: () => unknown
    }) => void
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
