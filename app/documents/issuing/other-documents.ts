import { amountOf } from '@bridge/imports/numbers'
import { fetchClaims } from '@/claims'
import { $dialog, $format } from '@/core'
import { dayOf } from '@/core/text/days'
import type { OxygenKind } from '@/core/order/insured-share'
import { kindOf, type DocumentOwner } from './document'
import { followsReported, hasReported, isMarker } from './keys'
import { issuedDocuments, storedDocuments } from './records'
import { isCancelled } from './relay'

/** Each kind of claim has some of these columns. */
export type ClaimRow = Partial<Record<string, unknown>> & { num: number }

export async function readClaims({ claimType, orderId }: DocumentOwner): Promise<ClaimRow[]> {
  const { claims, eligibility: patient_type } = await fetchClaims(claimType, orderId)
  // The patient's share depends on the type. Claims without one use the client's.
  return (claims as unknown as ClaimRow[]).map((claim) =>
    claim.patient_type ? claim : { ...claim, patient_type },
  )
}

type Kind = 'taxInvoice' | 'cashReceipt'
const NAMES = { taxInvoice: '전자세금계산서가', cashReceipt: '현금영수증이' }
/** Number, date, amount and key. */
const COLUMNS = {
  taxInvoice: [
    ['tax_invoice', 'tax_invoice_date', 'tax_invoice_amount', 'mgt_key'],
    ['tax_invoice2', 'tax_invoice_date2', 'tax_invoice_amount2', 'mgt_key3'],
  ],
  cashReceipt: [['cash_receipt', 'cash_receipt_date', 'cash_receipt_amount', 'mgt_key2']],
}
const REPORTED =
  '발행 취소한 세금계산서가 국세청에는 그대로 남아 있습니다. 고칠 때는 팝빌 문서함의 [수정발행]을 쓰세요.'
const factsOf = (date: string, amount: number) =>
  [date, amount && $format.won(amount)].filter(Boolean).join(', ')

async function documentsOfClaim(of: DocumentOwner, claim: ClaimRow, kind: Kind) {
  const text = (column: string) => String(claim[column] ?? '').trim()
  const stored = COLUMNS[kind].map(([number, date, amount, key]) => ({
    key: text(key),
    number: text(number),
    date: dayOf(claim[date]),
    amount: amountOf(claim[amount]) ?? 0,
  }))
  const isReported = stored.some(({ key }) => followsReported(key))
  // Only the relay knows whether a document with a reserved key exists.
  const isPending = stored.some(({ key, number }) => key && !number && !isMarker(key))
  if (!isPending) return { isReported, documents: stored.filter(({ number }) => number) }
  const issued = await issuedDocuments({ ...of, claimId: claim.num })
  return { isReported, documents: issued.filter(({ slot }) => kindOf(slot) === kind) }
}

/**
 * Reasons against another document for the same sale, one sentence each. An order and its claims have separate documents,
 * and the tax office may have one that is no longer stored here. Rejects if this can't be checked.
 */
export async function otherDocuments(
  of: DocumentOwner,
  kind: Kind,
  part: OxygenKind | null = null,
): Promise<string[]> {
  if (of.claimId) {
    const ofOrder = { orderId: of.orderId, claimType: of.claimType }
    const [status, documents] = await Promise.all([storedDocuments(of), issuedDocuments(ofOrder)])
    const valid = documents.filter(({ slot, record }) => kindOf(slot) === kind && !isCancelled(record ?? {}))
    return [
      ...(kind === 'taxInvoice' && hasReported(status, part) ? [REPORTED] : []),
      ...valid.map(
        ({ date, amount }) => `이 주문에서 따로 발행한 ${NAMES[kind]} 있습니다. (${factsOf(date, amount)})`,
      ),
    ]
  }
  const claims = await readClaims(of)
  const found = await Promise.all(claims.map((claim) => documentsOfClaim(of, claim, kind)))
  return [
    ...(found.some(({ isReported }) => isReported) ? [REPORTED] : []),
    ...found.flatMap(({ documents }) =>
      documents.map(
        ({ date, amount }) =>
          `이 주문의 청구로 이미 발행한 ${NAMES[kind]} 있습니다. (${factsOf(date, amount)})`,
      ),
    ),
  ]
}

/** Asks before issuing a second document for the same sale. */
export async function confirmSecondDocument(
  of: DocumentOwner,
  kind: Kind,
  part: OxygenKind | null = null,
): Promise<boolean> {
  const others = await otherDocuments(of, kind, part)
  if (!others.length) return true
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '이미 발행된 문서가 있습니다',
    text: [...others.slice(0, 5), '', '같은 판매라면 이중 발행이 됩니다. 그래도 발행하시겠습니까?'].join(
      '\n',
    ),
    ok: '그래도 발행',
    cancel: '닫기',
    focus: 'cancel',
  })
  return answer === 'ok'
}
