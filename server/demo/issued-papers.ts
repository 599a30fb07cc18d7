import type { Row } from '../engine'
import { digitsOf } from '../clients/tables'
import type { Customer } from './clients'
import type { Company } from './company'

/** The parties and amounts of a paper; what is given holds the tax. */
function paperOf({ scope }: Company, { client }: Customer, itemName: string, total: number): Row {
  const firm = scope.allRecords.get('companies', scope.company)!
  const tax = Math.round(total / 11)
  const amounts = { supplyCostTotal: String(total - tax), taxTotal: String(tax), totalAmount: String(total) }
  return {
    ...{ itemName, ...amounts, taxType: '과세', stateCode: '300' },
    ...{ invoicerCorpNum: firm.bnum, invoicerCorpName: firm.name, invoicerCEOName: firm.ceo_name },
    ...{ franchiseCorpNum: firm.bnum, franchiseCorpName: firm.name, customerName: client.name },
    ...{ invoiceeType: '개인', invoiceeCorpNum: digitsOf(client.number), invoiceeCorpName: client.name },
    detailList: [
      {
        serialNum: 1,
        itemName,
        qty: '1',
        unitCost: amounts.supplyCostTotal,
        supplyCost: amounts.supplyCostTotal,
        tax: String(tax),
      },
    ],
  }
}

/** Keeps the paper itself, so that screens can open it; of older ones the number is all there is. */
function keep({ scope, chance, keepsPapersSince }: Company, kind: string, day: string, record: Row): string {
  if (day < keepsPapersSince) return ''
  const mgt_key = `${kind === 'cashbill' ? 'CR' : 'TI'}${chance.digits(13)}`
  const keys = { mgtKey: mgt_key, invoicerMgtKey: mgt_key, writeDate: day.replaceAll('-', '') }
  scope.records.add('e_documents', { kind, mgt_key, state: 'issued', day, record: { ...record, ...keys } })
  return mgt_key
}

/** Issues the tax invoice of a claim and answers what it leaves on the record. */
export function issueInvoice(
  company: Company,
  customer: Customer,
  day: string,
  amount: number,
  item: string,
): Row {
  const number = `${day.replaceAll('-', '')}${company.chance.digits(16)}`
  const record = { ...paperOf(company, customer, item, amount), ntsConfirmNum: number, ntsconfirmNum: number }
  return {
    tax_invoice: number,
    tax_invoice_date: day,
    tax_invoice_amount: String(amount),
    mgt_key: keep(company, 'taxinvoice', day, record),
  }
}

/** The same for the cash receipt over the patient's share. */
export function issueReceipt(
  company: Company,
  customer: Customer,
  day: string,
  amount: number,
  item: string,
): Row {
  const number = company.chance.digits(9)
  const record = {
    ...paperOf(company, customer, item, amount),
    confirmNum: number,
    tradeDate: day.replaceAll('-', ''),
  }
  return {
    cash_receipt: number,
    cash_receipt_date: day,
    cash_receipt_amount: String(amount),
    mgt_key2: keep(company, 'cashbill', day, record),
  }
}
