import type { OxygenDevice } from '@bridge/server'
import type { OrderLine } from '@/core/order/line'
import type { ReplacementNews } from './devices/replacement'

/** How a rental stands after something was done with it. */
export interface RentalChanged {
  orderId: number
  rental_status: number
  delivery_status: number
  rental_end: string
}

/** The screens of this area, what they are given and what they answer. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** The rental's own page. */
    'rental-detail': (props: {
      orderId: number | string
      onRentalStatusUpdated?: (change: RentalChanged) => unknown
      /** Its devices are others now, or some have come back. */
      onOrderUpdated?: () => unknown
    }) => void
    /** Takes rented concentrators back or swaps them, many at a time; tells when some were. */
    'rental-management': (props?: { onRefresh?: () => unknown }) => void
    /** The card of a device; without one, what has happened in a rental. */
    'oxygen-history': (props: {
      device?: OxygenDevice
      rentalId?: number | string | null
      oxyNumbers?: readonly string[]
      customerName?: string
      onDeviceUpdated?: () => unknown
      onOpenOrder?: (orderId: number | string) => unknown
    }) => void
    /** Closes by itself when the device was replaced. */
    'oxygen-replacement': (props: {
      orderId: number | string
      rentalId?: number | string | null
      /** As they are stored. */
      existingProducts: readonly OrderLine[]
      onReplaced?: (news: ReplacementNews) => unknown
    }) => void
  }
}
