/** Exports for other areas. They open the dialogs of this area by name (`app/screens.ts`). */
export type { PurchaseOrderInfo } from './catalogue/purchase/purchase-order-info'
