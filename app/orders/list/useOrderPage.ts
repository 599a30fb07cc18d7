import { onActivated, onMounted, watch } from 'vue'
import { onPageEvents, onReactivated, usePageState } from '@/core'
import { reopenEdited } from '../detail/record/kept-edits'
import { CLAIM_DONE } from './claim-status'
import { kindOfTab } from './order-tabs'
import { useClaimFacts } from './useClaimFacts'
import { useOrderDialogs, type KeptOrderDialogs } from './useOrderDialogs'
import { useOrderList, type KeptOrderList } from './useOrderList'

/** Connects the list, its dialogs and claims, and stores their state for the next start. */
export function useOrderPage() {
  const { restored, save } = usePageState<KeptOrderList & KeptOrderDialogs>('orderPage', () => ({
    ...list.snapshot(),
    ...dialogs.snapshot(),
  }))
  const list = useOrderList(restored)
  const dialogs = useOrderDialogs(list, {
    onOrderUpdated(num) {
      claims.markStale(num)
      void list.fetchOrders()
    },
    // The user may have changed its claims.
    onOrderClosed: (num) => claims.markStale(num),
  })
  const claims = useClaimFacts(() => (kindOfTab(list.activeStatus) === null ? [] : list.orders.rows))

  // The program may end at any moment.
  watch([list.snapshot, dialogs.snapshot], save)

  onPageEvents({
    'refresh-order-list': list.fetchOrders,
    'claim-display-status-completed': ({ orderIds = [] }) =>
      list.patchOrders(orderIds, { claim_display_status: CLAIM_DONE }),
    'claim-deleted': () => claims.markStale(),
    'refresh-oxygen-patients': () => claims.markStale(),
  })

  // Reopens the screens after the list has loaded.
  if (restored) {
    watch(
      () => list.shown.loading,
      () => dialogs.restore(restored),
      { once: true },
    )
  } else onMounted(reopenEdited)
  onActivated(dialogs.checkIntakeData)
  onReactivated(() => {
    const foundNothing = list.isSearch && !list.shown.rows.length
    // A reload would clear the ticks, or repeat the message about an empty result.
    if (!foundNothing && !list.selectedOrders.length) void dialogs.reloadPage()
  })

  return { list, dialogs, claims }
}
