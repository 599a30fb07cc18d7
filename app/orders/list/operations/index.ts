/** What the buttons of the order list do. Each asks, reports and refreshes the list by itself. */
export { convertOrderType } from './convert-order'
export { copyOrderData } from './copy-order'
export { confirmDeleteOrders } from './delete-orders'
export { duplicateOrder } from './duplicate-order'
export { downloadOrdersExcel, isExcelExporting } from './export-orders'
export { mergeOrders } from './merge-orders'
export { splitOrder } from './split-order'
