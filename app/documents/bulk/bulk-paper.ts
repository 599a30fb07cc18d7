/*
 * Turns a row of the bulk list into the paper that is sent for it, a cash receipt or a tax invoice
 * depending on the row's kind. The settings hold for the whole run, while buyer, date, tax type
 * and lines come from the row and the key from the caller. Both kinds end with the same claim ids,
 * which tie the paper to its order and claim.
 */
import type { BulkCashReceipt, BulkTaxInvoice } from '@bridge/server'
import { digitsOf } from '@/core/text/digits'
import { blankInvoice, createInvoicePaper, createReceiptPaper } from '../claim/invoice-paper'
import { isTaxFree } from '../issuing'
import { amountsOf, slotOf, type BulkRow } from './bulk-rows'

/** Settings for all documents of a run. */
export const blankSettings = () => ({
  issueType: '정발행',
  invoiceeType: '개인',
  purposeType: '청구',
  tradeType: '승인거래',
  tradeUsage: '소득공제용',
  serviceFee: 0,
})
export type BulkSettings = ReturnType<typeof blankSettings>
export type BulkPaper = BulkTaxInvoice | BulkCashReceipt

export const createPaper = (row: BulkRow, key: string, settings: BulkSettings): BulkPaper =>
  row.kind === 'cashReceipt' ? createReceipt(row, key, settings) : createInvoice(row, key, settings)

const claimIds = ({ of }: BulkRow) => ({
  _orderId: of.orderId,
  _oxygenDataId: Number(of.claimId),
  _claimType: of.claimType,
})

function createReceipt(row: BulkRow, key: string, settings: BulkSettings): BulkPaper {
  const { buyer, writeDate, taxType, lines } = row
  const { tradeType, tradeUsage, serviceFee } = settings
  // A blank item name falls back to the names of the lines, joined with commas.
  const form = {
    ...amountsOf(row),
    tradeType,
    tradeUsage,
    taxationType: isTaxFree(taxType) ? '비과세' : '과세',
    itemName: row.itemName.trim() || lines.map((line) => line.itemName).join(', '),
    identityNum: buyer.number,
  }
  return {
    ...createReceiptPaper(form, buyer.corpName),
    tradeDT: digitsOf(writeDate),
    serviceFee: String(serviceFee || 0),
    mgtKey: key,
    ...claimIds(row),
  } as BulkPaper
}

function createInvoice(row: BulkRow, key: string, settings: BulkSettings): BulkPaper {
  const { of, buyer, writeDate, taxType, lines } = row
  const { issueType, invoiceeType, purposeType } = settings
  // The blank invoice has to come first, as the fields after it overwrite its own.
  const form = {
    ...blankInvoice(null, writeDate),
    taxType,
    purposeType,
    invoiceeType,
    invoiceeAddr: buyer.address,
    invoiceeCorpNum: buyer.number,
    invoiceeCorpName: buyer.corpName,
    invoiceeCEOName: buyer.ceoName,
  }
  const paper = { ...createInvoicePaper(form, lines, writeDate), issueType, invoiceeTEL: buyer.phone }
  // Depends on what `row.issued` holds now: a portable half takes the second slot, but the first
  // if the second is taken. Build the paper before the new document is stored in the row, or the
  // slot flips.
  const isSecond = slotOf(row) === 'taxInvoice2'
  return {
    ...paper,
    supplyCostTotal: String(paper.supplyCostTotal),
    taxTotal: String(paper.taxTotal),
    totalAmount: String(paper.totalAmount),
    SubmitID: `${isSecond ? 'T2' : 'TI'}-${paper.writeDate}-${of.orderId}`,
    invoicerMgtKey: key,
    ...claimIds(row),
    _taxInvoiceTarget: isSecond ? 'taxinvoice2' : 'taxinvoice',
  }
}
