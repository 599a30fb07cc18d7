import { $dialog, openScreen } from '@/core'
import { hasAccounts, storePendingPayments, type AccountSentForOrder } from '@/payments'
import { isCollected } from '@/core/order/line'
import { lineNames } from '../../shared/line-view'
import type { OrderEditor } from '../record/order-editor'

interface AccountPayments {
  reload: () => Promise<unknown>
  recordAccount: (sent: AccountSentForOrder) => unknown
}

/**
 * Opens the dialog that sends a virtual account for the order total to the customer. If payments of earlier accounts are
 * still unstored, it only stores those.
 */
export async function sendAccount(
  order: OrderEditor,
  { reload, recordAccount: onVirtualAccountSent }: AccountPayments,
): Promise<void> {
  if (!hasAccounts()) {
    const text = '가상계좌 사업소에 등록되지 않았습니다.\n관리자에게 문의하세요.'
    return $dialog.alert('info', '가상계좌 관리 불가능', text)
  }
  if (await storePendingPayments(order.id)) return void (await reload())
  const { id: orderId, fields: customer, flags, stored } = order
  // Collected lines aren't charged.
  const lines = order.lines
    .filter((line) => !isCollected(line))
    .map((line) => ({ ...line, name: lineNames(line).name }))
  const isOxygenTherapy = Boolean(flags.hasOxygenGenerator) || stored.rental_type === 'o'
  await openScreen('virtual-account', { orderId, customer, lines, isOxygenTherapy, onVirtualAccountSent })
}
