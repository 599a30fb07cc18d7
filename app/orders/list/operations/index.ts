/** Actions of the buttons above the order list. Each shows its own dialogs and reloads the list. */
export { convertOrderType } from './convert-order'
export { copyOrderData } from './copy-order'
export { confirmDeleteOrders } from './delete-orders'
export { duplicateOrder } from './duplicate-order'
export { downloadOrdersExcel, isExcelExporting } from './export-orders'
export { mergeOrders } from './merge-orders'
export { splitOrder } from './split-order'
