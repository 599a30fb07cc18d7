import type { ListedItem, ProductSet } from '@bridge/server'
import type { AddedPair } from './catalogue/categories/useCategories'
import type { ImageSearchSelection } from './catalogue/images/useImageSearch'
import type { PurchaseLine } from './catalogue/purchase/purchase-lines'
import type { PurchaseOrderInfo } from './catalogue/purchase/purchase-order-info'

/** The screens of this area, what they are given and what they answer. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** An item of the own stock, as its list has it. Tells of every change that was stored. */
    'product-detail': (props: {
      item: ListedItem
      onItemUpdated?: (item: ListedItem & { imageUpdateTime?: number }) => void
      onProductDeleted?: (num: number) => void
    }) => void
    /** Gives many items their places in the store. */
    'stock-places': (props?: { onProductsSaved?: () => void }) => void
    /** Answers true when an item has been registered. */
    'product-form': () => boolean
    /** Answers an added pair of categories. */
    'product-category': (props?: { onCategoryUpdated?: () => void }) => AddedPair
    'product-set': (props?: { onSetCreated?: (set: ProductSet) => void }) => void
    /** The floor plan of the store. */
    'warehouse-plan': () => void
    /** Prices and targets of all items of a category; tells when some were stored. */
    'stock-prices': (props: { items: readonly ListedItem[]; onUpdated?: () => void }) => void
    'stock-targets': (props: { items: readonly ListedItem[]; onUpdated?: () => void }) => void
    /** Tags for items that have a barcode, and for places. */
    'price-tags': (props: { inventory: readonly ListedItem[] }) => void
    'location-tags': () => void
    'image-search': (props: { initialSearchQuery?: string }) => ImageSearchSelection
    /** Buys lines at their supplier shop. */
    'purchase-order': (props: { products: PurchaseLine[]; orderInfo: PurchaseOrderInfo }) => void
  }
}
