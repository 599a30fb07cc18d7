/*
 * Turns an issued document into labelled rows for display. Values come from the relay's `record`
 * first, then from the document's own fields or the form values in `known`. `asIssued` does the
 * reverse job for the form: it lays the returned values over it.
 */
import { amountOf } from '@bridge/imports/numbers'
import { $format } from '@/core'
import { dayOfRelay, identityText, splitTax, type IssuedDocument } from '../issuing'
import { linesOfInvoice } from './issued-lines'

export interface Detail {
  label: string
  value: string
  fullWidth?: boolean
}

/** Values of the form, for fields that the relay doesn't return. */
type Known = Partial<Record<string, string>>

/**
 * A missing or unreadable amount is formatted as 0, so it doesn't end up as the "-" that `pairs`
 * puts in.
 */
const won = (value: unknown) => $format.won(amountOf(value) ?? 0)
/**
 * `||` turns empty text, null and a bare 0 into "-". Amounts must therefore be formatted before
 * they get here.
 */
const pairs = (list: [label: string, value: unknown][]): Detail[] =>
  list.map(([label, value]) => ({ label, value: String(value || '-') }))

/** The form with the values that the relay returns for the issued document. */
export function asIssued<Form extends object>(form: Form, document?: IssuedDocument): Form {
  // Empty values would wipe what the form knows, and names foreign to the form would add fields to
  // it, so both are dropped. Without a document the result is a plain copy of the form.
  const returned = Object.entries(document?.record ?? {}).filter(([name, value]) => value && name in form)
  return { ...form, ...Object.fromEntries(returned) }
}

export function invoiceDetails(invoice: IssuedDocument, known: Known): Detail[] {
  const { record = {}, number, key, date, amount } = invoice
  // Stands in for sums that the record lacks: a taxed total of 108,000 gives a supply of 98,182
  // and a tax of 9,818.
  const split = splitTax(amount, String(record.taxType || known.taxType))
  const lines = linesOfInvoice(invoice).map((line, at) => {
    const facts = [
      `수량: ${line.quantity}`,
      `규격: ${line.spec || '없음'}`,
      `단가: ${won(line.unitCost)}`,
      `공급가액: ${won(line.supply)}`,
      `세액: ${won(line.tax)}`,
      ...(line.remark ? [`비고: ${line.remark}`] : []),
    ]
    return { label: `품목 ${at + 1}`, value: `${line.itemName} (${facts.join(', ')})`, fullWidth: true }
  })
  // Sums use `??` so that a returned tax of 0 is kept, whereas texts use `||` so that an empty one
  // falls back to the form.
  return [
    ...pairs([
      ['작성일자', dayOfRelay(record.writeDate) || date],
      ['국세청 승인번호', number],
      ['문서번호', key],
      ['발행유형', record.issueType || known.issueType],
      ['과세형태', record.taxType || known.taxType],
      ['공급가액 합계', won(record.supplyCostTotal ?? split.supply)],
      ['세액 합계', won(record.taxTotal ?? split.tax)],
      ['합계금액', won(record.totalAmount ?? amount)],
      ['공급자 사업자번호', record.invoicerCorpNum || known.invoicerCorpNum],
      ['공급자 상호', record.invoicerCorpName || known.invoicerCorpName],
      ['공급받는자 유형', record.invoiceeType || known.invoiceeType],
      ['공급받는자 상호', record.invoiceeCorpName || known.invoiceeCorpName],
      ['공급받는자 등록번호', record.invoiceeCorpNum || known.invoiceeCorpNum],
      ...(record.issueStatus ? [['발행상태', record.issueStatus] as [string, unknown]] : []),
    ]),
    ...lines,
  ]
}

export function receiptDetails(
  { record = {}, number, key, date, amount }: IssuedDocument,
  known: Known,
): Detail[] {
  // Receipts name their tax type `taxationType`, not `taxType` as invoices do.
  const split = splitTax(amount, String(record.taxationType || known.taxationType))
  // The merchant's number falls back to `invoicerCorpNum`, because the receipt form has no such
  // field. The service fee has no fallback and shows as 0 if missing.
  return pairs([
    ['작성일자', dayOfRelay(record.tradeDT) || date],
    ['국세청 승인번호', number],
    ['문서번호', key],
    ['문서형태', record.tradeType || known.tradeType],
    ['거래구분', record.tradeUsage || known.tradeUsage],
    ['거래유형', record.tradeOpt || '일반'],
    ['과세형태', record.taxationType || known.taxationType],
    ['거래금액', won(record.totalAmount ?? amount)],
    ['공급가액', won(record.supplyCost ?? split.supply)],
    ['부가세', won(record.tax ?? split.tax)],
    ['봉사료', won(record.serviceFee)],
    ['가맹점 사업자번호', record.franchiseCorpNum || known.invoicerCorpNum],
    ['식별번호', identityText(record.identityNum || known.identityNum)],
  ])
}
