/*
 * Switches one ticked order between general rental and oxygen. The kind of the order picks an
 * entry of the conversions table, which supplies the dialog texts, the request and the success
 * message. The user confirms first; for a rental, the question also tells how many payments will
 * no longer be visible. The list is reloaded only after the server has accepted the conversion.
 */
import { $dialog, $toast, ask, dialogParagraph, dialogSmallNote, escapeHtml, showFailure } from '@/core'
import { orderKind } from '../../shared/order-kind'
import type { OrderListRow } from '../order-row'
import type { OrderList } from '../useOrderList'
import { requireOneTicked } from './one-order'

const convertTargetName = ({ order_name, name }: OrderListRow): string => order_name || name || ''

/**
 * The name goes into HTML, so it is escaped.
 */
const sentence = (order: OrderListRow, what: string) =>
  dialogParagraph(`<b>${escapeHtml(convertTargetName(order))}</b> 님의 ${what}`)

/** Number of payments of the order; null if the request failed. */
async function countPayments(num: number): Promise<number | null> {
  // A failure here doesn't stop the conversion; it only changes the warning in the question.
  try {
    const { data } = await ask('GET /getPaymentHistory/:orderId', { orderId: num }, { silent: true })
    return data.length
  } catch (error) {
    console.error('결제 이력 조회 실패:', (error as Error).message)
    return null
  }
}

/** Payments stay, but the page of an oxygen order does not show them. */
async function toOxygenConfirmHtml(order: OrderListRow): Promise<string> {
  const payments = await countPayments(order.num)
  // Three cases: null warns that the history is unknown, 3 names the three payments, and 0 is
  // falsy and leaves out the note.
  const warning =
    payments === null
      ? '결제 이력을 확인하지 못했습니다. 이력이 있다면 주문서 화면에서 보이지 않게 됩니다(기록은 남습니다).'
      : payments && `결제 이력 ${payments}건이 주문서 화면에서 보이지 않게 됩니다(기록은 남습니다).`
  const note = warning ? dialogSmallNote(`<span style="color:#b45309">${warning}</span>`) : ''
  return sentence(order, '일반 대여 주문서를 산소 주문서로 바꿉니다.') + note
}

const toRentalConfirmHtml = (order: OrderListRow): string =>
  sentence(order, '산소 주문서를 일반 대여 주문서로 바꿉니다.')

/**
 * The keys are the present kind of the order, not the one it gets: "rental" holds the conversion
 * to oxygen.
 */
const conversions = {
  rental: {
    title: '산소 주문서로 전환',
    html: toOxygenConfirmHtml,
    path: 'PUT /order/:id/convertToOxygen',
    done: '산소 주문서로 전환했습니다',
    description: '주문서 수정에서 산소 처방기간을 입력하세요.',
  },
  oxygen: {
    title: '일반 대여로 전환',
    html: toRentalConfirmHtml,
    path: 'PUT /order/:id/convertToRental',
    done: '일반 대여로 전환했습니다',
    description: undefined,
  },
} as const

/** Converts a general rental into an oxygen order, or back. */
export async function convertOrderType(list: OrderList): Promise<void> {
  const order = await requireOneTicked(list, {
    none: '전환할 주문서를 선택해주세요.',
    several: '주문서 전환은 1건만 선택할 수 있습니다.',
  })
  // requireOneTicked has already shown its message.
  if (!order) return
  const kind = orderKind(order)
  // Besides telling the user, this check narrows the kind to the two keys of the table.
  if (kind !== 'rental' && kind !== 'oxygen') {
    return $dialog.alert('warning', '알림', '산소 주문서 또는 일반 대여 주문서만 전환할 수 있습니다.')
  }
  const { title, html, path, done, description } = conversions[kind]
  const answer = await $dialog.confirm({
    kind: 'warning',
    title,
    html: await html(order),
    ok: '전환',
    cancel: '취소',
    focus: 'cancel',
  })
  if (answer !== 'ok') return
  try {
    await ask(path, { id: order.num })
  } catch (error) {
    // Returns here so that neither the success message nor the reload follows a refusal.
    return showFailure(error, '전환할 수 없습니다', '주문서 전환 중 오류가 발생했습니다.')
  }
  $toast.success(done, description)
  await list.fetchOrders()
}
