/*
 * Decides when a picked item only raises the quantity of an existing order line, and turns edited
 * lines into what is sent to the server. The two jobs share no state. For sending, toOrderLines
 * derives trade and catalogue status per line, then has the id and the code lists worked out
 * separately. The drafts' fields are not reassigned.
 */
import { isOxygenDeviceLine, isCatalogRow, tradeOf } from './line-kinds'
import { numberOf, OWN_STOCK_MIN_ID, textOf, type OrderLine, type OrderLineDraft } from './order-record'

type Line = Partial<OrderLineDraft>

/** The own-stock item behind a line, or null for insured-list and catalogue lines. */
export function ownStockIdOf(line: Line): number | null {
  // b_product_id wins over num. A missing value counts as 0 and fails the limit: num 1000005 alone
  // gives 1000005, num 532 gives null.
  const id = [line.b_product_id, line.num].map(numberOf).find((number) => number >= OWN_STOCK_MIN_ID)
  return id ?? null
}

/** Whether a picked item is the product of a line already on the order, so that its quantity rises instead. */
export function isSameOrderLine(existing: Line | undefined, candidate: Line | undefined): boolean {
  if (!existing || !candidate) return false
  if (existing.isSetItem || candidate.isSetItem || existing.isCatalogItem || candidate.isCatalogItem)
    return false
  if (numberOf(existing.quantity) < 1) return false // a collected line takes no further units

  const [own, other] = [ownStockIdOf(existing), ownStockIdOf(candidate)]
  // One own-stock id is enough to compare by id, so an own-stock item never matches an insured one
  // (number against null).
  const sameProduct =
    own !== null || other !== null
      ? own === other
      : textOf(existing.code) === textOf(candidate.code) && textOf(existing.name2) === textOf(candidate.name2)
  if (!sameProduct) return false

  // Each oxygen device is a unit of its own, so another barcode needs another line.
  const isUnit = isOxygenDeviceLine(existing) || isOxygenDeviceLine(candidate)
  return !isUnit || textOf(existing.bcode) === textOf(candidate.bcode)
}

/**
 * The order of the checks matters: a catalogue line has no id even if the three p-fields are
 * filled, and a set line with them still sends its id.
 */
function lineIdOf(line: OrderLineDraft, isCatalogLine: boolean): number | string | null {
  if (isCatalogLine) return null
  if (line.pitem && line.pname && line.pcode) return line.id ?? null
  return line.isSetItem ? null : (line.num ?? null)
}

function insuranceCodes(line: OrderLineDraft): Pick<OrderLine['options'], 'bcode' | 'icode'> {
  const isInsured = line.name0 === '당뇨용품(E)'
  // Insured lines repeat their icode per unit: quantity 3 gives three entries. Barcodes are cut at
  // the first blank or bracket, "123 (x)" to "123"; one that starts with either stays whole.
  const count = Math.max(0, numberOf(line.quantity))
  return {
    bcode: isInsured ? line.barcodes.map((code) => /^[^\s(]+/.exec(code)?.[0] ?? code) : line.barcodes,
    icode: Array.from({ length: count }, () => (isInsured ? (line.icode ?? null) : null)),
  }
}

/** The lines of the order form as the server receives them. */
export function toOrderLines(lines: OrderLineDraft[]): OrderLine[] {
  return lines.map((line) => {
    const trade = tradeOf(line)
    const price = numberOf(line.unitprice)
    const isCatalogLine = isCatalogRow(line)
    // The unit price goes into one field by trade: 5000 for "대여" gives rentprice 5000 and buyprice
    // null. Sizes, colours and notes are the draft's own arrays, not copies.
    const wire: OrderLine = {
      id: lineIdOf(line, isCatalogLine),
      buyprice: trade === '구입' ? price : null,
      rentprice: trade === '대여' ? price : null,
      quantity: line.quantity,
      selected_target: trade || undefined,
      product_set_id: line.product_set_id ?? null,
      isSetItem: Boolean(line.isSetItem),
      price: line.price,
      set_item_id:
        line.isSetItem && line.set_items?.length
          ? line.set_items.map((item) => item.id ?? item.num).join(',')
          : null,
      options: { size: line.sizes, color: line.colors, note: line.notes, ...insuranceCodes(line) },
    }
    if (isCatalogLine) {
      Object.assign(wire, {
        isCatalogItem: true,
        catalogNum: line.catalogNum || line.catalog_product_id || null,
        catalogSource: line.source ?? '',
        catalogName: line.name2 || line.name || '',
        catalogCategory: line.name0 ?? '',
        catalogSourceUrl: line.source_url ?? '',
        catalogImageUrl: line.main_image_url ?? '',
        catalogShopPrice: price,
        option: line.option ?? '',
      })
    }
    if (line.pitem && line.pname && line.pcode) {
      Object.assign(wire, { pitem: line.pitem, pname: line.pname, pcode: line.pcode })
    }
    return wire
  })
}
