import { $dialog } from '@/core'
import type { OrderListRow } from '../order-row'
import { kindOfTab } from '../order-tabs'
import type { OrderList } from '../useOrderList'

/** The order that is ticked, for what works on exactly one. Returns and repairs are none; whatever is wrong is told. */
export async function requireOneTicked(
  list: OrderList,
  words: { none: string; several: string },
): Promise<OrderListRow | null> {
  const ticked = kindOfTab(list.activeStatus) === null ? [] : list.selectedOrders
  if (ticked.length === 1) return ticked[0]
  await $dialog.alert('warning', '알림', ticked.length ? words.several : words.none)
  return null
}
