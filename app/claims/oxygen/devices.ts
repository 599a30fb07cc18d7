import type { StoredLine } from '@bridge/server'
import { isCollected } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { deviceKindsOf, oxygenDevicesOf, type DeviceKind } from '@/core/order/oxygen-items'

/** Numbers of an order's home and portable concentrators. */
export function devicesOf(products: readonly StoredLine[]): { home: string; mobile: string } {
  const devices = oxygenDevicesOf(products.map(lineOfStored).filter((line) => !isCollected(line)))
  const numberOf = (kind: DeviceKind) => {
    const device = devices.find(({ item }) => deviceKindsOf(item).includes(kind))
    const number = device?.units.find(({ barcode }) => barcode)?.barcode
    return number || device?.item.barcode || device?.item.name || ''
  }
  return { home: numberOf('가정용'), mobile: numberOf('휴대용') }
}
