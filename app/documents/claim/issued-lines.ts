import { amountOf } from '@bridge/imports/numbers'
import { dayOfRelay, partOfInvoice, type IssuedDocument } from '../issuing'
import type { InvoiceLine } from './invoice-lines'

/** The lines of an issued invoice in the relay's record. */
export const linesOfInvoice = ({ record, key }: IssuedDocument) =>
  (record?.detailList ?? []).map((detail, at) => ({
    id: `${key}-${at}`,
    date: dayOfRelay(detail.purchaseDT || record?.writeDate),
    itemName: String(detail.itemName ?? ''),
    spec: String(detail.spec ?? ''),
    quantity: amountOf(detail.qty) || 1,
    unitCost: amountOf(detail.unitCost) ?? 0,
    supply: amountOf(detail.supplyCost) ?? 0,
    tax: amountOf(detail.tax) ?? 0,
    remark: String(detail.remark ?? ''),
  }))

/** Lines that are on no issued invoice. Lines that the user has added stay open until they are sent. */
export function openLines(lines: readonly InvoiceLine[], invoices: readonly IssuedDocument[]): InvoiceLine[] {
  const issued = invoices.map((invoice) => ({
    kind: partOfInvoice(invoice),
    names: linesOfInvoice(invoice).map(({ itemName }) => itemName),
  }))
  return lines.filter(
    (line) =>
      line.isAdded ||
      !issued.some(({ kind, names }) => !kind || kind === line.kind || names.includes(line.itemName)),
  )
}
