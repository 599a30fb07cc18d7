import { $dialog, fileToBase64, isReported, makePdf, RefusedPayload, todayInKorea } from '@/core'
import { fetchDocument, prescriptionsOf, readOrderDocuments } from '@/core/order/order-documents'
import { loadRecipientPapers, type RecipientPaper } from '@/documents'
import type { Recipient } from './recipients'

/** The claim documents of several basic recipients in one PDF. */

export type ClaimDocument = RecipientPaper | 'prescription'
export const CLAIM_DOCUMENT_KINDS: { key: ClaimDocument; name: string; count: '' }[] = [
  { key: 'claim', name: '요양비 지급청구서', count: '' },
  { key: 'contract', name: '표준계약서', count: '' },
  { key: 'taxInvoice', name: '전자세금계산서', count: '' },
  { key: 'prescription', name: '처방전', count: '' },
]

export interface ClaimPapers {
  /** Null if none of the chosen documents exists. */
  pdf: File | null
  /** Number of chosen recipients. */
  wanted: number
  /** Number of recipients whose existing documents are all in the PDF. */
  done: number
  /** Names of recipients whose documents are missing or have blanks. */
  withoutOrder: string[]
  withoutClaim: string[]
  withoutInvoice: string[]
  failedInvoices: string[]
  withoutPrescription: string[]
  /** Other problems, as shown to the user. */
  notes: string[]
}

/** An A4 page with the image in the middle. */
async function pictureHtml(picture: Blob): Promise<string> {
  return `<!doctype html><html lang="ko"><head><meta charset="utf-8"><style>
@page { size: A4; margin: 10mm }
body { display: grid; place-items: center; height: 277mm; margin: 0 }
img { max-width: 100%; max-height: 277mm }
</style></head><body><img src="${await fileToBase64(picture)}" alt=""></body></html>`
}

/** The order's newest prescription as a PDF, or null. */
async function prescriptionOf(orderId: number): Promise<File | null> {
  if (!orderId) return null
  const found = prescriptionsOf(await readOrderDocuments(orderId, { silent: true }))
  const [newest] = found.sort((a, b) => b.uploadedAt.localeCompare(a.uploadedAt))
  if (!newest) return null
  const file = await fetchDocument(newest)
  const isPdf = /\.pdf$/i.test(file.name) || file.type === 'application/pdf'
  return isPdf ? file : makePdf(`${file.name}.pdf`, await pictureHtml(file))
}

export async function makeClaimPapers(
  recipients: readonly Recipient[],
  wanted: readonly ClaimDocument[],
): Promise<ClaimPapers> {
  const { makeRecipientPapers } = await loadRecipientPapers()
  const withoutPrescription = new Set<unknown>()
  const papers = wanted.filter((kind) => kind !== 'prescription')
  const { pdf, outcome, ...missing } = await makeRecipientPapers(
    `요양비지급청구서_${todayInKorea().replaceAll('-', '')}.pdf`,
    recipients.map(({ record }) => record),
    papers,
    async (recipient) => {
      if (!wanted.includes('prescription')) return []
      const prescription = await prescriptionOf(Number(recipient.order_id)).catch((error) => {
        if (isReported(error)) throw error
        console.error('처방전 불러오기 실패:', (error as Error).message)
        // A prescription that fails to load is not a missing one.
        throw new RefusedPayload('처방전을 불러오지 못했습니다.')
      })
      if (!prescription) withoutPrescription.add(recipient)
      return prescription ? [prescription] : []
    },
  )
  return {
    pdf,
    wanted: recipients.length,
    done: outcome.done,
    ...missing,
    withoutPrescription: recipients
      .filter(({ record }) => withoutPrescription.has(record))
      .map(({ name }) => name),
    notes: [...outcome.failures, ...outcome.notes],
  }
}

/** Missing documents with the names of the recipients. `label` is for the preview, `message` for a dialog without one. */
export const missingPapers = (papers: ClaimPapers) =>
  [
    { label: '주문 없음', message: '주문 없음', names: papers.withoutOrder },
    { label: '청구 없음', message: '청구 없음', names: papers.withoutClaim },
    { label: '세금계산서 없음', message: '세금계산서 미발행', names: papers.withoutInvoice },
    { label: '세금계산서 변환 실패', message: '세금계산서 PDF 변환 실패', names: papers.failedInvoices },
    { label: '처방전 없음', message: '처방전 없음', names: papers.withoutPrescription },
  ].filter(({ names }) => names.length)

export function showNoPapers(papers: ClaimPapers): Promise<void> {
  const lines = [
    `선택한 대상자 ${papers.wanted}명 모두에게 고른 서류가 없습니다.`,
    '',
    ...missingPapers(papers).map(({ message, names }) => `${message} ${names.length}명: ${names.join(', ')}`),
    ...papers.notes,
  ]
  return $dialog.alert('info', '출력할 서류가 없습니다', lines.join('\n'))
}
