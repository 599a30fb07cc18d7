import type { OrderCopyHandoff } from './entry/copied-order'
import type {
  ClientPickerEvents,
  InstitutionPickerEvents,
  PickedClient,
  PickedInstitution,
  ProductPickerEvents,
} from './pickers/picked'
import type { CatalogItem } from './pickers/products/catalog-item'
import type { OrderLine } from '@/core/order/line'

/** Screens of this area, with their props and results, and its page events. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** With `initialData`, it does not offer to resume a draft. */
    'order-form': (props?: { initialData?: OrderCopyHandoff | null; onFetchOrders?: () => void }) => void
    'bulk-order': (props?: { onFetchOrders?: () => void }) => void
    /** `orderId` can also be the number of a return or repair. */
    'order-detail': (props: {
      orderId: number | string
      onOrderUpdated?: () => void
      onCloseReturnModal?: () => void
      onCloseAsModal?: () => void
      onImagesUploaded?: () => void
      onPaymentUpdated?: (change: { orderId: number; payment: string }) => void
      onClaimStatusChanged?: (change: { orderId: number; status: string }) => void
      onPatientTypeChanged?: (change: { orderId: number; patientType: string }) => void
    }) => void
    'claim-calculator': (props: {
      selectedProducts?: OrderLine[]
      orderType?: string
      residentNumber?: string
    }) => void
    /** With `multiSelect`, the clients are passed to `onClientMultiDetail`. */
    'client-picker': (props?: {
      multiSelect?: boolean
      withOrderHistory?: boolean
      onClientDetail?: (...picked: ClientPickerEvents['clientDetail']) => unknown
      onClientMultiDetail?: (...picked: ClientPickerEvents['clientMultiDetail']) => unknown
      onClientOrderDetail?: (...picked: ClientPickerEvents['clientOrderDetail']) => unknown
    }) => PickedClient
    'institution-picker': (props?: {
      multiSelect?: boolean
      onCompanyMultiDetail?: (...picked: InstitutionPickerEvents['companyMultiDetail']) => unknown
    }) => PickedInstitution
    /** Stays open, and calls `onProductDetail` for each pick. */
    'product-picker': (props: {
      existingProducts?: OrderLine[]
      initialOxygenCategory?: string
      onProductDetail: (...picked: ProductPickerEvents['productDetail']) => unknown
      onUpdateProduct?: (...picked: ProductPickerEvents['updateProduct']) => unknown
      onScan?: (...scanned: ProductPickerEvents['scan']) => unknown
    }) => void
    'catalog-item': (props: { item: CatalogItem }) => void
  }
}

declare module '@/core/page/page-events' {
  interface PageEvents {
    'refresh-order-list': void
    'refresh-order-trash': void
    'feedback-updated': void
  }
}
