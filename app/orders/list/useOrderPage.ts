import { onActivated, onMounted, watch } from 'vue'
import { onPageEvents, onReactivated, usePageState } from '@/core'
import { reopenEdited } from '../detail/record/kept-edits'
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
  const dialogs = useOrderDialogs(list, {
    onOrderUpdated(num) {
      claims.outdate(num)
      void list.fetchOrders()
    },
    // An open order may get other claims.
    onOrderClosed: (num) => claims.outdate(num),
  })
  const claims = useClaimFacts(() => (kindOfTab(list.activeStatus) === null ? [] : list.orders.rows))

  // The program may end at any moment.
  watch([list.snapshot, dialogs.snapshot], save)

  onPageEvents({
    'refresh-order-list': list.fetchOrders,
    'claim-display-status-completed': ({ orderIds = [] }) =>
      list.patchOrders(orderIds, { claim_display_status: CLAIM_DONE }),
    'claim-deleted': () => claims.outdate(),
    'refresh-oxygen-patients': () => claims.outdate(),
  })

  // What was open opens again once the list stands.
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
    // What is ticked stays so, and nobody is told again that a search has found nothing.
    if (!foundNothing && !list.selectedOrders.length) void dialogs.reloadPage()
  })

  return { list, dialogs, claims }
}
