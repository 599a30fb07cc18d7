/*
 * Collects what is left to settle for an order and returns it as sentences ready to be shown, or
 * an empty list. Payments, issued documents and claims are read in parallel, then reduced to sums
 * and counts, and each result that isn't empty becomes one sentence. A request that fails counts
 * as having found nothing, so the others can still be reported.
 */
import { readClaims, sentStateOf, type AnyClaim, type ClaimKind } from '@/claims'
import { $format, ask } from '@/core'
import { isPaid } from '@/payments'
import { isClaimKind } from '../../shared/order-kind'
import { isOpen } from '../claim/claims-by-urgency'
import type { OrderEditor } from '../record/order-editor'

const silent = { silent: true }

/** Payments for the order itself and for extensions of its rental. */
async function readPayments(orderId: number) {
  const none = () => ({ data: [] })
  const [forOrder, forRental] = await Promise.all([
    ask('GET /getPaymentHistory/:orderId', { orderId }, silent).catch(none),
    ask('GET /getRentalHistory/:orderId', { orderId }, silent).catch(none),
  ])
  // Brings both histories, which name their columns differently, into one shape. A text such as
  // "70000" becomes 70000, and a missing or unreadable amount becomes 0, so that it can't spoil
  // the sum.
  const payment = (type?: string | null, status?: string | null, amount?: unknown) => ({
    isPaid: isPaid(status),
    isByAccount: type === '가상계좌',
    won: Number(amount) || 0,
  })
  return [
    ...forOrder.data.map((one) => payment(one.paymentType, one.paymentStatus, one.paymentAmount)),
    ...forRental.data.map((one) => payment(one.payment_type, one.payment_status, one.payment_amount)),
  ]
}

/** Received payments, issued documents and unsent claims, which staff must settle if an order is cancelled, refunded or deleted. */
export async function listUnsettledItems({
  id: orderId,
  kind,
}: Pick<OrderEditor, 'id' | 'kind'>): Promise<string[]> {
  const [payments, issued, claims] = await Promise.all([
    readPayments(orderId),
    ask('GET /checkDocumentIssuance', { orderId, claimType: 'oxygen' }, silent).catch(() => null),
    isClaimKind(kind) ? readClaims(kind, orderId).catch(() => []) : [],
  ])
  const paid = payments.reduce((sum, payment) => sum + (payment.isPaid ? payment.won : 0), 0)
  // An unpaid account payment of 0 won is not awaited.
  const isAwaited = payments.some((payment) => payment.isByAccount && !payment.isPaid && payment.won)
  const documents = [issued?.taxInvoice && '세금계산서', issued?.cashReceipt && '현금영수증']
    .filter(Boolean)
    .join(', ')
  const correction = issued?.taxInvoice ? ' (세금계산서는 문서함 > 수정발행)' : ''

  // A claim counts as unsent if it is open and no sent state is known for its 청구등록 step. The cast
  // of kind holds because claims is empty for kinds that have no claims.
  const isUnsent = (claim: AnyClaim) =>
    isOpen(claim) && !sentStateOf({ kind: kind as ClaimKind, step: '청구등록', id: claim.num, orderId })
  const unsent = claims.filter(isUnsent).length
  const countOf = (name: string, column: 'tax_invoice' | 'cash_receipt') => {
    // A number made of spaces doesn't count as a document.
    const { length } = claims.filter((claim) => claim[column]?.trim())
    return length ? `${name} ${length}건` : ''
  }
  const ofClaims = [countOf('세금계산서', 'tax_invoice'), countOf('현금영수증', 'cash_receipt')]
    .filter(Boolean)
    .join(', ')
  // A part with nothing to report is 0, false or an empty text, and flatMap drops it. With 60,000
  // won received and nothing else, one sentence remains.
  return [
    paid && `받은 결제 ${$format.won(paid)}이 남아 있습니다. 환불했다면 결제 이력도 고쳐주세요.`,
    isAwaited && '가상계좌로 보낸 결제가 있습니다. 입금 여부를 확인해주세요.',
    documents &&
      `발행한 문서(${documents})가 아직 유효합니다. 필요하면 팝빌 문서함에서 취소해주세요.${correction}`,
    ofClaims && `청구용으로 발행한 문서(${ofClaims})가 남아 있습니다. 필요하면 발행을 취소해주세요.`,
    unsent && `공단에 보내지 않은 청구 이력 ${unsent}건이 남아 있습니다. 청구하지 않으려면 삭제해주세요.`,
  ].flatMap((text) => text || [])
}
