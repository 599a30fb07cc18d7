import { $apiUrls, $dialog, $http, untilFault, whileBusy } from '@/core'
import type { OrderCopyHandoff } from '../../entry/copied-order'
import type { OrderDialogs } from '../useOrderDialogs'
import type { OrderList } from '../useOrderList'
import { theOneTicked } from './one-order'

/** The claims of the order; without them it can be copied all the same. */
async function readClaims(num: number): Promise<Record<string, unknown>[]> {
  try {
    const { data } = await $http.get(`${$apiUrls.corvanta}/oxygenClaimData/${num}`, { silent: true })
    return (data?.success === true && data.data) || []
  } catch (error) {
    console.error('산소 청구 이력 조회 실패:', (error as Error).message)
    return []
  }
}

/** Begins a new order that is filled from the ticked one. */
export async function duplicateOrder(list: OrderList, dialogs: OrderDialogs): Promise<void> {
  const ticked = await theOneTicked(list, {
    none: '복사할 주문서를 선택해주세요.',
    several: '주문서 복사는 1건만 선택할 수 있습니다.',
  })
  if (!ticked) return
  await untilFault('주문서 정보를 불러오는 중 오류가 발생했습니다.', async () => {
    const [detail, claimHistory] = await whileBusy('주문서 정보 조회 중...', '', () =>
      Promise.all([
        $http.get<OrderCopyHandoff>(`${$apiUrls.corvanta}/orderDetail/${ticked.num}`),
        readClaims(ticked.num),
      ]),
    )
    if (!detail.data?.order) return $dialog.alert('error', '오류', '주문서 정보를 불러올 수 없습니다.')
    dialogs.openOrderForm({ ...detail.data, claimHistory })
  })
}
