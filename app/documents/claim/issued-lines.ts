import type { RelayDocument } from '@bridge/server'
import { dayOfRelay, parseAmount, sumOf, type IssuedDocument, type OxygenKind } from '../issuing'
import type { InvoiceLine } from './invoice-lines'

export function inferOxygenTypeFromDetailList(detailList: RelayDocument['detailList']): OxygenKind | null {
  const names = (detailList ?? []).map(({ itemName }) => String(itemName ?? ''))
  const [home, mobile] = ['가정용', '휴대용'].map((word) => names.some((name) => name.includes(word)))
  return home === mobile ? null : home ? 'home' : 'mobile'
}

/** Which device an invoice is for. What was issued elsewhere tells it by its amount; null is for all. */
export function kindOfInvoice(
  { record, amount }: IssuedDocument,
  lines: readonly InvoiceLine[],
): OxygenKind | null {
  if (record?.detailList?.length) return inferOxygenTypeFromDetailList(record.detailList)
  const kinds = [...new Set(lines.map(({ kind }) => kind))]
  if (kinds.length < 2) return null
  const sumOfKind = (kind: OxygenKind | null) => sumOf(lines.filter((line) => line.kind === kind)).total
  return kinds.find((kind) => kind && sumOfKind(kind) === amount) ?? null
}

/** The lines of an issued invoice, as the relay has them. */
export const linesOfInvoice = ({ record, key }: IssuedDocument) =>
  (record?.detailList ?? []).map((detail, at) => ({
    id: `${key}-${at}`,
    date: dayOfRelay(detail.purchaseDT || record?.writeDate),
    itemName: String(detail.itemName ?? ''),
    spec: String(detail.spec ?? ''),
    quantity: parseAmount(detail.qty) || 1,
    unitCost: parseAmount(detail.unitCost),
    supply: parseAmount(detail.supplyCost),
    tax: parseAmount(detail.tax),
    remark: String(detail.remark ?? ''),
  }))

/** The lines that no issued invoice holds. One that was added here stays open until it is sent. */
export function openLines(lines: readonly InvoiceLine[], invoices: readonly IssuedDocument[]): InvoiceLine[] {
  const issued = invoices.map((invoice) => ({
    kind: kindOfInvoice(invoice, lines),
    names: linesOfInvoice(invoice).map(({ itemName }) => itemName),
  }))
  return lines.filter(
    (line) =>
      line.isAdded ||
      !issued.some(({ kind, names }) => !kind || kind === line.kind || names.includes(line.itemName)),
  )
}
