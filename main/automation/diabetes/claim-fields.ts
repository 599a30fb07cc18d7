import type { CrawlClientInfo, CrawlProduct, CrawlTask } from '@bridge'
import { firstGiven, formatDate, toYmd } from '../common/task-fields'

/** The portal's name for the type of diabetes, or null. */
export function matchDiabetesType(text: unknown): string | null {
  const kind = String(text ?? '').trim()
  if (/1 ?형/.test(kind)) return '제1형당뇨'
  if (/2 ?형/.test(kind)) return '제2형당뇨'
  return kind.includes('임신') ? '임신성당뇨' : null
}

export const isPregnancy = (info: CrawlClientInfo) => String(info.diabetesType ?? '').includes('임신')

/** "미투여" contains "투여", so it must come first. */
export function matchInsulinType(text: unknown): string | null {
  const use = String(text ?? '')
  return ['미투여', '투여'].find((word) => use.includes(word)) ?? null
}

/** "ABC-1 (12345)" → "12345", the insurer's code of the product. Without parentheses, the whole text. */
export function extractEquipmentCode(barcode: unknown): string {
  const text = String(barcode ?? '')
  return (/\(([^)]*)\)/.exec(text)?.[1] ?? text).trim()
}

const amount = (value: unknown) => Number(value) || 0

/** One line of the portal's list of used products. */
export interface UsageLine {
  code: string
  quantity: number
  total: number
}
export const usageLines = (products: CrawlProduct[] = []): UsageLine[] =>
  products.filter(Boolean).map((product) => ({
    code: extractEquipmentCode(product.barcode),
    quantity: amount(product.quantity),
    total: amount(product.price) * amount(product.quantity),
  }))

/** A tax invoice or cash receipt for the portal's list. */
export interface DiabetesTaxItem {
  label: string
  docType: string
  date: string
  docNo: string
  amount: string
}
export function buildTaxItems(info: CrawlClientInfo): DiabetesTaxItem[] {
  const item = (label: string, docType: string, docNo: unknown, date: unknown, total: unknown) => ({
    label,
    docType,
    date: toYmd(date),
    docNo: String(docNo ?? ''),
    amount: String(total ?? ''),
  })
  return [
    item('세금계산서', '전자세금계산서', info.taxInvoice, info.taxInvoiceDate, info.taxInvoiceAmount),
    item('세금계산서2', '전자세금계산서', info.taxInvoice2, info.taxInvoiceDate2, info.taxInvoiceAmount2),
    item('현금영수증', '현금영수증', info.cashReceipt, info.cashReceiptDate, info.cashReceiptAmount),
  ].filter(({ docNo }) => docNo.trim() !== '')
}

/** The order detail sends these three in snake case, the dashboard in camel case. */
export const purchaseDate = (info: CrawlClientInfo) => firstGiven(info.purchase_date, info.purchaseDate)
export const useStartDate = (info: CrawlClientInfo) => firstGiven(info.use_start_date, info.useStartDate)
export const paymentDays = (info: CrawlClientInfo) => firstGiven(info.payment_days, info.paymentDays)

/** Summary of the claim. It names the illness, so it must not reach the log file. */
export function describeClaim(info: CrawlClientInfo, task: Partial<CrawlTask>): string {
  const counted = (value: unknown, unit: string) => {
    const text = firstGiven(value)
    return text && text + unit
  }
  const pairs: [string, string][] = [
    ['당뇨구분', matchDiabetesType(info.diabetesType) ?? firstGiven(info.diabetesType)],
    ['인슐린', firstGiven(info.insulinType)],
    ['연속혈당', info.continuousGlucose ? '예' : ''],
    ['처방일', formatDate(info.diabetesDate)],
    ['상병', [info.diseaseCode, info.diseaseName].filter(Boolean).join(' ') || '없음'],
    ['혈당검사', counted(info.bloodCount, '회')],
    ['인슐린주사', counted(info.insulinCount, '회')],
    ['구입일', formatDate(purchaseDate(info))],
    ['사용개시일', formatDate(useStartDate(info))],
    ['지급일수', counted(paymentDays(info), '일')],
    ['제품', `${task.products?.length ?? 0}건`],
    ['국세청', `${buildTaxItems(info).length}건`],
    ['첨부', `${task.files?.length ?? 0}건`],
  ]
  const shown = pairs.filter(([, value]) => value).map(([name, value]) => `${name}: ${value}`)
  return `청구 정보 — ${shown.join(' | ')}`
}
