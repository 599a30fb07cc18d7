import { $dialog, openScreen } from '@/core'
import { oxygenPatients } from './patients'

/** Opens a patient's order and reloads the board when it closes. */
export async function openPatientOrder(row: { orderId: number } | undefined): Promise<void> {
  if (!row?.orderId) {
    const text = '해당 환자의 주문서 정보를 찾을 수 없습니다.'
    return $dialog.alert('warning', '주문서 정보 없음', text)
  }
  await openScreen('order-detail', { orderId: row.orderId })
  await oxygenPatients.load({ silent: true })
}
