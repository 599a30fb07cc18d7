import { phoneNumber } from '@bridge/imports/numbers'
import type { ReceiptRow } from '@bridge/imports/paper-numbers'
import { wholeNumber } from '@bridge/imports/person'
import { hasHeaders, readRecords, recordsOf } from '@bridge/imports/read-records'
import { RECEIPT_SHEET } from '@bridge/imports/sheets'
import { digitsOf } from '@/core/text/digits'
import { headerRow, type SheetRow } from '@/shell/imports'
import { CASH_RECEIPT_TARIFF, wonOf } from './tariff'

/** A row of the workbook. */
export interface CashReceiptMatchRow extends ReceiptRow {
  issuanceMethod: string
  status: string | null
  category: string | null
  /** The patient of the matched claim. */
  matchedName?: string
}

export const CASH_RECEIPT_TERMINAL_HEADERS: readonly string[] = [
  ...['거래일시', '거래일자', '승인번호', '발급수단', '용도구분', '거래구분'],
  ...['공급가액', '부가세', '봉사료', '총거래금액', '발급결과'],
]
const CASH_RECEIPT_APPROVAL_VALUES: readonly string[] = ['승인', '0', '승인거래']

type Receipt = Omit<CashReceiptMatchRow, 'slotNumber'>

/**
 * Receipts from a card terminal's export or from our template, and the number of unapproved ones, such as cancellations.
 * Null for unknown headers.
 */
export function readReceipts(rows: readonly SheetRow[]): { receipts: Receipt[]; notApproved: number } | null {
  const isTerminal = headerRow(rows, CASH_RECEIPT_TERMINAL_HEADERS, 5) >= 0
  if (!isTerminal && !hasHeaders(RECEIPT_SHEET, rows)) return null
  const { headers, records } = recordsOf(RECEIPT_SHEET, rows)
  const isApproved = (kind: string) =>
    !headers.includes('거래구분') || !isTerminal || CASH_RECEIPT_APPROVAL_VALUES.includes(kind)
  const approved = records.filter((record) => isApproved(record['거래구분']))
  const receipts = readRecords(RECEIPT_SHEET, approved)
    .map(({ fields, texts }): Receipt => {
      const { transactionDate = null, approvalNumber = '', issuanceMethod = '' } = fields
      const digits = digitsOf(issuanceMethod)
      const phone = phoneNumber(issuanceMethod)
      const isPhone = phone.startsWith('010')
      const totalAmount = wonOf(texts.totalAmount)
      const { status = null, category = null } = CASH_RECEIPT_TARIFF.get(totalAmount) ?? {}
      return {
        transactionDate,
        approvalNumber,
        issuanceMethod,
        totalAmount,
        birth6: isPhone ? null : digits.slice(0, 6),
        phone: isPhone ? phone : null,
        status,
        category,
      }
    })
    .filter(({ approvalNumber, issuanceMethod }) => approvalNumber || issuanceMethod)
  return { receipts, notApproved: records.length - approved.length }
}

/**
 * A claim holds two receipts: a patient's first two receipts of a month get slots. Further ones are left out and counted.
 * Cancellations below zero take no slot.
 */
export function withSlots(receipts: readonly Receipt[]): {
  rows: CashReceiptMatchRow[]
  leftOut: number
} {
  const seen = new Map<string, number>()
  const rows = receipts.flatMap((receipt): CashReceiptMatchRow[] => {
    const birthday = receipt.birth6?.length === 6 ? receipt.birth6 : ''
    const person = wholeNumber(receipt.issuanceMethod) || (receipt.phone ?? birthday)
    if (!person || receipt.totalAmount < 0) return [{ ...receipt, slotNumber: 1 }]
    const month = `${person} ${receipt.transactionDate?.slice(0, 7)}`
    const slotNumber = (seen.get(month) ?? 0) + 1
    seen.set(month, slotNumber)
    return slotNumber > 2 ? [] : [{ ...receipt, slotNumber: slotNumber as 1 | 2 }]
  })
  return { rows, leftOut: receipts.length - rows.length }
}
