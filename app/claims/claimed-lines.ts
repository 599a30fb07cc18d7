import { searchText } from '@/core/text/text'
import { amountOf } from '@bridge/imports/numbers'
import type { AssistiveClaim, DiabetesClaim, OxygenClaim } from '@bridge/server'
import { isShortUse, OXYGEN_DEFAULT_RENT, oxygenRent } from '@/core/order/insured-share'
import { isCollected, type OrderLine } from '@/core/order/line'
import { isDiabetesSupply, isSensor } from '@/core/order/line-kinds'
import { concentratorsOf, deviceKindOf } from '@/core/order/oxygen-items'
import { dayOf } from '@/core/text/days'
import { isSensorClaim } from './diabetes/record'
import type { ClaimKind } from './kinds'
import { KIND_OF, SIDES, sidesOf, type Side } from './oxygen/sides'

/** A part of a claim: portal, documents and checks all use the same ones. */
export interface ClaimedLine {
  /** Null for a concentrator that the claim covers but the order lacks. */
  line: OrderLine | null
  /** The kind of concentrator. Null if neither the claim nor the order states it, and for other products. */
  side: Side | null
  quantity: number
  /** Won per piece; for a concentrator its monthly rent. */
  price: number
}

/** The fields of a stored claim that determine its lines. */
export type ClaimScope = Partial<
  Pick<OxygenClaim, `mobile_${'start' | 'end'}_date` | `${Side}_oxygen_number`> &
    Pick<DiabetesClaim, 'continuous_glucose'> &
    Pick<AssistiveClaim, 'claim_amount' | 'model_name' | 'receipt_type'>
>

export const barcodeOf = ({ units, item }: OrderLine): string =>
  units.map(({ barcode }) => barcode.trim()).find(Boolean) ?? item.barcode

const sideOf = ({ item }: OrderLine): Side | undefined =>
  SIDES.find((side) => KIND_OF[side] === deviceKindOf(item))

/** The rented concentrators of the claim's kinds, including those that have been returned since. */
function claimedDevices(claim: ClaimScope, lines: readonly OrderLine[]): ClaimedLine[] {
  const isShort = isShortUse(dayOf(claim.mobile_start_date), dayOf(claim.mobile_end_date))
  const rentOf = (side: Side | null, line?: OrderLine) =>
    side === 'mobile' && isShort
      ? oxygenRent(side, true)
      : line?.price || (side ? OXYGEN_DEFAULT_RENT[side] : 0)

  const devices = concentratorsOf(lines)
  const stated = sidesOf(claim.receipt_type ?? '')
  const isHeld = (side: Side) => devices.some((line) => !isCollected(line) && sideOf(line) === side)
  /** A concentrator of unknown kind counts as the one that the patient otherwise lacks. */
  const sideOfUnknown = stated.find((side) => !isHeld(side)) ?? stated.at(0) ?? null

  return (stated.length ? stated : [...SIDES, null]).flatMap((side): ClaimedLine[] => {
    const own = devices.filter((line) => (sideOf(line) ?? sideOfUnknown) === side)
    const number = side && claim[`${side}_oxygen_number`]?.trim()
    const returned = own.filter(isCollected)
    const named = returned.filter(({ units }) => units.some(({ barcode }) => barcode.trim() === number))
    const held = own.filter((line) => !isCollected(line))
    const used = [named, held, returned].find(({ length }) => length) ?? []
    if (!used.length && stated.length) return [{ line: null, side, quantity: 1, price: rentOf(side) }]
    return used.map((line) => ({
      line,
      side,
      quantity: Math.abs(line.quantity),
      price: rentOf(side, line),
    }))
  })
}

/** The only line, or the only one of the claimed model. */
function findClaimedModel({ model_name }: ClaimScope, lines: readonly OrderLine[]): OrderLine | undefined {
  const isClaimed = ({ item }: OrderLine) =>
    searchText(model_name) !== '' && searchText(item.name) === searchText(model_name)
  const found = lines.length === 1 ? lines : lines.filter(isClaimed)
  return found.length === 1 ? found[0] : undefined
}

/** The lines of its order that make up a claim, in the claimed quantities and at the claimed prices. */
export function claimedLines(kind: ClaimKind, claim: ClaimScope, lines: readonly OrderLine[]): ClaimedLine[] {
  if (kind === 'oxygen') return claimedDevices(claim, lines)
  const isClaimed = ({ item }: OrderLine) =>
    kind === 'assistance' ||
    (isSensorClaim(claim) ? isSensor(item) : isDiabetesSupply(item) && !isSensor(item))
  const own = lines.filter((line) => !isCollected(line) && isClaimed(line))
  const model = kind === 'assistance' ? findClaimedModel(claim, own) : undefined
  return own.map((line) => ({
    line,
    side: null,
    quantity: line.quantity,
    price: (line === model && amountOf(claim.claim_amount)) || line.price,
  }))
}

/** The order's lines that none of its claims contains. */
export function unclaimedLines(
  kind: ClaimKind,
  claims: readonly ClaimScope[],
  lines: readonly OrderLine[],
): OrderLine[] {
  const claimed = new Set(claims.flatMap((claim) => claimedLines(kind, claim, lines)).map(({ line }) => line))
  return lines.filter((line) => !isCollected(line) && !claimed.has(line))
}
