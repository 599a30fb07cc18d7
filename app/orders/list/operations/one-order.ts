import { $dialog } from '@/core'
import type { OrderListRow } from '../order-row'
import { kindOfTab } from '../order-tabs'
import type { OrderList } from '../useOrderList'

/** The ticked order. If not exactly one is ticked, shows a message and returns null. Ignores returns and repairs. */
export async function requireOneTicked(
  list: OrderList,
  words: { none: string; several: string },
): Promise<OrderListRow | null> {
  const ticked = kindOfTab(list.activeStatus) === null ? [] : list.selectedOrders
  if (ticked.length === 1) return ticked[0]
  await $dialog.alert('warning', '알림', ticked.length ? words.several : words.none)
  return null
}
