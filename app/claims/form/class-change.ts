/*
 * Reacts to a changed patient class in two independent steps: it starts the check of running
 * transfers for one class only, then warns about documents already issued for claims that are not
 * completed. Nothing is awaited or returned.
 */
import { $notify } from '@/core'
import { NO_SHARE, tellRunningTransfers } from '@/core/order/running-transfers'

const DOCUMENTS = {
  세금계산서: ['taxInvoice', 'taxInvoice2', 'taxInvoiceApprovalNumber'],
  현금영수증: ['cashReceipt', 'cashReceipt2', 'cashReceiptApprovalNumber'],
}

/** After a patient's class was changed: names bank transfers that should end, and documents issued for open claims. */
export function reportClassChange(
  orderId: number,
  patientType: string,
  claims: readonly { title: string; stage: string; claim: object }[],
): void {
  if (patientType === '기초') void tellRunningTransfers([orderId], NO_SHARE)
  const open = claims.filter(({ stage }) => stage !== '청구완료')
  // One filled field is enough for a document to count. A claim with both kinds yields "title
  // 세금계산서, 현금영수증"; one without any yields an empty array, which `flatMap` removes.
  const issued = open.flatMap(({ title, claim }) => {
    const has = (names: string[]) => names.some((name) => (claim as Record<string, unknown>)[name])
    const names = Object.entries(DOCUMENTS).flatMap(([name, fields]) => (has(fields) ? name : []))
    return names.length ? `${title} ${names.join(', ')}` : []
  })
  if (!issued.length) return
  const text = '이전 자격의 금액으로 발행했습니다. 금액이 달라지면 취소하고 다시 발행해주세요.'
  $notify('warning', '이미 발행한 문서를 확인해주세요', `${issued.join('\n')}\n${text}`, { duration: 8000 })
}
