import { sentStateOf, type AnyClaim, type ClaimKind } from '@/claims'
import { $format, ask } from '@/core'
import { isPaid } from '@/payments'
import { isClaimKind } from '../../shared/order-kind'
import { isOpen } from '../claim/claims-by-urgency'
import { readClaims } from '../claim/read-claims'
import type { StoredOrderState } from '../record/stored-order'

const silent = { silent: true }

/** Payments for the order itself and for extensions of its rental. */
async function readPayments(orderId: number) {
  const [forOrder, forRental] = await Promise.all([
    ask('GET /getPaymentHistory/:orderId', { orderId }, silent).then(
      ({ data }) => data,
      () => [],
    ),
    ask('GET /getRentalHistory/:orderId', { orderId }, silent).then(
      ({ data }) => data,
      () => [],
    ),
  ])
  return [
    ...forOrder.map((one) => ({ type: one.paymentType, status: one.paymentStatus, won: one.paymentAmount })),
    ...forRental.map((one) => ({
      type: one.payment_type,
      status: one.payment_status,
      won: one.payment_amount,
    })),
  ].map((payment) => ({ ...payment, won: Number(payment.won) || 0 }))
}
const DOCUMENTS = { tax_invoice: '세금계산서', cash_receipt: '현금영수증' } as const

function ofClaims(kind: ClaimKind, orderId: number, claims: readonly AnyClaim[]): string[] {
  const isUnsent = (claim: AnyClaim) =>
    isOpen(claim) && !sentStateOf({ kind, step: '청구등록', id: claim.num, orderId })
  const unsent = claims.filter(isUnsent).length
  const issued = Object.entries(DOCUMENTS).flatMap(([column, name]) => {
    const count = claims.filter((claim) => claim[column as keyof typeof DOCUMENTS]?.trim()).length
    return count ? `${name} ${count}건` : []
  })
  return [
    ...(issued.length
      ? [`청구용으로 발행한 문서(${issued.join(', ')})가 남아 있습니다. 필요하면 발행을 취소해주세요.`]
      : []),
    ...(unsent
      ? [`공단에 보내지 않은 청구 이력 ${unsent}건이 남아 있습니다. 청구하지 않으려면 삭제해주세요.`]
      : []),
  ]
}

/** Received payments, issued documents and unsent claims, which staff must settle if an order is cancelled, refunded or deleted. */
export async function listUnsettledItems({
  id: orderId,
  kind,
}: Pick<StoredOrderState, 'id' | 'kind'>): Promise<string[]> {
  const [payments, issued, claims] = await Promise.all([
    readPayments(orderId),
    ask('GET /checkDocumentIssuance', { orderId, claimType: 'oxygen' }, silent).catch(() => null),
    isClaimKind(kind) ? readClaims(kind, orderId).catch(() => []) : [],
  ])
  const paid = payments.reduce((sum, { status, won }) => sum + (isPaid(status) ? won : 0), 0)
  const isAwaited = payments.some(({ type, status, won }) => type === '가상계좌' && !isPaid(status) && won)
  const documents = [issued?.taxInvoice && '세금계산서', issued?.cashReceipt && '현금영수증'].filter(Boolean)
  const correction = issued?.taxInvoice ? ' (세금계산서는 문서함 > 수정발행)' : ''
  return [
    ...(paid ? [`받은 결제 ${$format.won(paid)}이 남아 있습니다. 환불했다면 결제 이력도 고쳐주세요.`] : []),
    ...(isAwaited ? ['가상계좌로 보낸 결제가 있습니다. 입금 여부를 확인해주세요.'] : []),
    ...(documents.length
      ? [
          `발행한 문서(${documents.join(', ')})가 아직 유효합니다. 필요하면 팝빌 문서함에서 취소해주세요.${correction}`,
        ]
      : []),
    ...(isClaimKind(kind) ? ofClaims(kind, orderId, claims) : []),
  ]
}
