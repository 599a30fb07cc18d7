/*
 * Splits the concentrators of an order into home and portable devices, each with a number and a
 * name. Stored lines are converted first, because the later checks work on converted lines.
 */
import type { StoredLine } from '@bridge/server'
import { isCollected } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { concentratorsOf, deviceKindOf } from '@/core/order/oxygen-items'
import type { Devices } from './next-claim'
import { KIND_OF, type Side } from './sides'

/** The concentrators among the lines of an order that were not collected. */
export function devicesOf(products: readonly StoredLine[]): Devices {
  // A device's number is the first barcode that is not empty among its units, else the barcode of
  // the item. A side without devices gets an empty array.
  const devices = concentratorsOf(products.map(lineOfStored)).filter((line) => !isCollected(line))
  const ofKind = (side: Side) =>
    devices
      .filter(({ item }) => deviceKindOf(item) === KIND_OF[side])
      .map(({ units, item }) => ({
        number: units.find(({ barcode }) => barcode)?.barcode || item.barcode,
        name: item.name,
      }))
  return { home: ofKind('home'), mobile: ofKind('mobile') }
}
