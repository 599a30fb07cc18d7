import { claimedLines, type AnyClaim, type ClaimKind, type ClaimOrder } from '@/claims'
import { concentratorsOf, deviceKindOf } from '@/core/order/oxygen-items'
import { isCollected, type OrderLine } from '@/core/order/line'
import { shownBarcode } from '@/core/order/line-sources'
import type { OrderEditor } from '../record/order-editor'

/** The types of concentrators in an order, as stored in `oxygen_type`. */
export function determineOxygenType(lines: readonly OrderLine[]): string {
  const kinds = concentratorsOf(lines).map(({ item }) => deviceKindOf(item))
  return [...new Set(kinds)].filter(Boolean).sort().join('/') || '가정용'
}

/** The types for all claims of the order. "" after a return, when each claim has its own. */
export const claimedOxygenType = (lines: readonly OrderLine[]): string =>
  concentratorsOf(lines).some(isCollected) ? '' : determineOxygenType(lines)

export const oxygenNumbers = (lines: readonly OrderLine[]): string[] =>
  lines.flatMap(({ units }) => units.map(({ barcode }) => barcode.trim())).filter(Boolean)

/** Barcode with the insurance code, which the portal needs. Some lines are stored without the code. */
function claimedBarcode({ item, units }: OrderLine): string {
  const barcode = units[0]?.barcode || item.barcode
  return barcode.includes('(') ? barcode : shownBarcode({ ...item, barcode })
}

/** Order data that the portal needs in addition to the claim. */
export const claimOrderOf = ({ id, fields, lines, kind }: OrderEditor, claim: AnyClaim): ClaimOrder => ({
  id,
  oxygenType: kind === 'oxygen' ? claimedOxygenType(lines) : '',
  oxygenStart: fields.oxygen_start,
  oxygenEnd: fields.oxygen_end,
  rentalStart: fields.rental_start,
  diabetesStart: fields.diabetes_start,
  products: claimedLines(kind as ClaimKind, claim, lines).flatMap(({ line, quantity, price }) =>
    line
      ? {
          id: line.item.num ?? '',
          name: line.item.name,
          product_name: line.item.name,
          quantity,
          price,
          barcode: claimedBarcode(line),
        }
      : [],
  ),
})
