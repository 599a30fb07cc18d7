import { shallowReactive } from 'vue'
import { readClaims, unclaimedLines } from '@/claims'
import { $dialog, $toast, openScreen, showFailure } from '@/core'
import type { OrderLine } from '@/core/order/line'
import { readOrderDocuments, type OrderDocument } from '@/core/order/order-documents'
import { isClaimKind } from '../../shared/order-kind'
import { toSentLines } from '../../shared/sent-lines'
import type { OrderEditor } from './order-editor'

/** Props for screens that make documents of the order. The finished PDF is stored with the order. */
export const documentProps = (order: OrderEditor) => ({
  orderId: order.id,
  kind: order.kind,
  customer: { ...order.fields },
  lines: order.lines,
  onRegisterPdf: order.attachDocument,
})

const serializeLines = (lines: OrderEditor['lines']) => JSON.stringify(toSentLines(lines, 'stored'))

/** The order's lines without those that belong on the documents of its claims. */
export async function linesToInvoice({ id, kind, lines }: OrderEditor): Promise<readonly OrderLine[]> {
  if (!isClaimKind(kind)) return lines
  const claims = await readClaims(kind, id)
  return claims.length ? unclaimedLines(kind, claims, lines) : lines
}

/** Opens the order's tax documents. They must match the stored lines, so unsaved lines are saved first. */
export async function openOrderDocuments(order: OrderEditor): Promise<void> {
  if (serializeLines(order.lines) !== serializeLines(order.storedLines)) {
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '저장하지 않은 품목이 있습니다',
      text: '품목이나 수량을 고친 뒤 아직 저장하지 않았습니다.\n먼저 저장하고 발행하시겠습니까?',
      ok: '저장하고 발행',
      cancel: '취소',
    })
    if (answer !== 'ok' || !(await order.save())) return
  }
  let lines
  try {
    lines = await linesToInvoice(order)
  } catch (error) {
    return showFailure(error, '청구 정보를 불러오지 못했습니다.')
  }
  await openScreen('order-documents', { ...documentProps(order), lines })
}

/** Opens a text message or fax to the customer. The order's documents can be attached. */
export async function openMessage(order: OrderEditor): Promise<void> {
  const { name, phone1, phone2 } = order.fields
  // The window shows them when they are read.
  const files = shallowReactive<OrderDocument[]>([])
  readOrderDocuments(order.id, { silent: true }).then(
    (read) => files.push(...read),
    () => $toast.warning('주문서에 등록된 파일을 불러오지 못했습니다'),
  )
  await openScreen('send-message', { name, phone: phone1 || phone2, files })
}
