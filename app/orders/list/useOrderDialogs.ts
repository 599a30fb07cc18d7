import { ELIGIBILITY_NAMES } from '@/clients'
import { reactive, ref, shallowRef } from 'vue'
import { openScreen } from '@/core'
import type { OrderCopyHandoff } from '../entry/copied-order'
import { Tab } from './order-tabs'
import type { OrderListRow } from './order-row'
import type { OrderList } from './useOrderList'

/** Restored at the next program start. */
export interface KeptOrderDialogs {
  showModal: boolean
  showModifyModal: boolean
  selectedOrderId: number | null
}

/** Opens the order form, stored orders and bulk entry over the list, and reloads the list after changes. */
export function useOrderDialogs(
  list: OrderList,
  { onOrderUpdated, onOrderClosed }: Record<'onOrderUpdated' | 'onOrderClosed', (num: number) => void>,
) {
  const showModal = ref(false)
  const selectedOrder = shallowRef<OrderListRow | null>(null)

  async function openOrderForm(initialData: OrderCopyHandoff | null = null): Promise<void> {
    showModal.value = true
    await openScreen('order-form', { initialData, onFetchOrders: list.fetchOrders })
    showModal.value = false
  }

  const openBulkForm = () => openScreen('bulk-order', { onFetchOrders: list.fetchOrders })

  /** Skips the delivery board, which would reload its whole range for one order. */
  const reloadPage = async () => {
    if (list.activeStatus !== Tab.delivery) await list.fetchOrders()
  }

  async function openModifyModal(order: OrderListRow): Promise<void> {
    selectedOrder.value = { ...order }
    void reloadPage()
    await openScreen('order-detail', {
      orderId: order.num,
      onOrderUpdated: () => onOrderUpdated(order.num),
      onCloseReturnModal: list.fetchOrders,
      onCloseAsModal: list.fetchOrders,
      onPaymentUpdated: ({ orderId, payment }) => list.patchOrders([orderId], { payment }),
      onClaimStatusChanged: ({ orderId, status }) =>
        list.patchOrders([orderId], { claim_display_status: status }),
    })
    // Another order may have been opened meanwhile.
    if (selectedOrder.value?.num === order.num) selectedOrder.value = null
    onOrderClosed(order.num)
    await reloadPage()
  }

  /** Opens the order form if the intake page has passed on a customer. */
  function checkIntakeData(): void {
    const handed = sessionStorage.getItem('intakeToOrder')
    if (!handed) return
    sessionStorage.removeItem('intakeToOrder')
    try {
      const customer = JSON.parse(handed)
      void openOrderForm({
        order: {
          name: customer.name ?? '',
          number: customer.residentNumber ?? '',
          phone1: customer.phone ?? '',
          phone2: customer.guardianPhone ?? '',
          addressnum: customer.zipCode ?? '',
          address: customer.address ?? '',
          addressdetail: customer.addressDetail ?? '',
        },
        eligibility: ELIGIBILITY_NAMES[customer.eligibility],
        products: [],
      })
    } catch (error) {
      console.error('접수 데이터 파싱 실패:', (error as Error).message)
    }
  }

  const snapshot = (): KeptOrderDialogs => ({
    showModal: showModal.value,
    showModifyModal: selectedOrder.value !== null,
    selectedOrderId: selectedOrder.value?.num ?? null,
  })

  /** Reopens the screens after the list has loaded. An order that is no longer listed stays closed. */
  function restore(kept: Partial<KeptOrderDialogs>): void {
    if (kept.showModal && !showModal.value) void openOrderForm()
    const order = kept.showModifyModal && list.shown.rows.find(({ num }) => num === kept.selectedOrderId)
    if (order) void openModifyModal(order)
  }

  return reactive({
    reloadPage,
    openOrderForm,
    openBulkForm,
    openModifyModal,
    checkIntakeData,
    snapshot,
    restore,
  })
}

export type OrderDialogs = ReturnType<typeof useOrderDialogs>
