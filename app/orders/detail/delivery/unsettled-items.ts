import { $format, ask } from '@/core'
import { isPaid } from '@/payments'

const silent = { silent: true }

/** Received payments and issued documents, which staff must settle after a cancellation or a refund. */
export async function listUnsettledItems(orderId: number): Promise<string[]> {
  const [payments, issued] = await Promise.all([
    ask('GET /getPaymentHistory/:orderId', { orderId }, silent).then(
      ({ data }) => data,
      () => [],
    ),
    ask('GET /checkDocumentIssuance', { orderId, claimType: 'oxygen' }, silent).catch(() => null),
  ])
  const paid = payments
    .filter(({ paymentStatus }) => isPaid(paymentStatus))
    .reduce((sum, { paymentAmount }) => sum + (Number(paymentAmount) || 0), 0)
  const documents = [issued?.taxInvoice && '세금계산서', issued?.cashReceipt && '현금영수증'].filter(Boolean)
  return [
    ...(paid ? [`받은 결제 ${$format.won(paid)}이 남아 있습니다. 환불했다면 결제 이력도 고쳐주세요.`] : []),
    ...(documents.length
      ? [`발행한 문서(${documents.join(', ')})가 아직 유효합니다. 필요하면 발행을 취소해주세요.`]
      : []),
  ]
}
