/*
 * Splits amounts into net and tax, has invoices and cash receipts issued through `issueDocument`,
 * and records the results on claims. `issueInvoice` and `issueReceipt` each return a row of claim
 * fields, which `storeOnClaim` accepts as its `fields`. Both take their management key from
 * `documentKey`, which raises the counter `company.issuedDocuments` on each call. Amounts come in
 * with the tax included and are divided by `taxOf`, so that net and tax add up again.
 */
import { digitsOf, timeText, type Row } from '../engine'
import { issueDocument } from '../relays/e-documents'
import type { Customer } from './clients'
import { ask, type Company } from './company'

/** A line of a tax invoice; the amount includes the tax. */
export interface InvoiceLine {
  name: string
  amount: number
  /** A unit's number. */
  spec?: string
}

/**
 * The tax within an amount that includes 10% of it: 11,000 has a net part of 10,000 and so 1,000
 * of tax. Only the net part is rounded; the tax is what remains, so no unit of money is lost
 * between them.
 */
const taxOf = (amount: number) => amount - Math.round(amount / 1.1)

/** Management keys contain the time of issue and are unique. */
export const documentKey = (company: Company, prefix: string) =>
  `${prefix}${Date.parse(`${timeText().replace(' ', 'T')}+09:00`) + ++company.issuedDocuments}`

/** Issues a tax invoice as the document dialog does, and returns the fields for the claim. */
export function issueInvoice(
  company: Company,
  { client }: Pick<Customer, 'client'>,
  day: string,
  lines: InvoiceLine[],
): Row {
  const { scope } = company
  const firm = scope.allRecords.get('companies', scope.company)!
  const total = lines.reduce((sum, { amount }) => sum + amount, 0)
  // The tax is added up from the rounded lines, not taken from the total, so that it matches the
  // `tax` fields in `detailList`. Two lines of 1,005 have 91 each, together 182, while
  // `taxOf(2010)` would be 183.
  const taxTotal = lines.reduce((sum, { amount }) => sum + taxOf(amount), 0)
  const issued = issueDocument(scope, 'taxinvoice', {
    issueType: '정발행',
    taxType: '과세',
    chargeDirection: '정과금',
    purposeType: '청구',
    writeDate: digitsOf(day),
    supplyCostTotal: total - taxTotal,
    taxTotal,
    totalAmount: total,
    invoicerMgtKey: documentKey(company, 'TI'),
    invoicerCorpNum: firm.bnum,
    invoicerCorpName: firm.name,
    invoicerCEOName: firm.ceo_name,
    invoicerAddr: firm.address,
    invoicerEmail: firm.company_email,
    invoicerBizType: firm.industry,
    invoicerBizClass: firm.type,
    invoiceeType: '개인',
    invoiceeCorpNum: digitsOf(client.number),
    invoiceeCorpName: client.name,
    invoiceeCEOName: client.name,
    invoiceeAddr: `${client.address} ${client.address_detail}`.trim(),
    detailList: lines.map(({ name, amount, spec = '' }, index) => ({
      serialNum: index + 1,
      purchaseDT: digitsOf(day),
      itemName: name,
      qty: '1',
      spec,
      remark: '',
      unitCost: String(amount),
      supplyCost: String(amount - taxOf(amount)),
      tax: String(taxOf(amount)),
    })),
  })
  // The claim keeps `day` as it was given, while the document got only its digits.
  return {
    taxInvoice: issued.ntsConfirmNum,
    taxInvoiceDate: day,
    taxInvoiceAmount: String(total),
    taxInvoiceMgtKey: issued.mgtKey,
  }
}

/** Issues a cash receipt for the patient's share, and returns the fields for the claim. */
export function issueReceipt(
  company: Company,
  { client }: Pick<Customer, 'client'>,
  total: number,
  itemName: string,
): Row {
  const { scope } = company
  const firm = scope.allRecords.get('companies', scope.company)!
  // The receipt is identified by the digits of the phone number, or by those of the client's
  // number if there is no phone. Unlike the totals of an invoice, the amounts are passed as
  // strings.
  const issued = issueDocument(scope, 'cashbill', {
    mgtKey: documentKey(company, 'CR'),
    tradeType: '승인거래',
    tradeUsage: '소득공제용',
    tradeOpt: '일반',
    taxationType: '과세',
    totalAmount: String(total),
    supplyCost: String(total - taxOf(total)),
    tax: String(taxOf(total)),
    serviceFee: '0',
    franchiseCorpNum: firm.bnum,
    franchiseCorpName: firm.name,
    franchiseCEOName: firm.ceo_name,
    franchiseAddr: firm.address,
    franchiseTEL: firm.phone,
    customerName: client.name,
    itemName,
    identityNum: digitsOf(client.phone1) || digitsOf(client.number),
  })
  return {
    cashReceipt: issued.confirmNum,
    cashReceiptDate: timeText().slice(0, 10),
    cashReceiptAmount: String(total),
    cashReceiptMgtKey: issued.mgtKey,
  }
}

const claimIds = { oxygen: 'oxygenDataId', diabetes: 'diabetesDataId', assistance: 'assistanceDataId' }

export function storeOnClaim(
  company: Company,
  claimType: keyof typeof claimIds,
  { num, order_id: orderId }: Row,
  fields: Row,
): void {
  // The claim's number is added under a key that depends on the type: claim 12 of type `oxygen`
  // adds `oxygenDataId: 12`. It comes last, so it wins over a field of the same name.
  const documentInfo = { ...fields, [claimIds[claimType]]: num }
  ask(company, 'PUT /updateClaimDocumentInfo', { orderId, claimType, documentInfo })
}
