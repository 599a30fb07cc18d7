import { hasSeparateSensorClaim, isSensorClaim, type AnyClaim, type ClaimOrder } from '@/claims'
import { isCollected, type OrderLine } from '@/core/order/line'
import { isOxygenItem, isSensor, wordsOf } from '@/core/order/line-kinds'
import { shownBarcode } from '@/core/order/line-sources'
import type { StoredOrderState } from '../record/stored-order'

/** The types of concentrators in an order, as stored in `oxygen_type`. */
export function determineOxygenType(lines: readonly OrderLine[]): string {
  const words = lines.filter(({ item }) => isOxygenItem(item)).map(({ item }) => wordsOf(item))
  const [home, mobile] = ['가정', '휴대'].map((word) => words.some((text) => text.includes(word)))
  return home && mobile ? '가정용/휴대용' : mobile ? '휴대용' : '가정용'
}

/** The types for all claims of the order. "" after a return, when each claim has its own. */
export const claimedOxygenType = (lines: readonly OrderLine[]): string =>
  lines.some((line) => isOxygenItem(line.item) && isCollected(line)) ? '' : determineOxygenType(lines)

export const oxygenNumbers = (lines: readonly OrderLine[]): string[] =>
  lines.flatMap(({ units }) => units.map(({ barcode }) => barcode.trim())).filter(Boolean)

/** Barcode with the insurance code, which the portal needs. Some lines are stored without the code. */
function claimedBarcode({ item, units }: OrderLine): string {
  const barcode = units[0]?.barcode || item.barcode
  return barcode.includes('(') ? barcode : shownBarcode({ ...item, barcode })
}

/** If sensors and supplies have separate claims, each gets its own lines, so that none is claimed twice. */
export const linesOfClaim = (
  lines: readonly OrderLine[],
  claim: AnyClaim,
  claims: readonly AnyClaim[],
): readonly OrderLine[] =>
  hasSeparateSensorClaim(claims) ? lines.filter(({ item }) => isSensor(item) === isSensorClaim(claim)) : lines

/** Order data that the portal needs in addition to the claim. */
export const claimOrderOf = (
  { id, fields, lines, kind }: StoredOrderState,
  claimed: readonly OrderLine[] = lines,
): ClaimOrder => ({
  id,
  oxygenType: kind === 'oxygen' ? claimedOxygenType(lines) : '',
  oxygenStart: fields.oxygen_start,
  oxygenEnd: fields.oxygen_end,
  rentalStart: fields.rental_start,
  diabetesStart: fields.diabetes_start,
  products: claimed
    // A returned device was used until then; returned supplies were not.
    .filter((line) => kind === 'oxygen' || !isCollected(line))
    .map((line) => ({
      id: line.item.num ?? '',
      name: line.item.name,
      product_name: line.item.name,
      quantity: Math.abs(line.quantity),
      price: line.price,
      barcode: claimedBarcode(line),
    })),
})
