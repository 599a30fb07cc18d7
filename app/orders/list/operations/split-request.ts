import type { OxygenClaim } from '@bridge/server'
import { storedStage } from '@/claims'
import type { OrderListRow } from '../order-row'
import { customerName, typesOf, type Concentrator } from './concentrators'

/** The server knows a product by one of these ids. */
interface ProductIds {
  b_product_id: number | null
  product_id: number | null
  hub_product_id: number | null
}

/** An order with concentrators of both types, and its newest claim. */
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

const SENT = ['위임내역등록', '서류전송', '청구등록', '청구완료']
const DOCUMENTS = ['tax_invoice', 'tax_invoice2', 'cash_receipt', 'mgt_key', 'mgt_key2', 'mgt_key3'] as const
/** The server moves claims for the portable device to its new order. Sent or invoiced claims for both devices stay. */
export const followsPortable = (claim: OxygenClaim): boolean =>
  claim.receipt_type === '휴대용' ||
  (claim.receipt_type === '동시접수' &&
    !SENT.includes(storedStage(claim.status)) &&
    !DOCUMENTS.some((field) => claim[field]?.trim()))

/** Contains the portable concentrators of an order; null if none of them has a product id. */
export function toSplitRequest({ order, claim, units }: SplittableOrder): SplitRequest | null {
  const productIds = units
    .filter(({ type }) => type === '휴대용')
    .filter((unit) => unit.b_product_id || unit.product_id || unit.hub_product_id)
    .map(({ type: name2, b_product_id, product_id, hub_product_id }) => ({
      b_product_id,
      product_id,
      hub_product_id,
      name2,
    }))
  if (!productIds.length) return null
  return {
    oxygenDataId: Number(claim.num),
    productIds,
    orderName: customerName(order) || '고객',
  }
}
