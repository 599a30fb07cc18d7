import { phoneNumber } from '@bridge/imports/numbers'
import type { ReceiptRow } from '@bridge/imports/paper-numbers'
import { wholeNumber } from '@bridge/imports/person'
import { headerRow } from '@bridge/imports/read-rows'
import type { SheetContent } from '@bridge/imports/read-sheet'
import { RECEIPT_SHEET } from '@bridge/imports/columns'
import { digitsOf } from '@/core/text/digits'
import { readPapers } from './preview'
import { CASH_RECEIPT_TARIFF } from './tariff'

/** A row of the workbook. */
export interface CashReceiptMatchRow extends ReceiptRow {
  issuanceMethod: string
  status: string | null
  category: string | null
  /** The patient of the matched claim. */
  matchedName?: string
}

/** Columns of a card terminal's export that are not needed. */
const OF_TERMINALS = ['거래일자', '용도구분', '공급가액', '부가세', '봉사료', '발급결과']
const CASH_RECEIPT_APPROVAL_VALUES: readonly string[] = ['승인', '0', '승인거래']

type Receipt = Omit<CashReceiptMatchRow, 'slotNumber'>

/**
 * Receipts from a card terminal's export or from our template, and the number of unapproved ones, such as cancellations.
 * Null for unknown headers.
 */
export function readReceipts(content: SheetContent) {
  if (headerRow(RECEIPT_SHEET, content.rows, 3) < 0) return null
  const { rows, headers, notes } = readPapers(RECEIPT_SHEET, content, OF_TERMINALS)
  const approved = rows.filter(
    ({ fields }) => !headers.approval || CASH_RECEIPT_APPROVAL_VALUES.includes(fields.approval ?? ''),
  )
  const receipts = approved
    .map(({ fields }): Receipt => {
      const { transactionDate = null, approvalNumber = '', issuanceMethod = '', totalAmount = 0 } = fields
      const digits = digitsOf(issuanceMethod)
      const phone = phoneNumber(issuanceMethod)
      const isPhone = phone.startsWith('010')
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
  return { receipts, notApproved: rows.length - approved.length, notes }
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
