import { reactive, ref, shallowRef, watch } from 'vue'
import type { OrderCopyHandoff } from '../entry/copied-order'
import { Tab } from './order-tabs'
import type { OrderListRow } from './order-row'
import type { OrderList } from './useOrderList'

/** What the next start of the program brings back. */
export interface KeptOrderDialogs {
  showModal: boolean
  showModifyModal: boolean
  selectedOrderId: number | null
}

/** The new order, the order itself and bulk entry, which open over the list and change it. */
export function useOrderDialogs(list: OrderList) {
  const showModal = ref(false)
  const showModifyModal = ref(false)
  const showBulkModal = ref(false)
  const duplicateCopyData = shallowRef<OrderCopyHandoff | null>(null)
  const selectedOrder = shallowRef<OrderListRow | null>(null)

  function openOrderForm(prefill: OrderCopyHandoff | null = null): void {
    duplicateCopyData.value = prefill
    showModal.value = true
  }
  // However the form is closed, the next one begins empty.
  watch(showModal, (show) => {
    if (!show) duplicateCopyData.value = null
  })

  /** The board holds the whole range: it is not read again for one order. */
  const reloadPage = async () => {
    if (list.activeStatus !== Tab.delivery) await list.fetchOrders()
  }

  function openModifyModal(order: OrderListRow): void {
    selectedOrder.value = { ...order }
    showModifyModal.value = true
    void reloadPage()
  }

  function closeModal(): Promise<void> {
    showModal.value = showModifyModal.value = false
    selectedOrder.value = null
    return reloadPage()
  }

  /** After a return or a repair was registered or cancelled. */
  function closeRequestModal(): Promise<void> {
    showModifyModal.value = false
    selectedOrder.value = null
    return list.fetchOrders()
  }

  function closeBulkModal(): Promise<void> {
    showBulkModal.value = false
    return list.fetchOrders()
  }

  /** The intake page hands a customer over and leads here. */
  function checkIntakeData(): void {
    const handed = sessionStorage.getItem('intakeToOrder')
    if (!handed) return
    sessionStorage.removeItem('intakeToOrder')
    try {
      const customer = JSON.parse(handed)
      openOrderForm({
        order: {
          name: customer.name ?? '',
          number: customer.residentNumber ?? '',
          phone1: customer.phone ?? '',
          phone2: customer.guardianPhone ?? '',
          addressnum: customer.zipCode ?? '',
          address: customer.address ?? '',
          addressdetail: customer.addressDetail ?? '',
        },
        products: [],
      })
    } catch (error) {
      console.error('접수 데이터 파싱 실패:', (error as Error).message)
    }
  }

  const snapshot = (): KeptOrderDialogs => ({
    showModal: showModal.value,
    showModifyModal: showModifyModal.value,
    selectedOrderId: selectedOrder.value?.num ?? null,
  })

  /** Opens again what was open, once the list stands; an order that is not in it any more stays closed. */
  function restore(kept: Partial<KeptOrderDialogs>): void {
    if (kept.showModal && !showModal.value) openOrderForm()
    const order = kept.showModifyModal && list.filteredOrders.find(({ num }) => num === kept.selectedOrderId)
    if (order) openModifyModal(order)
  }

  return reactive({
    showModal,
    showModifyModal,
    showBulkModal,
    duplicateCopyData,
    selectedOrder,
    openOrderForm,
    openModifyModal,
    closeModal,
    closeRequestModal,
    closeBulkModal,
    checkIntakeData,
    snapshot,
    restore,
  })
}

export type OrderDialogs = ReturnType<typeof useOrderDialogs>
