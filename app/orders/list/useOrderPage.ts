import { onActivated, onBeforeUnmount, onMounted, watch } from 'vue'
import { usePageState } from '@/core'
import { CLAIM_DONE } from './claim-status'
import { kindOfTab } from './order-tabs'
import { useClaimFacts } from './useClaimFacts'
import { useOrderDialogs, type KeptOrderDialogs } from './useOrderDialogs'
import { useOrderList, type KeptOrderList } from './useOrderList'

/** The page as a whole: the list, what opens over it, the claims in it, and what is kept until the next start. */
export function useOrderPage() {
  const { restored, save } = usePageState<KeptOrderList & KeptOrderDialogs>('orderPage', () => ({
    ...list.snapshot(),
    ...dialogs.snapshot(),
  }))
  const list = useOrderList(restored)
  const dialogs = useOrderDialogs(list)
  const claims = useClaimFacts(() => (kindOfTab(list.activeStatus) === null ? [] : list.orders))

  // The program may end at any moment.
  watch([list.snapshot, dialogs.snapshot], save)

  // An open order may get other claims.
  watch(
    () => dialogs.selectedOrder,
    (_, closed) => closed && claims.outdate(closed.num),
  )
  function onOrderUpdated() {
    claims.outdate(dialogs.selectedOrder?.num)
    void list.fetchOrders()
  }

  /** What other screens tell the page while it lives. */
  const listeners: Record<string, (event: Event) => void> = {
    'refresh-order-list': () => void list.fetchOrders(),
    'claim-display-status-completed': (event) => {
      const { orderIds } = (event as CustomEvent<{ orderIds?: number[] } | null>).detail ?? {}
      if (orderIds) list.patchOrders(orderIds, { claim_display_status: CLAIM_DONE })
    },
    'claim-deleted': () => claims.outdate(),
    'refresh-oxygen-patients': () => claims.outdate(),
  }

  onMounted(async () => {
    for (const [name, listener] of Object.entries(listeners)) addEventListener(name, listener)
    await list.fetchOrders()
    if (restored) dialogs.restore(restored)
  })
  onActivated(dialogs.checkIntakeData)
  onBeforeUnmount(() => {
    for (const [name, listener] of Object.entries(listeners)) removeEventListener(name, listener)
  })

  return { list, dialogs, claims, onOrderUpdated }
}
