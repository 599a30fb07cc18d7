import type { StoredLine } from '@bridge/server'
import { isCollected } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { concentratorsOf, deviceKindOf, type DeviceKind } from '@/core/order/oxygen-items'

/** Numbers of an order's home and portable concentrators. */
export function devicesOf(products: readonly StoredLine[]): { home: string; mobile: string } {
  const devices = concentratorsOf(products.map(lineOfStored).filter((line) => !isCollected(line)))
  const numberOf = (kind: DeviceKind) => {
    const device = devices.find(({ item }) => deviceKindOf(item) === kind)
    const number = device?.units.find(({ barcode }) => barcode)?.barcode
    return number || device?.item.barcode || device?.item.name || ''
  }
  return { home: numberOf('가정용'), mobile: numberOf('휴대용') }
}
