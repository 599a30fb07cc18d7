import { commaList } from '../shared/comma-list'
import { isOxygenDeviceLine } from '../shared/line-kinds'
import { numberOf, textOf, type OrderLineDraft } from '../shared/order-record'

/** A product that the server knows a scanned code to stand for. */
export type BarcodeMatch = Record<string, any>

/** Older products have their name in `name` and their prices under other names. */
function normalMatch(match: BarcodeMatch): BarcodeMatch {
  if (!match.name || match.name2) return match
  return {
    ...match,
    name2: match.name,
    name3: '',
    price: match.buyprice || match.price || 0,
    price2: match.rentprice || match.price2 || 0,
  }
}

export const nameOfMatch = (match: BarcodeMatch): string => match.name3 || normalMatch(match).name2 || ''

/** What a reply holds: several products, one, or none. */
export function matchesOf(data: any): BarcodeMatch[] {
  return Array.isArray(data?.products) ? data.products : data ? [data] : []
}

export function lineOfMatch(found: BarcodeMatch, code: string): OrderLineDraft {
  const match = normalMatch(found)
  const price = numberOf(match.price)
  const rentprice = numberOf(match.price2)
  const target = match.target || '구입'
  const unitprice = target === '대여' ? rentprice : price
  return {
    num: match.num,
    code: match.code,
    // The picker knows a concentrator by it.
    bcode: code,
    // Boxes and insurance codes count in diabetes orders.
    icode: textOf(match.icode),
    type: textOf(match.type),
    pieces_per_box: match.pieces_per_box || 0,
    company: match.company,
    tax: match.tax,
    name: match.name2,
    name0: textOf(match.name0),
    name1: textOf(match.name1),
    name2: nameOfMatch(match),
    name3: nameOfMatch(match),
    name4: textOf(match.name4),
    price,
    buyprice: price,
    rentprice,
    supplyprice: numberOf(match.supplyprice ?? match.price3),
    unitprice,
    setUnitprice: unitprice,
    target,
    selected_target: target === '구입 또는 대여' ? '구입' : undefined,
    colorOptions: commaList(match.color),
    sizeOptions: commaList(match.size),
    quantity: 1,
    barcodes: [code],
    sizes: [textOf(match.size)],
    colors: [textOf(match.color)],
    notes: [textOf(match.note)],
    selected: false,
    b_product_id: match.b_product_id || 0,
    piece_quantity: match.piece_quantity || 0,
    stock_quantity: numberOf(match.stock_quantity ?? match.all_quantity),
    location: textOf(match.location),
    isCatalogItem: Boolean(match.isCatalogItem),
    catalogNum: match.catalogNum || null,
    source: textOf(match.source),
  }
}

/** The line that a scanned product joins. Every concentrator is a line of its own, and so is each item of a set. */
export function lineOfCode(
  lines: OrderLineDraft[],
  match: BarcodeMatch,
  code: string,
): OrderLineDraft | undefined {
  if (!match.code) return undefined
  return lines.find(
    (line) =>
      line.code === match.code && !line.isSetItem && (!isOxygenDeviceLine(line) || line.bcode === code),
  )
}

/** The scanned unit takes the line's first entry without a barcode; when all have one, the line grows by one. */
export function addUnit(line: OrderLineDraft, match: BarcodeMatch, code: string): void {
  const entries = { barcodes: code, sizes: match.size, colors: match.color, notes: match.note }
  const free = line.barcodes.findIndex((barcode) => !barcode)
  const at = free < 0 ? line.barcodes.length : free
  for (const [name, value] of Object.entries(entries) as [keyof typeof entries, unknown][]) {
    while (line[name].length < at) line[name].push('')
    line[name][at] = textOf(value)
  }
  if (free < 0) line.quantity = numberOf(line.quantity) + 1
}
