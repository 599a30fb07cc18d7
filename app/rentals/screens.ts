import type { OxygenDevice } from '@bridge/server'
import type { OrderLine } from '@/core/order/line'
import type { ReplacementNews } from './devices/replacement'

/** The state of a rental after a change. */
export interface RentalChanged {
  orderId: number
  rental_status: number
  delivery_status: number
  rental_end: string
}

/** The screens of this area, with their props and results. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** The detail page of a rental. */
    'rental-detail': (props: {
      orderId: number | string
      onRentalStatusUpdated?: (change: RentalChanged) => unknown
      /** Devices were replaced or collected. */
      onOrderUpdated?: () => unknown
    }) => void
    /** Collects or replaces many rented concentrators. `onRefresh` follows each run. */
    'rental-management': (props?: { onRefresh?: () => unknown }) => void
    /** The card of a device, or without `device` the device history of a rental. */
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
      existingProducts: readonly OrderLine[]
      onReplaced?: (news: ReplacementNews) => unknown
    }) => void
  }
}
