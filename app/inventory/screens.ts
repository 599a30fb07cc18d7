import type { ListedItem, ProductSet } from '@bridge/server'
import type { AddedPair } from './catalogue/categories/useCategories'
import type { ImageSearchSelection } from './catalogue/images/useImageSearch'
import type { PurchaseLine } from './catalogue/purchase/purchase-lines'
import type { PurchaseOrderInfo } from './catalogue/purchase/purchase-order-info'

/** The dialogs of this area with their props and results. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** A stock item as it is listed. The callbacks report stored changes. */
    'product-detail': (props: {
      item: ListedItem
      onItemUpdated?: (item: ListedItem & { imageUpdateTime?: number }) => void
      onProductDeleted?: (num: number) => void
    }) => void
    /** Sets the locations of many items. */
    'stock-places': (props?: { onProductsSaved?: () => void }) => void
    /** True if an item was registered. */
    'product-form': () => boolean
    /** The ids of an added pair of categories. */
    'product-category': (props?: { onCategoryUpdated?: () => void }) => AddedPair
    'product-set': (props?: { onSetCreated?: (set: ProductSet) => void }) => void
    /** The floor plan of the warehouse. */
    'warehouse-plan': () => void
    /** Edits prices or targets of all items of a category. The callback reports stored changes. */
    'stock-prices': (props: { items: readonly ListedItem[]; onUpdated?: () => void }) => void
    'stock-targets': (props: { items: readonly ListedItem[]; onUpdated?: () => void }) => void
    /** Labels for items with a barcode, and for locations. */
    'price-tags': (props: { inventory: readonly ListedItem[] }) => void
    'location-tags': () => void
    'image-search': (props: { initialSearchQuery?: string }) => ImageSearchSelection
    /** Orders lines from their supplier shop. */
    'purchase-order': (props: { products: PurchaseLine[]; orderInfo: PurchaseOrderInfo }) => void
  }
}
