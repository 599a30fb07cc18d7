/*
 * Finds customers whose home and portable concentrators are on separate orders and merges those
 * orders. The oxygen orders of the range are grouped, the user picks groups and then the order
 * that stays in each, and the resulting requests are sent and reported together. Documents are
 * looked up between the two forms, because the second one needs to know which orders have some of
 * their own.
 */
import { $dialog, ask, reportRun, runEach, showFailure, withBusyDialog } from '@/core'
import { storedDocuments } from '@/documents'
import type { OrderList } from '../useOrderList'
import { readOxygenOrders } from './concentrators'
import { toMergeGroups, type MergeGroup, type MergeRequest } from './merge-groups'
import MergeSelection from './MergeSelection.vue'
import MergeTargets from './MergeTargets.vue'

/** Rejects if the documents of an order can't be read. */
const readDocuments = (groups: MergeGroup[]): Promise<MergeGroup[]> =>
  Promise.all(
    groups.map(async ({ name, orders }) => {
      // The lookups run side by side, and Promise.all keeps the orders in their sequence.
      const withDocuments = orders.map(async (one) => {
        const documents = await storedDocuments({ orderId: one.order.num, claimType: 'oxygen' })
        // Makes a copy, so the groups offered in the first form stay unmarked. A key or a number
        // on one document is enough.
        return { ...one, hasDocuments: Object.values(documents).some(({ key, number }) => key || number) }
      })
      return { name, orders: await Promise.all(withDocuments) }
    }),
  )

/** Asks for the customers, then for the order of each that stays. Going back starts again. */
async function askForMerge(groups: MergeGroup[]): Promise<MergeRequest[] | null> {
  const look = { width: '650px', closeOnBackdrop: true }
  // Cancelling the first form leaves with null. Cancelling the second one begins another round
  // with all groups, and the documents are read again for the new choice.
  for (;;) {
    const chosen = await $dialog.form<MergeGroup[]>(
      MergeSelection,
      { groups },
      { title: '주문서 병합', ok: '선택한 주문서 병합', cancel: '취소', ...look },
    )
    if (!chosen) return null
    const requests = await $dialog.form<MergeRequest[]>(
      MergeTargets,
      { groups: await withBusyDialog('발행 문서 확인 중...', '', () => readDocuments(chosen)) },
      { title: '병합 대상 선택', ok: '병합 진행', cancel: '이전으로', ...look },
    )
    // An empty array is truthy and would end the loop as well.
    if (requests) return requests
  }
}

const send = ({ targetOrderId, sourceOrderIds }: MergeRequest) =>
  ask('POST /mergeOrders', { targetOrderId, sourceOrderIds }, { silent: true })

/** Merges orders of a customer who has a home and a portable concentrator. */
export async function mergeOrders(list: OrderList): Promise<void> {
  try {
    const oxygen = await withBusyDialog('병합 가능한 주문서 검색 중...', '', () => readOxygenOrders(list))
    const groups = toMergeGroups(oxygen)
    // Tells apart a range without oxygen orders from one whose orders don't form a group.
    if (!groups.length) {
      const reason = oxygen.length
        ? '같은 이름으로 가정용/휴대용이 분리된 주문서가 없습니다.'
        : '현재 조회 기간 내 산소 주문서가 없습니다.'
      return $dialog.alert('info', '병합 가능한 주문서 없음', reason)
    }
    const requests = await askForMerge(groups)
    if (!requests) return
    const total = requests.length
    // Every request is one customer, so the totals count groups and not orders.
    const outcome = await withBusyDialog(
      '병합 중...',
      `총 ${total}개 그룹의 주문서를 병합하고 있습니다.`,
      () =>
        runEach(requests, {
          name: ({ name }) => name,
          send,
          // The server's message is passed on only if it removed duplicate claims or kept
          // overlapping ones.
          note: ({ data }) =>
            data?.removedDuplicateClaimCount || data?.keptOverlapClaimCount ? data.message : undefined,
          fault: '병합 실패',
        }),
    )
    await reportRun(outcome, {
      title: '병합 완료',
      summary: `${total}개 그룹 중 ${outcome.done}개가 병합되었습니다.`,
      unit: '개',
      failed: { title: '병합 실패', summary: '주문서 병합 중 오류가 발생했습니다.' },
    })
    // Reloads after partial failures too, since other groups may have been merged.
    await list.fetchOrders()
  } catch (error) {
    // Also reached if the search or the document lookup fails, when nothing has been sent yet.
    await showFailure(error, '주문서 병합 처리 중 오류가 발생했습니다.')
  }
}
