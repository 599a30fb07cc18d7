/*
 * Turns an order into a claim form, and uses such a form to complete a claim that is already
 * stored. Both functions return new objects and leave their arguments as they are.
 */
import type { StoredLine, StoredOrder } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { residentNumberOf } from '@/core/text/person'
import { matchDeviceFromProductName } from './device-items'
import { assistiveClaimOfRow, type AssistiveClaimForm } from './record'

/**
 * Tried in this order, and the first that rounds to more than zero is used. With a `buyprice` of 0
 * and a `price` of 1200.4 the amount is "1200". Without a line each is NaN, and the amount stays
 * empty.
 */
const PRICES = ['buyprice', 'price', 'supplyprice', 'price3', 'price2'] as const

/** A claim prefilled from an order. The device is the order's first line. */
export function claimOfOrder(order: StoredOrder, lines: readonly StoredLine[]): AssistiveClaimForm {
  const [line] = lines
  const device = line && matchDeviceFromProductName(line.name ?? '', line.name1 ?? '', line.name3 ?? '')
  const price = PRICES.map((name) => Math.round(Number(line?.[name]))).find((amount) => amount > 0)
  return {
    ...assistiveClaimOfRow({}),
    name: (order.name ?? '').trim(),
    residentNumber: residentNumberOf(order),
    phone: order.phone1 ?? '',
    purchaseDate: dayOf(order.orderdate),
    modelName: (line?.name3 ?? '').trim(),
    ...(device && { deviceClass: device.deviceClass, deviceItem: device.item }),
    actualPurchaseAmount: price ? String(price) : '',
  }
}

/** Fills the empty fields of a stored claim. */
export function fillFromOrder(claim: AssistiveClaimForm, order: AssistiveClaimForm): AssistiveClaimForm {
  // An item belongs to its class. If the claim has another class than the order, the order's item
  // is blanked and so not filled in.
  const isOther = claim.deviceClass && claim.deviceClass !== order.deviceClass
  const known = Object.entries({ ...order, ...(isOther && { deviceItem: '' }) })
  const missing = known.filter(([name, value]) => value && claim[name as keyof typeof claim] === '')
  return { ...claim, ...Object.fromEntries(missing) }
}
