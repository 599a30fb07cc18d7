/*
 * Turns a tax invoice workbook into rows and joins those that belong to one claim. readInvoices
 * accepts a sheet with headers or one with fixed columns and gives the same kind of row for both;
 * the tariff derives from the amount what the sheet does not say. joinInvoices then pairs the home
 * and the portable invoice of a patient's month, using the claims to decide whether a pair is
 * allowed.
 */
import { dayOfText } from '@bridge/imports/day'
import { isPending, type InvoiceRow, type PaperClaim } from '@bridge/imports/paper-numbers'
import { wonOf } from '@bridge/imports/numbers'
import { areOnePerson, peopleAmong, withoutSpaces } from '@bridge/imports/person'
import { describeUnreadParts, headerRow, type FieldsOf } from '@bridge/imports/read-rows'
import type { SheetContent, SheetRow } from '@bridge/imports/read-sheet'
import { INVOICE_SHEET } from '@bridge/imports/columns'
import { $format } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { readPapers, warningText } from './preview'
import { OXYGEN_TAX_INVOICE_TARIFF } from './tariff'

/** A row of the workbook with the texts of the preview. */
interface TaxInvoiceMatchRow extends InvoiceRow {
  customerType: string | null
  remark: string | null
  /**
   * The display texts are set only on joined rows, where one cell has to show the values of two
   * invoices.
   */
  supplyAmountDisplay?: string
  taxInvoiceDateDisplay?: string
  taxInvoiceNumberDisplay?: string
}

const CATEGORIES = ['가정용', '휴대용', '동시접수']

/**
 * A category outside the known three is not kept; the amount is then looked up in the tariff. If
 * the amount is not listed there either, the category is null. A missing amount counts as 0.
 */
function rowFromHeaders(fields: FieldsOf<typeof INVOICE_SHEET>): TaxInvoiceMatchRow {
  const { category = '', supplyAmount = 0 } = fields
  return {
    registrationNumber: fields.registrationNumber ?? '',
    recipientName: fields.recipientName ?? '',
    customerType: fields.customerType ?? null,
    subType: fields.subType ?? null,
    category: CATEGORIES.includes(category)
      ? category
      : (OXYGEN_TAX_INVOICE_TARIFF.get(supplyAmount)?.category ?? null),
    supplyAmount,
    taxInvoiceDate: fields.taxInvoiceDate ?? null,
    taxInvoiceNumber: fields.taxInvoiceNumber ?? null,
    remark: fields.remark ?? null,
  }
}

/** Exports without headers have fixed columns and begin in the ninth row. */
const FIRST_LINE = 9
function rowFromColumns({ rowIndex, cells }: SheetRow): TaxInvoiceMatchRow {
  const [, day, registrationNumber = '', , recipientName = ''] = cells
  const supplyAmount = wonOf(cells[12] ?? '')
  // No approval number is read from this layout, so one is formed from the day and the row:
  // 2026-01-20 in row 9 gives "TI-20260120-8". Without a day there is no number.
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

/** The invoices of a workbook and notes on what was not read. */
export function readInvoices(content: SheetContent): { rows: TaxInvoiceMatchRow[]; notes: string[] } {
  // A row with neither a number nor a name cannot be matched to anybody and is dropped.
  const isSomebody = (row: TaxInvoiceMatchRow) => row.registrationNumber || row.recipientName
  if (headerRow(INVOICE_SHEET, content.rows, 3) < 0) {
    // The filter goes by the row number in the sheet, not by the position in the list.
    const rows = content.rows.filter(({ rowIndex }) => rowIndex >= FIRST_LINE).map(rowFromColumns)
    return { rows: rows.filter(isSomebody), notes: describeUnreadParts(content).map(warningText) }
  }
  const { rows, headers, notes } = readPapers(INVOICE_SHEET, content)
  // "상태" is the eligibility only in files without a column for it.
  const isState = headers.subType === '상태' && headers.customerType
  // The dropped value becomes null in the row, so a status text is not taken for an eligibility.
  const read = rows.map(({ fields }) => rowFromHeaders(isState ? { ...fields, subType: undefined } : fields))
  return { rows: read.filter(isSomebody), notes }
}

const partOf = ({ supplyAmount, taxInvoiceNumber, taxInvoiceDate }: InvoiceRow) => ({
  supplyAmount,
  taxInvoiceNumber,
  taxInvoiceDate,
})
/**
 * A missing side becomes a dash: "H-1" without a partner number gives "H-1 / -".
 */
const joinTexts = (one: unknown, other: unknown) => [one, other].map((text) => text || '-').join(' / ')

/**
 * The home invoice comes first and wins where both have a value. H-1 over 108,000 and M-1 over
 * 180,000 give the sum 288,000 and the number "H-1 / M-1". The values of each side stay available
 * in homeData and mobileData, since the sum no longer shows them.
 */
function mergeInvoices(home: TaxInvoiceMatchRow, mobile: TaxInvoiceMatchRow): TaxInvoiceMatchRow {
  return {
    registrationNumber: home.registrationNumber,
    recipientName: home.recipientName,
    customerType: home.customerType ?? mobile.customerType,
    subType: home.subType ?? mobile.subType,
    isTypeOfAmount: home.isTypeOfAmount,
    category: '동시접수',
    supplyAmount: home.supplyAmount + mobile.supplyAmount,
    taxInvoiceDate: home.taxInvoiceDate ?? mobile.taxInvoiceDate,
    taxInvoiceNumber: joinTexts(home.taxInvoiceNumber, mobile.taxInvoiceNumber),
    remark: home.remark ?? mobile.remark,
    isMerged: true,
    homeData: partOf(home),
    mobileData: partOf(mobile),
    supplyAmountDisplay: joinTexts($format.price(home.supplyAmount), $format.price(mobile.supplyAmount)),
    taxInvoiceDateDisplay: joinTexts(home.taxInvoiceDate, mobile.taxInvoiceDate),
    taxInvoiceNumberDisplay: joinTexts(home.taxInvoiceNumber, mobile.taxInvoiceNumber),
  }
}

/**
 * Joins the home and the portable invoice of a patient's month into one row, if an open claim covers both devices. Invoices
 * of other months stay separate.
 */
export function joinInvoices(
  rows: readonly TaxInvoiceMatchRow[],
  claims: readonly PaperClaim[],
): TaxInvoiceMatchRow[] {
  const withBoth = peopleAmong(
    claims.filter((claim) => isPending(claim) && claim.home_end_date && claim.mobile_end_date),
  )
  // Several claims may fit, as long as they all belong to one person. If name and number fit two
  // people, the invoices stay separate.
  const hasBoth = ({ recipientName: name, registrationNumber: number }: TaxInvoiceMatchRow) => {
    const theirs = withBoth.like({ name, number })
    return theirs.length > 0 && areOnePerson(theirs)
  }
  // Holds the indexes of rows that still lack a partner, by person, month and category. Each entry
  // is a list, because a month can have several invoices for the same side; they are paired in the
  // order of the sheet.
  const waiting = new Map<string, number[]>()
  const joined: (TaxInvoiceMatchRow | null)[] = [...rows]
  rows.forEach((row, at) => {
    const side = row.category
    const person = `${withoutSpaces(row.recipientName)} ${digitsOf(row.registrationNumber)}`
    if (row.supplyAmount < 0 || (side !== '가정용' && side !== '휴대용') || !hasBoth(row)) return
    // A date of 2026-01-20 counts as 2026-01, so the days of the two invoices may differ. Rows
    // without a date share one key for each person.
    const month = `${person} ${row.taxInvoiceDate?.slice(0, 7)}`
    const other = side === '가정용' ? '휴대용' : '가정용'
    const partner = waiting.get(`${month} ${other}`)?.shift()
    // Index 0 is a valid partner, so the test has to be for undefined and not for a falsy value.
    if (partner === undefined) {
      const key = `${month} ${side}`
      waiting.set(key, [...(waiting.get(key) ?? []), at])
      return
    }
    const [home, mobile] = side === '가정용' ? [row, rows[partner]] : [rows[partner], row]
    // The joined row takes the place of the earlier invoice, and the later one is only blanked.
    // Removing it here would shift the indexes that are still waiting. With the home invoice at 0
    // and the portable one at 1, the list becomes the joined row and null, and the last step drops
    // the null.
    joined[partner] = mergeInvoices(home, mobile)
    joined[at] = null
  })
  return joined.filter((row) => row !== null)
}
