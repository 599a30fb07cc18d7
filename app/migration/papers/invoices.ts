import { INVOICE_HEADERS } from '@bridge/imports/columns'
import { dayOfText } from '@bridge/imports/day'
import { isPending, type InvoiceRow, type PaperClaim } from '@bridge/imports/paper-numbers'
import { $format } from '@/core'
import { headerRow, underHeaders, type SheetRecord, type SheetRow } from '@/shell/imports'
import { amountOf, OXYGEN_TAX_INVOICE_TARIFF } from './tariff'

/** A tax invoice as its workbook says it, with the texts that the preview shows. */
interface TaxInvoiceMatchRow extends InvoiceRow {
  customerType: string | null
  remark: string | null
  supplyAmountDisplay?: string
  taxInvoiceDateDisplay?: string
  taxInvoiceNumberDisplay?: string
}

/** Some files have "상태" in the place of category and eligibility. */
const KNOWN_HEADERS = [...INVOICE_HEADERS, '상태']

const CATEGORIES = ['가정용', '휴대용', '동시접수']

function underTheirHeaders(record: SheetRecord, hasEligibility: boolean): TaxInvoiceMatchRow {
  const text = (header: string) => record[header] || null
  const supplyAmount = amountOf(record['합계금액'])
  return {
    registrationNumber: record['주민등록번호'] ?? '',
    recipientName: record['성함'] ?? '',
    customerType: hasEligibility ? text('카테고리') : null,
    subType: text(hasEligibility ? '자격유형' : '상태'),
    category: CATEGORIES.includes(record['구분'])
      ? record['구분']
      : (OXYGEN_TAX_INVOICE_TARIFF.get(supplyAmount)?.category ?? null),
    supplyAmount,
    taxInvoiceDate: dayOfText(record['작성일자']),
    taxInvoiceNumber: text('승인번호'),
    remark: text('비고'),
  }
}

/** Exports without headers have their rows from the ninth line on, each column in its place. */
const FIRST_LINE = 9
function byPlace({ rowIndex, cells }: SheetRow): TaxInvoiceMatchRow {
  const [, day, registrationNumber = '', , recipientName = ''] = cells
  const supplyAmount = amountOf(cells[12])
  const taxInvoiceDate = dayOfText(day)
  const { subType = null, category = null } = OXYGEN_TAX_INVOICE_TARIFF.get(supplyAmount) ?? {}
  return {
    registrationNumber,
    recipientName,
    customerType: null,
    subType,
    isTypeOfAmount: true,
    category,
    supplyAmount,
    taxInvoiceDate,
    taxInvoiceNumber: taxInvoiceDate && `TI-${taxInvoiceDate.replaceAll('-', '')}-${rowIndex - 1}`,
    remark: null,
  }
}

export function readInvoices(rows: readonly SheetRow[]): TaxInvoiceMatchRow[] {
  const isSomebody = (row: TaxInvoiceMatchRow) => row.registrationNumber || row.recipientName
  if (headerRow(rows, KNOWN_HEADERS) < 0) {
    return rows
      .filter(({ rowIndex }) => rowIndex >= FIRST_LINE)
      .map(byPlace)
      .filter(isSomebody)
  }
  const { headers, records } = underHeaders(rows, KNOWN_HEADERS)
  const hasEligibility = headers.includes('카테고리') || headers.includes('자격유형')
  return records.map((record) => underTheirHeaders(record, hasEligibility)).filter(isSomebody)
}

const partOf = ({ supplyAmount, taxInvoiceNumber, taxInvoiceDate }: InvoiceRow) => ({
  supplyAmount,
  taxInvoiceNumber,
  taxInvoiceDate,
})
const beside = (one: unknown, other: unknown) => [one, other].map((text) => text || '-').join(' / ')

function merged(home: TaxInvoiceMatchRow, mobile: TaxInvoiceMatchRow): TaxInvoiceMatchRow {
  return {
    registrationNumber: home.registrationNumber,
    recipientName: home.recipientName,
    customerType: home.customerType ?? mobile.customerType,
    subType: home.subType ?? mobile.subType,
    isTypeOfAmount: home.isTypeOfAmount,
    category: '동시접수',
    supplyAmount: home.supplyAmount + mobile.supplyAmount,
    taxInvoiceDate: home.taxInvoiceDate ?? mobile.taxInvoiceDate,
    taxInvoiceNumber: beside(home.taxInvoiceNumber, mobile.taxInvoiceNumber),
    remark: home.remark ?? mobile.remark,
    isMerged: true,
    homeData: partOf(home),
    mobileData: partOf(mobile),
    supplyAmountDisplay: beside($format.price(home.supplyAmount), $format.price(mobile.supplyAmount)),
    taxInvoiceDateDisplay: beside(home.taxInvoiceDate, mobile.taxInvoiceDate),
    taxInvoiceNumberDisplay: beside(home.taxInvoiceNumber, mobile.taxInvoiceNumber),
  }
}

const personOf = (name: unknown, number: unknown) =>
  `${String(name ?? '').trim()} ${String(number ?? '')
    .replace(/-/g, '')
    .slice(0, 6)}`

/**
 * The invoices of one patient for the device at home and the one on the way become one row, where the two are of one month
 * and a claim is still open for both; the patient's other months stay rows of their own.
 */
export function joinInvoices(
  rows: readonly TaxInvoiceMatchRow[],
  claims: readonly PaperClaim[],
): TaxInvoiceMatchRow[] {
  const withBoth = new Set(
    claims
      .filter((claim) => isPending(claim) && claim.home_end_date && claim.mobile_end_date)
      .map(({ name, number }) => personOf(name, number)),
  )
  const waiting = new Map<string, number[]>()
  const joined: (TaxInvoiceMatchRow | null)[] = [...rows]
  rows.forEach((row, at) => {
    const side = row.category
    const person = personOf(row.recipientName, row.registrationNumber)
    if (!withBoth.has(person) || (side !== '가정용' && side !== '휴대용')) return
    const month = `${person} ${row.taxInvoiceDate?.slice(0, 7)}`
    const other = side === '가정용' ? '휴대용' : '가정용'
    const partner = waiting.get(`${month} ${other}`)?.shift()
    if (partner === undefined) {
      const key = `${month} ${side}`
      waiting.set(key, [...(waiting.get(key) ?? []), at])
      return
    }
    const [home, mobile] = side === '가정용' ? [row, rows[partner]] : [rows[partner], row]
    joined[partner] = merged(home, mobile)
    joined[at] = null
  })
  return joined.filter((row) => row !== null)
}
