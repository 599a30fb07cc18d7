/*
 * Turns an order into text, puts it on the clipboard and tells the user how that went.
 */
import { $dialog, copyText } from '@/core'
import type { OrderListRow } from '../order-row'
import { orderText } from './order-text'

/** Copies an order to the clipboard as text. */
export async function copyOrderData(order: OrderListRow): Promise<void> {
  try {
    // A falsy result ends the function without a dialog from here.
    if (!(await copyText(orderText(order)))) return
  } catch (error) {
    console.error('주문서 정보 복사 실패:', (error as Error).message)
    return $dialog.alert('error', '복사 실패', '복사 중 오류가 발생했습니다. 다시 시도해주세요.')
  }
  await $dialog.alert('success', '복사 완료', '주문서 정보가 복사되었습니다.', { brief: true })
}
