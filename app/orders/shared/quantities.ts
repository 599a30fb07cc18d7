import { numberOf, PER_UNIT_ID_LIMIT, wholeNumber, type OrderLineDraft } from './order-record'

const ENTRY_LISTS = ['barcodes', 'sizes', 'colors', 'notes'] as const
type EntryList = (typeof ENTRY_LISTS)[number]

export const keepsEntriesPerUnit = (line: Partial<OrderLineDraft>): boolean =>
  numberOf(line.num) < PER_UNIT_ID_LIMIT

/** What was cut off the lists while a number is being typed: 3, 1, 12 must not lose the second and third barcode. */
const cutEntries = new WeakMap<OrderLineDraft, Record<EntryList, string[]>>()

function resizeEntries(line: OrderLineDraft, length: number) {
  const kept = cutEntries.get(line) ?? { barcodes: [], sizes: [], colors: [], notes: [] }
  for (const name of ENTRY_LISTS) {
    const list = Array.isArray(line[name]) && line[name].length > 0 ? line[name] : ['']
    const known = [...list, ...kept[name]]
    line[name] = Array.from({ length }, (_, index) => known[index] ?? known.at(-1) ?? '')
    kept[name] = known.slice(length)
  }
  cutEntries.set(line, kept)
}

/** Sets a line's quantity (at least 1), with its per-unit entries and its totals. */
export function setQuantity(line: OrderLineDraft, value: unknown): void {
  const quantity = Math.max(1, wholeNumber(value))
  line.quantity = quantity
  if (keepsEntriesPerUnit(line)) resizeEntries(line, quantity)
  if (line.target === '대여') {
    line.setRentprice = numberOf(line.rentprice) * quantity
  } else {
    line.setUnitprice = numberOf(line.unitprice) * quantity
    line.setBuyprice = numberOf(line.buyprice) * quantity
  }
}

/** The number is settled (the field was left): what it cut off is let go. */
export const settleQuantity = (line: OrderLineDraft): void => void cutEntries.delete(line)

export const lineTotal = (line: Partial<OrderLineDraft>): number =>
  numberOf(line.unitprice) * numberOf(line.quantity)
