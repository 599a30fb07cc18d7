import type { Row } from '../engine'
import { digitsOf } from '../clients/tables'
import type { Customer } from './clients'
import type { Company } from './company'

interface Paper {
  kind: 'taxinvoice' | 'cashbill'
  day: string
  /** With the tax. */
  total: number
  itemName: string
}

/** Keeps a paper with its parties and amounts, so that screens can open it; of older ones the number is all there is. */
function keep(
  company: Company,
  { client }: Customer,
  { kind, day, total, itemName }: Paper,
  numbers: Row,
): string {
  const { scope, chance, keepsPapersSince } = company
  if (day < keepsPapersSince) return ''
  const firm = scope.allRecords.get('companies', scope.company)!
  const mgt_key = `${kind === 'cashbill' ? 'CR' : 'TI'}${chance.digits(13)}`
  const [cost, tax] = [total - Math.round(total / 11), Math.round(total / 11)].map(String)
  const record = {
    ...{ itemName, supplyCostTotal: cost, taxTotal: tax, totalAmount: String(total), taxType: '과세' },
    ...{ mgtKey: mgt_key, invoicerMgtKey: mgt_key, writeDate: day.replaceAll('-', ''), stateCode: '300' },
    ...{ invoicerCorpNum: firm.bnum, invoicerCorpName: firm.name, invoicerCEOName: firm.ceo_name },
    ...{ franchiseCorpNum: firm.bnum, franchiseCorpName: firm.name, customerName: client.name },
    ...{ invoiceeType: '개인', invoiceeCorpNum: digitsOf(client.number), invoiceeCorpName: client.name },
    ...numbers,
    detailList: [{ serialNum: 1, itemName, qty: '1', unitCost: cost, supplyCost: cost, tax }],
  }
  scope.records.add('e_documents', { kind, mgt_key, state: 'issued', day, record })
  return mgt_key
}

/** Issues the tax invoice of a claim and answers what it leaves on the record. */
export function issueInvoice(
  company: Company,
  customer: Customer,
  day: string,
  total: number,
  itemName: string,
): Row {
  const number = `${day.replaceAll('-', '')}${company.chance.digits(16)}`
  const numbers = { ntsConfirmNum: number, ntsconfirmNum: number }
  return {
    tax_invoice: number,
    tax_invoice_date: day,
    tax_invoice_amount: String(total),
    mgt_key: keep(company, customer, { kind: 'taxinvoice', day, total, itemName }, numbers),
  }
}

/** The same for the cash receipt over the patient's share. */
export function issueReceipt(
  company: Company,
  customer: Customer,
  day: string,
  total: number,
  itemName: string,
): Row {
  const number = company.chance.digits(9)
  const numbers = { confirmNum: number, tradeDate: day.replaceAll('-', '') }
  return {
    cash_receipt: number,
    cash_receipt_date: day,
    cash_receipt_amount: String(total),
    mgt_key2: keep(company, customer, { kind: 'cashbill', day, total, itemName }, numbers),
  }
}
