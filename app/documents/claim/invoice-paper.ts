/*
 * Provides the starting values of the invoice and receipt forms and turns the edited forms into
 * the papers to be sent. The `blank` functions fill in the company from the global state and the
 * customer from the claim's facts, or leave the customer empty without facts. The `create`
 * functions reduce dates and identity numbers to digits and take an invoice's sums from its lines.
 */
import { $globalState } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { splitTax, sumOf, type Papers } from '../issuing'
import type { ClaimFacts } from './claim-facts'
import { receiptAmounts, receiptItemName, type InvoiceLine } from './invoice-lines'

/**
 * Sent instead of the entered number if the customer's type is "외국인".
 */
export const FOREIGNER_NUMBER = '9999999999999'

/** The fields of a tax invoice except its lines. */
export const blankInvoice = (facts: ClaimFacts | null, writeDate: string) => ({
  taxType: '과세',
  purposeType: '청구',
  writeDate,
  /** The user has chosen the date. It then applies to all invoices. */
  isDated: false,
  invoicerCorpNum: String($globalState.company_bnum),
  invoicerCorpName: $globalState.company,
  invoicerCEOName: $globalState.company_ceo_name,
  invoicerAddr: $globalState.company_address,
  invoicerBizType: $globalState.company_industry,
  invoicerBizClass: $globalState.company_type,
  invoicerEmail: $globalState.company_email,
  invoiceeType: '개인',
  invoiceeCorpNum: facts?.residentNumber ?? '',
  invoiceeCorpName: facts?.name ?? '',
  invoiceeCEOName: facts?.name ?? '',
  invoiceeAddr: facts?.address ?? '',
})
/**
 * Follows the blank form. `createInvoicePaper` spreads all of it, so a new field is also sent
 * unless it is taken out there like `isDated`.
 */
type InvoiceForm = ReturnType<typeof blankInvoice>

export function createInvoicePaper(
  { isDated: _, ...form }: InvoiceForm,
  lines: readonly InvoiceLine[],
  writeDate: string,
): Papers['taxInvoice'] {
  // Calculated from the very lines that are sent, so the sums of the paper match its details.
  const { supply, tax, total } = sumOf(lines)
  // The properties after `...form` override it. The date passed in thus replaces the form's, which
  // lets separate invoices from one form have different dates.
  return {
    ...form,
    issueType: '정발행',
    chargeDirection: '정과금',
    writeDate: digitsOf(writeDate),
    supplyCostTotal: supply,
    taxTotal: tax,
    totalAmount: total,
    invoiceeCorpNum: form.invoiceeType === '외국인' ? FOREIGNER_NUMBER : digitsOf(form.invoiceeCorpNum),
    detailList: lines.map((line, at) => ({
      serialNum: at + 1,
      purchaseDT: digitsOf(line.date || writeDate),
      itemName: line.itemName,
      qty: String(line.quantity || 1),
      spec: line.spec,
      unitCost: String(line.unitCost),
      supplyCost: String(line.supply),
      tax: String(line.tax),
      remark: line.remark,
    })),
  }
}

/**
 * The phone number identifies the customer, or else the resident number. The amounts are spread
 * last to replace the zeros: the one stored with the claim if there is one, otherwise the
 * calculated share. Without facts the zeros stay.
 */
export function blankReceipt(facts: ClaimFacts | null) {
  return {
    tradeType: '승인거래',
    tradeUsage: '소득공제용',
    taxationType: '과세',
    supply: 0,
    tax: 0,
    total: 0,
    itemName: facts ? receiptItemName(facts) : '',
    identityNum: facts ? facts.phone || facts.residentNumber : '',
    ...(facts && (facts.cashReceiptAmount ? splitTax(facts.cashReceiptAmount) : receiptAmounts(facts))),
  }
}
type ReceiptForm = ReturnType<typeof blankReceipt>

/**
 * Sends the form's amounts as they are, converted to text, without checking them against each
 * other. A number shown as 010-1234-5678 goes out as 01012345678.
 */
export const createReceiptPaper = (form: ReceiptForm, customerName: string): Papers['cashReceipt'] => ({
  tradeType: form.tradeType,
  tradeUsage: form.tradeUsage,
  tradeOpt: '일반',
  taxationType: form.taxationType,
  totalAmount: String(form.total),
  supplyCost: String(form.supply),
  tax: String(form.tax),
  serviceFee: '0',
  franchiseCorpNum: String($globalState.company_bnum),
  franchiseCorpName: $globalState.company,
  franchiseCEOName: $globalState.company_ceo_name,
  franchiseAddr: $globalState.company_address,
  franchiseTEL: $globalState.company_phone,
  customerName,
  itemName: form.itemName,
  identityNum: digitsOf(form.identityNum),
})
