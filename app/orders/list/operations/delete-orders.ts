/*
 * Moves the ticked orders to the trash after a question that lists what stays behind. First the
 * unsettled items of each order are collected, then the user confirms, then each order is deleted
 * by its own request. Results are matched to orders by index, so one refusal doesn't affect the
 * others. At the end come the check for running transfers, the report and the refresh of trash and
 * list.
 */
import {
  $dialog,
  createLimiter,
  dialogParagraph,
  dialogTable,
  failureReason,
  ask,
  isReported,
  reportRun,
  emitPageEvent,
  showFailure,
  withBusyDialog,
} from '@/core'
import { tellRunningTransfers } from '@/core/order/running-transfers'
import { listUnsettledItems } from '../../detail/delivery/unsettled-items'
import { orderKind } from '../../shared/order-kind'
import type { OrderListRow } from '../order-row'
import type { OrderList } from '../useOrderList'
import { customerName } from './concentrators'

/** Payments, documents and claims that remain after the deletion, with their customer. Staff can't open a deleted order. */
async function describeRemains(orders: OrderListRow[]): Promise<string[][]> {
  // One limiter is shared by the lookups of all the orders, so a long selection doesn't start them
  // independently of each other.
  const inTurn = createLimiter()
  const remains = await withBusyDialog('삭제 전 확인 중...', '결제와 발행 문서를 확인하고 있습니다.', () =>
    Promise.all(
      orders.map((order) => inTurn(() => listUnsettledItems({ id: order.num, kind: orderKind(order) }))),
    ),
  )
  // One table row for each item: an order with two items gives two rows with the same name, and
  // one without items gives none.
  return remains.flatMap((items, at) => items.map((item) => [customerName(orders[at]) || '고객', item]))
}

export async function confirmDeleteOrders(list: OrderList): Promise<void> {
  // Read once, so the question and the deletion are about the same array.
  const orders = list.selectedOrders
  if (!orders.length) return $dialog.alert('warning', '알림', '삭제할 주문서를 선택해주세요.')
  const remains = await describeRemains(orders)
  const question = dialogParagraph('<b>선택한 주문서를 휴지통으로 이동하시겠습니까?</b>')
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '정말 삭제하시겠습니까?',
    html: question + (remains.length ? dialogTable(remains, ['고객', '삭제해도 남는 내용']) : ''),
    ok: '삭제',
    cancel: '취소',
    danger: true,
  })
  if (answer === 'ok') await deleteSelectedOrders(list, orders)
}

/** Moves orders to the company's trash, where they can be restored. */
async function deleteSelectedOrders(list: OrderList, orders: OrderListRow[]): Promise<void> {
  try {
    // allSettled never rejects and keeps the order of the requests; answers[2] belongs to
    // orders[2].
    const answers = await withBusyDialog('삭제 중...', '주문서를 삭제하고 있습니다.', () =>
      Promise.allSettled(orders.map(({ num }) => ask('DELETE /order/:id', { id: num }, { silent: true }))),
    )
    // A success adds nothing and a failure adds one line, so the length is the number of failed
    // deletions.
    const failures = answers.flatMap((answer, index) => {
      if (answer.status === 'fulfilled') return []
      // The session has ended, and the user already knows it.
      if (isReported(answer.reason)) throw answer.reason
      return `${customerName(orders[index]) || '고객'}: ${failureReason(answer.reason, '삭제 실패')}`
    })
    // The deletion returns their devices, but automatic transfers for the rent continue.
    const rentals = orders.filter(
      ({ hasRentalProduct, hasOxygenGenerator }, index) =>
        answers[index].status === 'fulfilled' && (hasRentalProduct || hasOxygenGenerator),
    )
    // Not awaited, so the report doesn't wait for it. Orders whose deletion failed are left out.
    void tellRunningTransfers(rentals.map(({ num }) => num))
    const total = orders.length
    const done = total - failures.length
    await reportRun(
      { total, done, notes: [], failures },
      {
        title: '휴지통으로 이동',
        summary: `총 ${total}개 중 ${done}개의 주문서가 휴지통으로 이동되었습니다.`,
        unit: '개',
        failed: { title: '삭제 실패', summary: '주문서 삭제 중 오류가 발생했습니다.' },
      },
    )
    // Also runs after a partial failure, because some orders may have moved.
    emitPageEvent('refresh-order-trash')
    void list.fetchOrders()
  } catch (error) {
    await showFailure(error, '주문서 삭제 처리 중 오류가 발생했습니다.')
  }
}
