import type { Collection, PartialCollection } from '@bridge/server'
import { hasSeparateSensorClaim, isSensorClaim, type AnyClaim, type ClaimOrder } from '@/claims'
import { isCollected, type OrderLine } from '@/core/order/line'
import { isOxygenItem, isSensor, wordsOf } from '@/core/order/line-kinds'
import { shownBarcode } from '@/core/order/line-sources'
import type { StoredOrderState } from '../record/stored-order'

/** Which concentrators an order holds, in the words of the order record. */
export function determineOxygenType(lines: readonly OrderLine[]): string {
  const words = lines.filter(({ item }) => isOxygenItem(item)).map(({ item }) => wordsOf(item))
  const [home, mobile] = ['가정', '휴대'].map((word) => words.some((text) => text.includes(word)))
  return home && mobile ? '가정용/휴대용' : mobile ? '휴대용' : '가정용'
}

/** The same for its claims. Once a device has come back they are for different ones, and each says so itself: "". */
export const claimedOxygenType = (lines: readonly OrderLine[]): string =>
  lines.some((line) => isOxygenItem(line.item) && isCollected(line)) ? '' : determineOxygenType(lines)

/** On which day the concentrators of each kind came back; a patient who has another one of it goes on using that. */
export function returnedOn(
  lines: readonly OrderLine[],
  { whole, partial }: { whole: Collection | null; partial: readonly PartialCollection[] },
): { home?: string; mobile?: string } {
  const isHeld = (kind: string) =>
    lines.some((line) => !isCollected(line) && isOxygenItem(line.item) && wordsOf(line.item).includes(kind))
  const dayOfKind = (kind: string) => {
    const [first] = partial.flatMap((entry) => (entry.productKind === kind ? entry.returnDate : [])).sort()
    return isHeld(kind) ? undefined : (first ?? whole?.returnDate)
  }
  return { home: dayOfKind('가정용'), mobile: dayOfKind('휴대용') }
}

export const oxygenNumbers = (lines: readonly OrderLine[]): string[] =>
  lines.flatMap(({ units }) => units.map(({ barcode }) => barcode.trim())).filter(Boolean)

/** A barcode with the insurance code by which the portal knows the article. Some lines are stored without it. */
function claimedBarcode({ item, units }: OrderLine): string {
  const barcode = units[0]?.barcode || item.barcode
  return barcode.includes('(') ? barcode : shownBarcode({ ...item, barcode })
}

/** Where an order has claims for sensors and for supplies, each takes its own lines along: nothing is claimed twice. */
export const linesOfClaim = (
  lines: readonly OrderLine[],
  claim: AnyClaim,
  claims: readonly AnyClaim[],
): readonly OrderLine[] =>
  hasSeparateSensorClaim(claims) ? lines.filter(({ item }) => isSensor(item) === isSensorClaim(claim)) : lines

/** What the portal is told of the order beside its claim. */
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
    // A device was used until it came back; supplies that came back were not.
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
