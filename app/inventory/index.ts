/** What other areas use of the inventory. Its screens are opened by name (`app/screens.ts`). */
export type { PurchaseOrderInfo } from './catalogue/purchase/purchase-order-info'
