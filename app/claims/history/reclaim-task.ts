import type { ClaimTab, CrawlClientInfo, CrawlTask } from '@bridge/index'
import type { Reply } from '@bridge/server'
import { $globalState, ask, companyKey, type HttpError } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { isDay, type HistoryRow } from './history-row'

/** The part of an oxygen claim to correct. */
export const RECLAIM_CATEGORIES = [
  { value: 'patient', label: '수진자 및 처방내역' },
  { value: 'oxygen-detail', label: '가정용 및 휴대용 산소치료 상세내역' },
  { value: 'tax', label: '국세청자료' },
  { value: 'blood-gas', label: '동맥혈 가스/산소포화도' },
  { value: 'document', label: '제출 서류 첨부' },
] as const
export type ReclaimCategory = (typeof RECLAIM_CATEGORIES)[number]['value']

/** Why a claim cannot be sent again; null if it can. */
export function reclaimRefusal(tab: ClaimTab, { status }: HistoryRow): string | null {
  if (tab === 'claim-list' && status.includes('승인'))
    return '처리상태가 "승인"인 항목은 재청구할 수 없습니다.'
  if (tab === 'oxygen' && /지급처리|지급의뢰/.test(status))
    return '처리상태가 "지급처리" 또는 "지급의뢰"인 항목은 재청구할 수 없습니다.'
  return null
}

type IssuedPapers = NonNullable<Reply<'GET /getOxygenTaxDataByPatientInfo'>['data']>

/** Tax documents issued for the period of a claim; null if there are none. */
export async function readIssuedPapers(row: HistoryRow): Promise<IssuedPapers | null> {
  const question = {
    patient_name: row.name,
    birth6: digitsOf(row.number).slice(0, 6),
    start_date: row.start,
    end_date: row.end,
  }
  try {
    return (await ask('GET /getOxygenTaxDataByPatientInfo', question, { silent: true })).data ?? null
  } catch (error) {
    const status = (error as HttpError).response?.status
    if (status === 200 || status === 404) return null
    throw error
  }
}

/** Tax documents as fields of the insurer's form; null if no document has a number. */
export function taxFields(papers: IssuedPapers | null | undefined): Partial<CrawlClientInfo> | null {
  const { tax_invoice, tax_invoice2, cash_receipt, cash_receipt2 } = papers ?? {}
  if (!papers || !(tax_invoice || tax_invoice2 || cash_receipt || cash_receipt2)) return null
  const text = (name: keyof IssuedPapers) => String(papers[name] ?? '')
  return {
    taxInvoice: text('tax_invoice'),
    taxInvoiceDate: text('tax_invoice_date'),
    taxInvoiceAmount: text('tax_invoice_amount'),
    taxInvoice2: text('tax_invoice2'),
    taxInvoiceDate2: text('tax_invoice_date2'),
    taxInvoiceAmount2: text('tax_invoice_amount2'),
    cashReceipt: text('cash_receipt'),
    cashReceiptDate: text('cash_receipt_date'),
    cashReceiptAmount: text('cash_receipt_amount'),
    cashReceipt2: text('cash_receipt2'),
    cashReceiptDate2: text('cash_receipt_date2'),
    cashReceiptAmount2: text('cash_receipt_amount2'),
  }
}

export interface Reclaim {
  row: HistoryRow
  tab: ClaimTab
  /** Null for a delegation. */
  category: ReclaimCategory | null
  /** Id of the run and of the folder with its documents. */
  claimId: string
  tax?: Partial<CrawlClientInfo>
  /** Paths of the documents on the host. */
  files?: string[]
}

export function reclaimTask({ row, tab, category, claimId, tax, files = [] }: Reclaim): CrawlTask {
  const { name, phone, claimDate } = row
  const number = row.number.replace(/[\s-]/g, '')
  return {
    claimId,
    type: tab === 'claim-list' ? 're-claim-list' : 're-oxygen-claim',
    certificateName: $globalState.company_certificate_id,
    cert_password: $globalState.company_certificate_pw,
    claimDate: isDay(claimDate) ? `${claimDate}T00:00:00.000Z` : claimDate,
    patientName: name,
    reclaimCategory: category,
    client_info: { name, resident_num1: number.slice(0, 6), resident_num2: number.slice(6), phone, ...tax },
    files,
    rental_info: { company_key: companyKey() },
  }
}
