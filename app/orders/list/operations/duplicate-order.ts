import type { OxygenClaim } from '@bridge/server'
import { ask, showFailure, withBusyDialog } from '@/core'
import type { OrderDialogs } from '../useOrderDialogs'
import type { OrderList } from '../useOrderList'
import { requireOneTicked } from './one-order'

/** Empty after a failure, because the order can be copied without its claims. */
async function readClaims(orderId: number): Promise<OxygenClaim[]> {
  try {
    return (await ask('GET /oxygenClaimData/:orderId', { orderId }, { silent: true })).data
  } catch (error) {
    console.error('산소 청구 이력 조회 실패:', (error as Error).message)
    return []
  }
}

/** Opens the form for a new order, filled from the ticked one. */
export async function duplicateOrder(list: OrderList, dialogs: OrderDialogs): Promise<void> {
  const ticked = await requireOneTicked(list, {
    none: '복사할 주문서를 선택해주세요.',
    several: '주문서 복사는 1건만 선택할 수 있습니다.',
  })
  if (!ticked) return
  try {
    const [detail, claimHistory] = await withBusyDialog('주문서 정보 조회 중...', '', () =>
      Promise.all([ask('GET /orderDetail/:id', { id: ticked.num }), readClaims(ticked.num)]),
    )
    void dialogs.openOrderForm({ ...detail, claimHistory })
  } catch (error) {
    await showFailure(error, '주문서 정보를 불러오는 중 오류가 발생했습니다.')
  }
}
