import { ref } from 'vue'
import { $dialog } from '@/core'
import type { OrderListRow } from '../order-row'
import type { OrderDialogs } from '../useOrderDialogs'
import type { OrderList } from '../useOrderList'

/** What the buttons of the order list do. Each asks, reports and refreshes the list by itself. */
const pending = () => $dialog.alert('info', '준비 중인 기능입니다.')

/** While it runs, its button says so and takes no click. */
export const isExcelExporting = ref(false)

export const splitOrder = (_list: OrderList): Promise<void> => pending()
export const mergeOrders = (_list: OrderList): Promise<void> => pending()
export const duplicateOrder = (_list: OrderList, _dialogs: OrderDialogs): Promise<void> => pending()
export const convertOrderType = (_list: OrderList): Promise<void> => pending()
export const copyOrderData = (_order: OrderListRow): Promise<void> => pending()
export const confirmDeleteOrders = (_list: OrderList): Promise<void> => pending()
export const downloadOrdersExcel = (_list: OrderList): Promise<void> => pending()
