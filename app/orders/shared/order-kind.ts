import type { OrderFlags } from '@bridge/server'
import type { ClaimKind } from '@/claims'

export type OrderKind = 'oxygen' | 'diabetes' | 'assistance' | 'rental' | 'normal'

export const ORDER_KIND_LABELS: Record<OrderKind, string> = {
  oxygen: '산소',
  diabetes: '당뇨',
  assistance: '보장구',
  rental: '대여',
  normal: '구입',
}

export const ORDER_KIND_NAMES: Record<OrderKind, string> = {
  oxygen: '산소발생기 주문',
  diabetes: '당뇨소모성재료 주문',
  assistance: '보장구 주문',
  rental: '대여 주문',
  normal: '일반 주문',
}

/** If an order has several types of products, the first one here determines its kind. */
export function orderKind(order: OrderFlags): OrderKind {
  if (order.hasOxygenGenerator) return 'oxygen'
  if (order.hasDiabetesProduct) return 'diabetes'
  if (order.hasAssistanceProduct) return 'assistance'
  return order.hasRentalProduct ? 'rental' : 'normal'
}

/** Whether the insurer pays a share. */
export const isClaimKind = (kind: OrderKind): kind is ClaimKind =>
  kind === 'oxygen' || kind === 'diabetes' || kind === 'assistance'
