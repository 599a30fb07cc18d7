import type { OrderListRow } from '../order-row'
import { customerName, PORTABLE, typesOf, type Concentrator } from './concentrators'

/** The numbers under which the server may know a product. */
interface ProductIds {
  b_product_id: number | null
  product_id: number | null
  hub_product_id: number | null
}

/** An order with concentrators of both types, and the newest claim that it has. */
export interface SplittableOrder {
  order: OrderListRow
  claim: { num: number; receipt_type?: string; status?: string }
  units: (Concentrator & ProductIds)[]
}

export interface SplitRequest {
  oxygenDataId: number
  productIds: (ProductIds & { name2: string })[]
  /** For messages only. */
  orderName: string
}

export const hasBothTypes = (units: readonly Concentrator[]): boolean => typesOf(units).length > 1

/** Asks for the portable concentrators of an order; null when none of them can be named. */
export function toSplitRequest({ order, claim, units }: SplittableOrder): SplitRequest | null {
  const productIds = units
    .filter(({ type }) => type === PORTABLE)
    .filter((unit) => unit.b_product_id || unit.product_id || unit.hub_product_id)
    .map(({ type: name2, b_product_id, product_id, hub_product_id }) => ({
      b_product_id,
      product_id,
      hub_product_id,
      name2,
    }))
  if (!productIds.length) return null
  return { oxygenDataId: Number(claim.num), productIds, orderName: customerName(order) || '고객' }
}
